import { failureText } from '../../../../contract/plain';
import { registerCommand } from '../../../../shell/keys/commands';
import { lasting } from '../../../../shell/lasting-work';
import { jobsAside } from '../../../../shell/workers/jobs-aside';
import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../../editing/history/creation';
import { registerIslandButton } from '../../../editing/island/acts';
import { activeMediaNode } from '../../../editing/selection/selected-media';
import { NODE_CARD_H } from '../../../stage/constants';
import { originalOutputDataURL } from '../../../stage/media/outputs';
import type { CanvasNode } from '../../../stage/node-kinds';
import { beginNodeWork, type OngoingWork } from '../../../stage/node-work/node-work';
import { newCount, outcomeOf, type WorkOutcome } from '../../../stage/node-work/work-outcome';
import { say } from '../../../stage/say';
import { findFreeNodePlacement } from '../../../stage/view/free-place';
import { addImage } from '../add-image';
import { besideNode } from '../beside-node';
import { cardWidth, pictureName } from '../image-node';
import type { BackgroundJobs } from './worker';

const aside = jobsAside<BackgroundJobs>(() => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }));

const REMOVING = { busy: '正在去除这张图片的背景' };

export function startBackgroundRemoval(): void {
  registerCommand({
    id: 'removebg',
    label: '去除背景',
    icon: 'removebg',
    when: () => activeMediaNode() !== null,
    run: removeFromSelected,
  });
  registerIslandButton({ command: 'removebg', section: 'improve' });
}

async function removeFromSelected(): Promise<void> {
  const node = activeMediaNode();
  if (node) await runLocalRemoveBackground(node);
}

/** Puts the node's picture without its ground beside it, as a new one. */
async function runLocalRemoveBackground(node: CanvasNode): Promise<WorkOutcome> {
  const work = beginNodeWork(node, REMOVING);
  if ('ending' in work) return work;
  say('正在去除背景…');
  try {
    return await lasting({ scope: work.scope, running: 1, job: '去除背景' }, remove(work, node));
  } catch (failure) {
    const message = `去除背景失败：${failureText(failure)}`;
    say(message, true);
    return outcomeOf({ ...newCount(), failed: 1 }, message);
  } finally {
    work.end();
  }
}

async function remove({ scope, signal }: OngoingWork, node: CanvasNode): Promise<WorkOutcome> {
  const capture = beginCreationCapture();
  const label = `${pictureName(node) || '图片'} · 去背景`;
  const address = await originalOutputDataURL(node);
  if (!address) throw new Error('没有读取到源图片');
  const subject = await aside('cutOut', { address });
  if (signal.aborted) return outcomeOf(newCount(), '已取消去除背景', true);
  if (!subject) throw new Error('这张图片没有能与主体分开的背景');
  const file = new File([subject], `${label}.png`, { type: subject.type });
  const added = await addImage(scope, file, ({ w, h }) => {
    const beside = besideNode(scope, node, 'flow');
    const { x = 0, y = 0 } = beside;
    // Another picture may lie there. Of a project that is not on the canvas, nobody knows.
    const free = scope.isOpen() && beside.edge ? findFreeNodePlacement({ x, y }, cardWidth(w, h), NODE_CARD_H) : {};
    return { label, toolKind: 'removebg', ...beside, ...free };
  });
  const message = '背景已去除';
  if (added.node) {
    addToCapture(capture, added.node);
    commitCreationCapture(capture, '去除背景');
    say(message);
  }
  return outcomeOf({ ...newCount(), made: [added.id] }, message);
}
