import type { CanvasNode } from '../canvas-node';
import { layers, stage } from '../stage';
import type { Box } from './box';

export type { Box } from './box';

/** All of the stage, in pixels. */
export function stageBox(): Box {
  return { x: 0, y: 0, ...stage().size() };
}

/** A rectangle of the stage, in pixels, as one of the world. */
export function absRect({ x, y, width, height }: Box): Box {
  const shown = stage();
  const scale = shown.scaleX();
  return { x: (x - shown.x()) / scale, y: (y - shown.y()) / scale, width: width / scale, height: height / scale };
}

/** The stage's pixels that a rectangle of the world touches. */
export function pixelBox({ x, y, width, height }: Box): Box {
  const shown = stage();
  const scale = shown.scaleX();
  const left = Math.floor(shown.x() + x * scale);
  const top = Math.floor(shown.y() + y * scale);
  const right = Math.ceil(shown.x() + (x + width) * scale);
  const bottom = Math.ceil(shown.y() + (y + height) * scale);
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** Where a node is in the world, without its border and its shadow. */
export function visualNodeRect(node: CanvasNode): Box {
  return node.getClientRect({ relativeTo: layers().main, skipShadow: true, skipStroke: true });
}

/** What the scene graph keeps of a node's size and place; what is missing has its usual value. */
interface Placement {
  width?: number;
  height?: number;
  x?: number;
  y?: number;
  offsetX?: number;
  offsetY?: number;
  scaleX?: number;
  scaleY?: number;
  rotation?: number;
  skewX?: number;
  skewY?: number;
}

/**
 * Where a node is in the world, without its border and its shadow, worked out from nothing but its own size and place: for
 * thousands of nodes at a time.
 */
export function fastVisualNodeRect(node: CanvasNode): Box {
  // Not through the getters, which take longer than all the rest.
  const own: Placement = node.attrs;
  const { width = 0, height = 0, x = 0, y = 0, offsetX = 0, offsetY = 0, scaleX = 1, scaleY = 1, rotation } = own;
  if (!(width > 0 && height > 0) || own.skewX || own.skewY) return visualNodeRect(node);

  // From the node's origin to the middle of its box, and from there to its sides.
  const middleX = (width / 2 - offsetX) * scaleX;
  const middleY = (height / 2 - offsetY) * scaleY;
  const halfWidth = Math.abs(width * scaleX) / 2;
  const halfHeight = Math.abs(height * scaleY) / 2;
  if (!rotation) {
    return {
      x: x + middleX - halfWidth,
      y: y + middleY - halfHeight,
      width: 2 * halfWidth,
      height: 2 * halfHeight,
    };
  }
  const angle = (rotation * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const turnedWidth = Math.abs(halfWidth * cos) + Math.abs(halfHeight * sin);
  const turnedHeight = Math.abs(halfWidth * sin) + Math.abs(halfHeight * cos);
  return {
    x: x + middleX * cos - middleY * sin - turnedWidth,
    y: y + middleX * sin + middleY * cos - turnedHeight,
    width: 2 * turnedWidth,
    height: 2 * turnedHeight,
  };
}

/** Where the middle of a node is in the world. */
export function middleOf(node: CanvasNode): Pick<Box, 'x' | 'y'> {
  const { x, y, width, height } = fastVisualNodeRect(node);
  return { x: x + width / 2, y: y + height / 2 };
}

/** The box around all that is seen of some nodes, borders and shadows included, in world units; undefined without nodes. */
export function boundsOf(nodes: readonly CanvasNode[]): Box | undefined {
  return unionOf(nodes.map((node) => node.getClientRect({ relativeTo: layers().main })));
}

/**
 * How high a card would be if it lay on its side, at most 16:9: what is as large as its card allows is so by this, and looks
 * the same on upright and on lying pictures of one width.
 */
export function lyingHeight({ width, height }: Pick<Box, 'width' | 'height'>): number {
  return Math.min(height, (width * 9) / 16);
}

/** The smallest box around all of these. */
export function unionOf(boxes: readonly Box[]): Box | undefined {
  return boxes.reduce<Box | undefined>((all, box) => {
    if (!all) return box;
    const x = Math.min(all.x, box.x);
    const y = Math.min(all.y, box.y);
    const right = Math.max(all.x + all.width, box.x + box.width);
    const bottom = Math.max(all.y + all.height, box.y + box.height);
    return { x, y, width: right - x, height: bottom - y };
  }, undefined);
}

/** The box between two opposite corners. */
export function boxBetween(one: Pick<Box, 'x' | 'y'>, other: Pick<Box, 'x' | 'y'>): Box {
  return {
    x: Math.min(one.x, other.x),
    y: Math.min(one.y, other.y),
    width: Math.abs(other.x - one.x),
    height: Math.abs(other.y - one.y),
  };
}

/** A box that is wider on every side. */
export function grownBox({ x, y, width, height }: Box, by: number): Box {
  return { x: x - by, y: y - by, width: width + 2 * by, height: height + 2 * by };
}

/** The part that two boxes share; undefined when there is none. */
export function sharedBox(one: Box, other: Box): Box | undefined {
  const x = Math.max(one.x, other.x);
  const y = Math.max(one.y, other.y);
  const width = Math.min(one.x + one.width, other.x + other.width) - x;
  const height = Math.min(one.y + one.height, other.y + other.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : undefined;
}

/** Whether the whole of a box lies in another one. */
export function isWithin(inner: Box, outer: Box): boolean {
  return (
    inner.x >= outer.x &&
    inner.y >= outer.y &&
    inner.x + inner.width <= outer.x + outer.width &&
    inner.y + inner.height <= outer.y + outer.height
  );
}

/** Whether a point lies in a box, or so near beside it. */
export function contains({ x, y, width, height }: Box, point: Pick<Box, 'x' | 'y'>, margin = 0): boolean {
  return (
    point.x >= x - margin && point.y >= y - margin && point.x <= x + width + margin && point.y <= y + height + margin
  );
}

/** Whether two boxes share a point; touching is enough. */
export function rectIntersects(one: Box, other: Box): boolean {
  return (
    one.x <= other.x + other.width &&
    other.x <= one.x + one.width &&
    one.y <= other.y + other.height &&
    other.y <= one.y + one.height
  );
}
