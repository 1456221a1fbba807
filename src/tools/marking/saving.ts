/*
 * Makes the marked picture of each camera whose source is on the canvas and stores it in the
 * project. The names gathered in saved reach the cameras only at the end, when the card is looked
 * up again.
 */
import { isOnCanvas } from '../../canvas/kinds/groups/group-node';
import { storeImage } from '../../canvas/kinds/image/store-image';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { beginNodeWork } from '../../canvas/stage/node-work/node-work';
import { say } from '../../canvas/stage/say';
import { answered } from '../../contract/outcome';
import { failureText } from '../../contract/plain';
import { lasting } from '../../shell/lasting-work';
import { isMarkNode, type MarkNode } from './cameras';
import { markedImageDataURL } from './marked-picture';

/** Stores each connected picture with its marks as a file of the project. */
export async function saveInlineMarkup(mark: MarkNode): Promise<void> {
  const cameras = mark.vdMarkCameras.filter(({ sourceId }) => isOnCanvas(sourceId));
  if (!cameras.length) {
    say('先连接至少一张机位图片', true);
    return;
  }
  const work = beginNodeWork(mark, { busy: '正在保存标记' });
  // The work could not begin, so there is nothing to end.
  if ('ending' in work) return;
  const saved = new Map<string, string>();
  try {
    await lasting(
      { scope: work.scope, job: '标记保存', running: 1 },
      (async () => {
        // One after another: if the second of three fails, the first name is already in saved and
        // is still noted below.
        for (const camera of cameras) {
          const stored = answered(await storeImage(work.scope.project, await markedImageDataURL(camera, mark)));
          saved.set(camera.sourceId, stored.name);
        }
      })(),
    );
    work.end(`已保存 ${saved.size} 个机位 · 输出携带修改要求`);
  } catch (failure) {
    work.end('');
    say(`保存标记失败：${failureText(failure)}`, true);
  }
  const live = work.node();
  if (!isMarkNode(live) || saved.size === 0) return;
  // Starts from the present cameras, so that strokes drawn meanwhile stay; those without a new
  // file keep their result.
  live.vdMarkCameras = live.vdMarkCameras.map((camera) => ({
    ...camera,
    result: saved.get(camera.sourceId) ?? camera.result,
  }));
  afterMutation(saved.size === cameras.length ? `标记结果已保存 ${saved.size} 个机位` : undefined);
}
