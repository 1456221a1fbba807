import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { Size } from '../../canvas/stage/media/pictures';
import { type Box, fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { findFreeNodePlacement, isTaken, nearestFreePlace } from '../../canvas/stage/view/free-place';
import type { Point } from '../../canvas/stage/view/view';

const GAP = 50;
/** Between a generator and its results. */
const GAP_TO_GENERATOR = 100;
const COLUMNS = 2;
/** Farther from the wished place than so many times their size, results are not found. */
const FAR = 2;

/** How much room so many results take beside their generator. */
export function resultsSize(count: number, card: Size): Size {
  const columns = Math.min(COLUMNS, count);
  const rows = Math.ceil(count / columns);
  return { width: columns * (card.width + GAP) - GAP, height: rows * (card.height + GAP) - GAP };
}

/** Where the results of a run will be: on the right of its generator, row by row. */
export function resultPlaces(generator: CanvasNode, count: number, card: Size): Point[] {
  const columns = Math.min(COLUMNS, count);
  const { width, height } = resultsSize(count, card);
  const wished = { ...besideGenerator(generator, height), width, height };
  const { x, y } = nearestFreePlace(wished, generator);
  // On a full canvas, there is room for all of them far away only: each has one of its own then.
  const isFar = Math.hypot(x - wished.x, y - wished.y) > FAR * Math.max(width, height);
  if (isFar) return resultColumn(generator, count, card);
  return Array.from({ length: count }, (_, place) => ({
    x: x + (place % columns) * (card.width + GAP),
    y: y + Math.floor(place / columns) * (card.height + GAP),
  }));
}

/**
 * Where results will be that come one after the other: below one another. Where something lies there, each looks for a
 * place of its own: there is sooner room in view for one than for all of them.
 */
export function resultColumn(source: CanvasNode, count: number, card: Size): Point[] {
  const { x, y } = besideGenerator(source, card.height);
  const column = Array.from({ length: count }, (_, place) => ({ x, y: y + place * (card.height + GAP) }));
  if (!column.some((at) => isTaken({ ...at, ...card }))) return column;
  const found: Box[] = [];
  for (const at of column) {
    found.push({ ...findFreeNodePlacement(at, card.width, card.height, { others: found }), ...card });
  }
  return found.map((place) => ({ x: place.x, y: place.y }));
}

function besideGenerator(generator: CanvasNode, height: number): Point {
  const from = fastVisualNodeRect(generator);
  return { x: from.x + from.width + GAP_TO_GENERATOR, y: from.y + Math.max(0, (from.height - height) / 2) };
}
