import { isStoredPicture } from '../../canvas/stage/media/pictures';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { listedNodes } from './listed-nodes';

/** Opens the folder with the project's pictures in the system's file manager. */
export async function openImageFolder(): Promise<void> {
  const project = projectScope()?.project;
  if (!project) {
    say('还没有打开项目', true);
    return;
  }
  const answer = await request('project:openFolder', { projectPath: project.path, sub: 'Content' });
  if (!answer.ok) say(answer.msg, true);
}

/** Copies the pictures on the canvas into a folder of the project, under the names that the user knows. */
export async function exportProjectImagesToFolder(): Promise<void> {
  const project = projectScope()?.project;
  if (!project) {
    say('还没有打开项目', true);
    return;
  }
  const labels = new Map<string, string>();
  for (const { sceneNode } of listedNodes()) {
    const name = mediaNodeSource(sceneNode);
    if (name && isStoredPicture(name) && !labels.has(name)) labels.set(name, sceneNode.vdLabel ?? '');
  }
  if (labels.size === 0) {
    say('项目里还没有存到文件夹的图片', true);
    return;
  }
  say(`正在导出 ${labels.size} 张图片…`);
  try {
    const items = Array.from(labels, ([name, label]) => ({ name, label }));
    const answer = await request('project:exportImages', { projectPath: project.path, items });
    if (!answer.ok) say(answer.msg, true);
    else say(`已导出 ${answer.copied} 张到「导出图片」${answer.skipped ? `，跳过 ${answer.skipped} 张` : ''}`);
  } catch (failure) {
    say(`导出失败：${failureText(failure)}`, true);
  }
}
