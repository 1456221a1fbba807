import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../canvas/editing/history/creation';
import { select } from '../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../canvas/editing/selection/untouched';
import { addImage, type ImageFields, type PictureToPlace } from '../../canvas/kinds/image/add-image';
import { besideNode } from '../../canvas/kinds/image/beside-node';
import { cardWidth, pictureName } from '../../canvas/kinds/image/image-node';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaOutputDataURL, readMediaNodeSize } from '../../canvas/stage/media/outputs';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { beginNodeWork, type OngoingWork } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import { failureText } from '../../contract/plain';
import { lasting } from '../../shell/lasting-work';
import { saidOfSource, sourceOf, type ToolNode } from '../tool-node';
import { enlarged } from './enlarged';

export type Factor = 2 | 4;

const MOST_PER_SIDE = 12_000;
const MOST_PIXELS = 80_000_000;

/** Puts the picture of a tool's card on the canvas twice or four times as large, without asking any service. */
export async function runInlineUpscale(card: ToolNode, factor: Factor): Promise<WorkOutcome> {
  const source = sourceOf(card);
  if (!source) return refuse(saidOfSource(card) || '找不到来源图片');
  const work = beginNodeWork(card, { busy: `正在放大 ${factor}×` });
  if ('ending' in work) return work;
  try {
    return await lasting({ scope: work.scope, running: 1, job: '本地放大' }, enlarge(work, { card, source, factor }));
  } catch (failure) {
    const message = `放大失败：${failureText(failure)}`;
    say(message, true);
    return outcomeOf({ ...newCount(), failed: 1 }, message);
  } finally {
    work.end();
  }
}

async function enlarge(
  { scope, signal }: OngoingWork,
  { card, source, factor }: { card: ToolNode; source: CanvasNode; factor: Factor },
): Promise<WorkOutcome> {
  const [capture, begun] = [beginCreationCapture(), selectionMoment()];
  const label = `本地放大 ${factor}× · ${pictureName(source) || '图片'}`;
  const read = mediaOutputDataURL(source).catch(() => '');
  const { w, h } = await readMediaNodeSize(source);
  if (!canEnlarge(w, h, factor)) return refuse('放大后的像素尺寸过大，请改用 2×');
  const address = await read;
  if (!address) return refuse('找不到来源图片');
  const large = await enlarged(address, factor);
  if (signal.aborted) return outcomeOf(newCount(), '已取消放大', true);
  const file = new File([large], `${label}.png`, { type: large.type });
  const added = await addImage(scope, file, (stored) => ({
    label,
    toolKind: 'upscale-local',
    source: card.vdId,
    ...placeBeside(scope, card, stored),
  }));
  const message = `已保存「${label}」到画布`;
  if (added.node) {
    addToCapture(capture, added.node);
    commitCreationCapture(capture, '本地放大');
    if (isUntouchedSince(begun)) select(added.node);
  }
  say(message);
  return outcomeOf({ ...newCount(), made: [added.id] }, message);
}

/** Whether a picture can be made so many times as large on this computer. */
export function canEnlarge(width: number, height: number, factor: Factor): boolean {
  return Math.max(width, height) * factor <= MOST_PER_SIDE && width * height * factor ** 2 <= MOST_PIXELS;
}

function placeBeside(scope: ProjectScope, card: ToolNode, { w, h }: Partial<PictureToPlace> = {}): ImageFields {
  const beside = besideNode(scope, card);
  const { x, y } = beside;
  // Of a project that is not on the canvas, nobody knows what lies there.
  if (x === undefined || y === undefined || !w || !h || !scope.isOpen()) return beside;
  return { ...beside, ...freePlaceAt({ x, y, width: cardWidth(w, h), height: NODE_CARD_H }) };
}
