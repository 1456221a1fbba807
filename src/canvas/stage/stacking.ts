import type Konva from 'konva';
import type { CanvasNode } from './canvas-node';
import { nodeFromTarget } from './node-kinds';
import { canvasNodes, nodes } from './node-list';
import { redrawNodes } from './scene/redrawing-nodes';
import { withoutDrawing } from './scene/without-drawing';
import { layers } from './stage';

/** The largest number that a raised node carries. */
let highest = 0;

/** Brings these nodes before all others, the last of them to the very front. */
export function raise(raised: Iterable<CanvasNode>): void {
  const front = [...new Set(raised)].filter((node) => node.getParent() === layers().main);
  if (front.length === 0) return;
  const foremost = foremostNodes(front.length + 1);
  const isInFront = front.every((node, place) => node === foremost.at(place - front.length));
  if (isInFront && (foremost.length === front.length || liesThereAfterLoad(front))) return;
  for (const node of front) {
    highest += 1;
    node.vdStack = highest;
  }
  if (isInFront) return;
  const moved = new Set(front);
  withoutDrawing(() => arrange([...drawnNodes().filter((node) => !moved.has(node)), ...front]));
  redrawNodes(front);
}

/**
 * Lays the nodes over one another as their numbers say: those that have never been raised lowest, in the order of the
 * list. For a canvas that has been loaded, and for nodes that come back to where they were.
 */
export function restack(): void {
  const { main } = layers();
  const listed = canvasNodes().filter((node) => node.getParent() === main);
  const height = ({ vdStack = 0 }: CanvasNode) => vdStack;
  highest = listed.reduce((most, node) => Math.max(most, height(node)), 0);
  arrange(listed.sort((one, other) => height(one) - height(other)));
}

/**
 * Leaves exactly these of its children on the main layer, in this order. The scene graph's own ways, child by child, number
 * all the others anew each time.
 */
export function stackOnLayer(children: Konva.Layer['children']): void {
  const { main } = layers();
  main.children = children;
  for (const [place, child] of children.entries()) child.index = place;
  main.batchDraw();
}

/** Whether the nodes in front would lie there again after the project has been closed and opened. */
function liesThereAfterLoad(front: readonly CanvasNode[]): boolean {
  if (highest === 0) return front.every((node, place) => node === nodes.at(place - front.length)?.sceneNode);
  return (
    front.at(-1)?.vdStack === highest &&
    front.every(({ vdStack = 0 }, place) => vdStack > (front[place - 1]?.vdStack ?? 0))
  );
}

/** So many of the nodes on the main layer, the front-most last: most of what is raised is new, and there already. */
function foremostNodes(count: number): CanvasNode[] {
  const { children } = layers().main;
  const found: CanvasNode[] = [];
  for (let place = children.length - 1; place >= 0 && found.length < count; place -= 1) {
    const node = nodeFromTarget(children[place] ?? null);
    if (node) found.push(node);
  }
  return found.reverse();
}

/** The nodes on the main layer, the lowest first. */
function drawnNodes(): CanvasNode[] {
  return layers()
    .main.children.map(nodeFromTarget)
    .filter((node) => node !== null);
}

/** Puts the nodes into this order; what lies between them stays where it is. */
function arrange(order: readonly CanvasNode[]): void {
  const next = order.values();
  stackOnLayer(layers().main.children.map((child) => (nodeFromTarget(child) && next.next().value) || child));
}
