import { putChangedCopy } from '../../canvas/kinds/image/changed-copy';
import { pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaOutputDataURL, readMediaNodeSize } from '../../canvas/stage/media/outputs';
import { refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import type { ToolNode } from '../tool-node';
import { saidOfSource, sourceOf } from '../tool-source';
import { enlarged } from './enlarged';

export type Factor = 2 | 4;

const MOST_PER_SIDE = 12_000;
const MOST_PIXELS = 80_000_000;

/** Puts the picture of a tool's card on the canvas twice or four times as large, without asking any service. */
export async function runInlineUpscale(card: ToolNode, factor: Factor): Promise<WorkOutcome> {
  const source = sourceOf(card);
  if (!source) return refuse(saidOfSource(card) || '找不到来源图片');
  const label = `本地放大 ${factor}× · ${pictureName(source) || '图片'}`;
  return putChangedCopy(card, {
    act: '放大',
    step: '本地放大',
    busy: `正在放大 ${factor}×`,
    label,
    toolKind: 'upscale-local',
    made: `已保存「${label}」到画布`,
    picture: source,
    change: () => enlarge(source, factor),
  });
}

async function enlarge(source: CanvasNode, factor: Factor): Promise<Blob | WorkOutcome> {
  const read = mediaOutputDataURL(source).catch(() => '');
  const { w, h } = await readMediaNodeSize(source);
  if (!canEnlarge(w, h, factor)) return refuse('放大后的像素尺寸过大，请改用 2×');
  const address = await read;
  return address ? enlarged(address, factor) : refuse('找不到来源图片');
}

/** Whether a picture can be made so many times as large on this computer. */
export function canEnlarge(width: number, height: number, factor: Factor): boolean {
  return Math.max(width, height) * factor <= MOST_PER_SIDE && width * height * factor ** 2 <= MOST_PIXELS;
}
