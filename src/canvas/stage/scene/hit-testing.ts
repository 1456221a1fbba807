import Konva from 'konva';
import { HitCanvas } from 'konva/lib/Canvas.js';
import { nodeFromTarget } from '../node-kinds';
import { type NodeEntry, nodes } from '../node-list';
import { layers } from '../stage';
import { contains, fastVisualNodeRect } from '../view/boxes';
import { clientToWorld, type Point } from '../view/view';

/** Half the widest border that a card has, in world units: it takes the pointer, too. */
const BORDER = 2;

let pixel: HitCanvas | undefined;

/** The topmost visible node under a point of the page, such as a pointer event's. */
export function nodeAtClientPoint(clientX: number, clientY: number): NodeEntry | undefined {
  const point = clientToWorld(clientX, clientY);
  const hit = layers().main.children.findLast((child) => {
    const node = nodeFromTarget(child);
    return node?.visible() && contains(fastVisualNodeRect(node), point);
  });
  return hit && nodes.find(({ sceneNode }) => sceneNode === hit);
}

/**
 * Finds what takes the pointer on a layer among the few things that lie there. The scene graph would keep a second
 * picture of the whole layer for it, and draw that one anew each time, too.
 */
export function takeOverHitTests(layer: Konva.Layer): void {
  layer.drawHit = () => layer;
  layer.getIntersection = (point) => {
    const world = layer.getAbsoluteTransform().copy().invert().point(point);
    const isNear = (child: Konva.Node) => {
      const node = nodeFromTarget(child);
      return !node || contains(fastVisualNodeRect(node), world, BORDER);
    };
    return topmost(layer.children, (child) => (child.visible() && isNear(child) ? shapeAt(child, point) : null));
  };
}

/** The topmost shape of a group, or the shape itself, where it covers a point of the stage. */
function shapeAt(node: Konva.Group | Konva.Shape, point: Point): Konva.Shape | null {
  if (!covers(node, point)) return null;
  return node instanceof Konva.Shape ? node : topmost(node.children, (child) => shapeAt(child, point));
}

function topmost<Child>(children: readonly Child[], find: (child: Child) => Konva.Shape | null): Konva.Shape | null {
  for (let place = children.length - 1; place >= 0; place -= 1) {
    const child = children[place];
    const found = child && find(child);
    if (found) return found;
  }
  return null;
}

/** Draws what takes the pointer onto a single pixel. */
function covers(node: Konva.Group | Konva.Shape, { x, y }: Point): boolean {
  if (!node.isVisible() || !node.isListening()) return false;
  pixel ??= new HitCanvas({ width: 1, height: 1, pixelRatio: 1 });
  const context = pixel.getContext();
  context.clear();
  context.save();
  context.translate(-Math.floor(x), -Math.floor(y));
  node.drawHit(pixel);
  context.restore();
  const [, , , alpha = 0] = context.getImageData(0, 0, 1, 1).data;
  return alpha >= 128;
}
