import { captureNodeGeometry, pushGeometryCommand } from '../../canvas/editing/history/geometry';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { say } from '../../canvas/stage/say';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { middleOf } from '../../canvas/stage/view/boxes';

/** What a picture can be turned into, and what is said of it. */
const TURNS = {
  flipH: { said: '图片已水平翻转', turn: (node: CanvasNode) => mirror(node, !liesOnSide(node)) },
  flipV: { said: '图片已垂直翻转', turn: (node: CanvasNode) => mirror(node, liesOnSide(node)) },
  rotL: { said: '图片已左转 90°', turn: (node: CanvasNode) => node.rotate(-90) },
  rotR: { said: '图片已右转 90°', turn: (node: CanvasNode) => node.rotate(90) },
};

/** Turns or mirrors a picture about its middle, which stays where it is. One undo step. */
export function turnPicture(node: CanvasNode, way: keyof typeof TURNS): void {
  const { said, turn } = TURNS[way];
  const before = captureNodeGeometry(node);
  redrawAround([node], () => {
    const middle = middleOf(node);
    turn(node);
    const moved = middleOf(node);
    node.position({ x: exact(node.x() + middle.x - moved.x), y: exact(node.y() + middle.y - moved.y) });
  });
  pushGeometryCommand([before], [captureNodeGeometry(node)]);
  afterMutation();
  say(said);
}

/** Whether the user sees a picture mirrored from left to right, or from top to bottom. */
export function isMirrored(node: CanvasNode, way: 'flipH' | 'flipV'): boolean {
  const isAcross = (way === 'flipH') !== liesOnSide(node);
  return (isAcross ? node.scaleX() : node.scaleY()) < 0;
}

/** Along the picture's own width, or its height. */
function mirror(node: CanvasNode, isAcross: boolean): void {
  if (isAcross) node.scaleX(-node.scaleX());
  else node.scaleY(-node.scaleY());
}

/** Whether the user sees the picture's own width from the top to the bottom. */
function liesOnSide(node: CanvasNode): boolean {
  return Math.round(node.rotation() / 90) % 2 !== 0;
}

/** Without what sines leave: turned four times, a picture is where it was. */
function exact(value: number): number {
  return Math.round(value * 1000) / 1000;
}
