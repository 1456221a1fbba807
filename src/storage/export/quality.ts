import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { picturesOf } from '../../canvas/stage/node-kinds';
import { canvasNodes } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import { cardPictures } from '../../canvas/stage/textures/card-pictures';
import { seenWorld } from '../../canvas/stage/view/on-screen';
import { zoom } from '../../canvas/stage/view/view';
import type { ExportRange } from './choices';
import { isSeenIn } from './region';

/** Of everything on the canvas, so many nodes are exported sharp. */
const SHARP = 80;
const SHARP_PIXELS = 1024;
/** The first of them are as sharp as the export can show them. */
const SHARPEST = 8;
const PREVIEW_PIXELS = 512;

/** How many pixels, at most, a node's picture has on its longer side in an export. */
export type Quality = (node: CanvasNode) => number;

/** Decides how sharp the pictures of an export are: the selected ones come first, then the oldest. */
export function prepareExportQuality(range: ExportRange): Quality {
  const selected = new Set(selection());
  const visible = seenWorld();
  const taken: Record<ExportRange, (node: CanvasNode) => boolean> = {
    view: (node) => isSeenIn(node, visible),
    sel: (node) => selected.has(node),
    all: () => true,
  };
  const media = canvasNodes().filter((node) => hasPictures(node) && taken[range](node));
  if (range === 'all' && media.length > SHARP) {
    media.length = SHARP;
    say(`大项目导出：仅前 ${SHARP} 个媒体节点按高清准备，其余保持预览质量`);
  }
  if (range === 'sel') return (node) => (selected.has(node) ? Number.POSITIVE_INFINITY : PREVIEW_PIXELS);
  const inOrder = [...media.filter((node) => selected.has(node)), ...media.filter((node) => !selected.has(node))];
  const places = new Map(inOrder.map((node, place) => [node, place]));
  return (node) => {
    const place = places.get(node);
    if (place === undefined) return PREVIEW_PIXELS;
    return place < SHARPEST ? Number.POSITIVE_INFINITY : SHARP_PIXELS;
  };
}

/** For how many pixels of each pixel on the screen the sharpest of these nodes has a picture. */
export function pixelsOnScreen(nodes: Iterable<CanvasNode>): number {
  let most = 0;
  for (const node of nodes) {
    const full = picturesOf(node)?.fullSize?.(node);
    if (full) most = Math.max(most, full.width / (node.width() * Math.abs(node.scaleX()) * zoom()));
  }
  return most;
}

function hasPictures(node: CanvasNode): boolean {
  return !!picturesOf(node)?.showElement || cardPictures(node).length > 0;
}
