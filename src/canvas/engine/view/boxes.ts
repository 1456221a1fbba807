import type { CanvasNode } from '../node-kinds';
import { layers, stage } from '../stage';

/** A rectangle without rotation. */
export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A rectangle of the stage, in pixels, as one of the world. */
export function absRect({ x, y, width, height }: Box): Box {
  const shown = stage();
  const scale = shown.scaleX();
  return { x: (x - shown.x()) / scale, y: (y - shown.y()) / scale, width: width / scale, height: height / scale };
}

/** Where a node is in the world, without its border and its shadow. */
export function visualNodeRect(node: CanvasNode): Box {
  return node.getClientRect({ relativeTo: layers().main, skipShadow: true, skipStroke: true });
}

/** The box around all that is seen of some nodes, borders and shadows included, in world units; undefined without nodes. */
export function boundsOf(nodes: readonly CanvasNode[]): Box | undefined {
  return unionOf(nodes.map((node) => node.getClientRect({ relativeTo: layers().main })));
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

/** Whether two boxes share a point; touching is enough. */
export function rectIntersects(one: Box, other: Box): boolean {
  return (
    one.x <= other.x + other.width &&
    other.x <= one.x + one.width &&
    one.y <= other.y + other.height &&
    other.y <= one.y + one.height
  );
}
