/*
 * Opens the folder of the project's pictures, and copies the pictures on the canvas into a folder
 * of their own. Both take the path from the current project scope and leave the work to a desktop
 * request. `storedPictures` decides what is sent, and every outcome is told to the user through
 * `say`.
 */
import { isStoredPicture } from '../../canvas/stage/media/pictures';
import { mediaNodeSource, mediaNodeTransform, mediaTransformToken } from '../../canvas/stage/media/sources';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import type { PictureToCopy } from '../../contract/requests';
import { isUpright } from '../../contract/turned';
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

/** Each as it is seen; what is merged into one card is among them. */
function storedPictures(): PictureToCopy[] {
  const found = new Map<string, PictureToCopy>();
  for (const { sceneNode: node } of listedNodes()) {
    const { isMedia, viewed, listed } = nodeKind(node.vdType)?.pictures ?? {};
    // A media node is itself the one picture; other kinds name theirs through `viewed`, each with
    // its index. A kind that offers neither adds nothing.
    const shown = isMedia ? [{ label: listed?.(node)?.fileName ?? '', resultIndex: undefined }] : viewed?.(node);
    for (const { label, resultIndex } of shown ?? []) {
      const name = mediaNodeSource(node, resultIndex);
      const turned = mediaNodeTransform(node, resultIndex);
      const key = `${name} ${mediaTransformToken(node, resultIndex)}`;
      // The first node wins: a second one with the same file and turn is dropped along with its
      // label. The same file turned differently has another key and is copied too.
      if (!name || !isStoredPicture(name) || found.has(key)) continue;
      found.set(key, { name, label, ...(!isUpright(turned) && { turned }) });
    }
  }
  return [...found.values()];
}

/** Copies the pictures on the canvas into a folder of the project, under the names that the user knows. */
export async function exportProjectImagesToFolder(): Promise<void> {
  const project = projectScope()?.project;
  if (!project) {
    say('还没有打开项目', true);
    return;
  }
  const items = storedPictures();
  if (items.length === 0) {
    say('项目里还没有存到文件夹的图片', true);
    return;
  }
  say(`正在导出 ${items.length} 张图片…`);
  // A refusal comes back as an answer with `ok` false, other failures are thrown; both end in a
  // message.
  try {
    const answer = await request('project:exportImages', { projectPath: project.path, items });
    if (!answer.ok) say(answer.msg, true);
    else say(`已导出 ${answer.copied} 张到「导出图片」${answer.skipped ? `，跳过 ${answer.skipped} 张` : ''}`);
  } catch (failure) {
    say(`导出失败：${failureText(failure)}`, true);
  }
}
