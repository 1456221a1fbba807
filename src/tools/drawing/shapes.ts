import type Konva from 'konva';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { turnedSize } from '../../canvas/stage/media/decoding/baking';
import type { MediaTransform, Size } from '../../canvas/stage/media/pictures';
import { mediaNodeTransform } from '../../canvas/stage/media/sources';
import { picturesOf } from '../../canvas/stage/node-kinds';
import { laidDown } from '../../canvas/stage/textures/laid-down';
import type { Point } from '../../canvas/stage/view/view';
import { isRecord } from '../../contract/plain';

const TYPES = ['pen', 'rect', 'lasso', 'arrow'] as const;

/** Something that the user has drawn on a picture. */
export interface DrawOp {
  type: (typeof TYPES)[number];
  /**
   * As parts of the picture's width and height, as it is stored: however it is turned or mirrored, they stay on what they
   * mark. A line has all its points, an arrow its two ends, a rectangle its corners.
   */
  points: Point[];
  on: 'picture';
  /** The node of the picture, for a tool that shows another one when the user chooses that elsewhere. */
  of?: string;
  /** Where it is not the red of all marks. */
  color?: string;
  /** How wide the line is, as a part of the picture's longer side, where that has been chosen. */
  width?: number;
}

/** A shape in the units of a card on which the picture filled its place, as earlier versions stored it. */
interface CardOp {
  type: DrawOp['type'];
  start?: Point;
  end?: Point;
  points?: Point[];
  on?: undefined;
  of?: string;
}

export type StoredOp = DrawOp | CardOp;

/** Finer than a pixel of any photograph. */
const FINENESS = 1e5;

/** What of a record's list can be drawn. */
export function storedOps(value: unknown): StoredOp[] {
  if (!Array.isArray(value)) return [];
  return value.filter(
    (op) =>
      isRecord(op) && TYPES.some((type) => type === op.type) && [op.points, [op.start], [op.end]].every(arePoints),
  );
}

function arePoints(value: unknown): boolean {
  if (value === undefined) return true;
  return (
    Array.isArray(value) &&
    value.every(
      (point) => point === undefined || (isRecord(point) && Number.isFinite(point.x) && Number.isFinite(point.y)),
    )
  );
}

export function isOnPicture(op: StoredOp): op is DrawOp {
  return op.on === 'picture';
}

/** A shape by what the hand has done: `toPicture` leads from its points to the parts of the picture. */
export function drawnShape(type: DrawOp['type'], path: readonly Point[], toPicture: Konva.Transform): DrawOp {
  const [start = { x: 0, y: 0 }] = path;
  const end = path.at(-1) ?? start;
  const corners = [start, { x: end.x, y: start.y }, end, { x: start.x, y: end.y }];
  const points = type === 'rect' ? corners : type === 'arrow' ? [start, end] : path;
  return { type, points: points.map((point) => rounded(toPicture.point(point))), on: 'picture' };
}

function rounded({ x, y }: Point): Point {
  return { x: Math.round(x * FINENESS) / FINENESS, y: Math.round(y * FINENESS) / FINENESS };
}

/** Brings what an earlier version has stored onto the picture itself, of this size, given the place that it has filled then. */
export function broughtOntoPicture(
  ops: readonly StoredOp[],
  { size, turned }: { size: Size; turned: MediaTransform },
  place: Size,
): StoredOp[] {
  const seen = turnedSize(size, turned.rotation);
  const scale = Math.max(place.width / seen.width, place.height / seen.height);
  const toPicture = laidDown({ x: 0, y: 0, ...place }, size, turned, scale).invert();
  return ops.map((op) => {
    if (isOnPicture(op)) return op;
    const { type, start = { x: 0, y: 0 }, end = start, points = [] } = op;
    const hasPath = type === 'pen' || type === 'lasso';
    return drawnShape(type, hasPath ? points : [start, end], toPicture);
  });
}

/** Leads from the parts of a picture, as it is stored, to a copy of any size. */
export type OntoCopy = (copy: Size) => Konva.Transform;

/** Leads there from the parts of a node's picture, which has left the canvas as the user sees it now. */
export function ontoCopies(source: CanvasNode): OntoCopy {
  const [full, turned] = [picturesOf(source)?.fullSize?.(source), mediaNodeTransform(source)];
  return (copy) => {
    // Where nobody has noted its shape, the copy has it: such pictures are turned by right angles. A card has another one.
    const size = full?.width && full.height ? full : turnedSize(copy, turned.rotation);
    const seen = turnedSize(size, turned.rotation);
    const scale = Math.min(copy.width / seen.width, copy.height / seen.height);
    return laidDown({ x: 0, y: 0, ...sizeOf(copy) }, size, turned, scale);
  };
}

/** Of whatever has one, such as a canvas. */
function sizeOf({ width, height }: Size): Size {
  return { width, height };
}
