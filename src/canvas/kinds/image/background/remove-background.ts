/*
 * Offers background removal as a command and an island button, both acting on the selected
 * picture. The picture's data goes to a worker, and the cut-out that comes back passes through
 * `putChangedCopy`, which adds it as a new node in one undo step. Errors thrown on the way end in
 * its failure message.
 */
import { registerCommand } from '../../../../shell/keys/commands';
import { jobsAside } from '../../../../shell/workers/jobs-aside';
import { registerIslandButton } from '../../../editing/island/island-acts';
import { activeMediaNode } from '../../../editing/selection/selected-media';
import type { CanvasNode } from '../../../stage/canvas-node';
import { originalOutputDataURL } from '../../../stage/media/outputs';
import { say } from '../../../stage/say';
import { putChangedCopy } from '../changed-copy';
import { pictureName } from '../image-node';
import type { BackgroundJobs } from './worker';

/**
 * Only the worker's type is imported: a real import would run its `serveJobs` on the page.
 */
const aside = jobsAside<BackgroundJobs>(() => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }));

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

/** Puts the selected picture without its ground beside it, as a new one. */
async function removeFromSelected(): Promise<void> {
  const node = activeMediaNode();
  if (!node) return;
  await putChangedCopy(node, {
    act: '去除背景',
    step: '去除背景',
    busy: '正在去除这张图片的背景',
    label: `${pictureName(node) || '图片'} · 去背景`,
    toolKind: 'removebg',
    made: '背景已去除',
    change: () => subjectOf(node),
  });
}

async function subjectOf(node: CanvasNode): Promise<Blob> {
  say('正在去除背景…');
  const address = await originalOutputDataURL(node);
  if (!address) throw new Error('没有读取到源图片');
  const subject = await aside('cutOut', { address });
  // Null means that the ground fills under 1% or over 99% of the picture: a share of 0.005 ends
  // here.
  if (!subject) throw new Error('这张图片没有能与主体分开的背景');
  return subject;
}
