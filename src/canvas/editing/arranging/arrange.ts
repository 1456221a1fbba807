import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes, nodeById } from '../../stage/node-list';
import { say } from '../../stage/say';
import { selection } from '../../stage/selection';
import { fastVisualNodeRect, grownBox, rectIntersects, unionOf } from '../../stage/view/boxes';
import { bringIntoView } from '../../stage/view/fitting';
import { freeArea } from '../../stage/view/free-area';
import { comingBoxes, groupPlace } from '../../stage/view/free-place';
import { seenWorld } from '../../stage/view/on-screen';
import type { Point } from '../../stage/view/view';
import { spatialSelectionOrder } from '../selection/reading-order';
import { bringForward } from '../selection/selection';
import { dependencyLayout } from './dependency-layout';
import { allLinks, pairsOf } from './feeding-pairs';
import { moveNodes } from './moving';
import { type GridPicture, pictureGrid } from './picture-grid';

/** Between neighbours in a row or a column. */
const GAP = 24;

/** How much farther from anything else arranged nodes lie than from one another. */
const AIR = 80;

/** The inputs for what something is made with, and not from. */
const BESIDE = new Set(['style', 'reference', 'params', 'material', 'light', 'soft']);

/** All nodes that take part in the work: notes stay where they were written. */
export function arrangeableNodes(): CanvasNode[] {
  return canvasNodes().filter(isArrangeable);
}

/** Puts nodes in order by what they feed. */
export function autoLayoutGraph(wanted: readonly CanvasNode[] = selection()): void {
  const scope = wanted.filter(isArrangeable);
  if (scope.length < 2) {
    say('至少需要两个节点才能自动整理', true);
    return;
  }
  const links = allLinks(scope);
  const pairs = pairsOf(links);
  const madeFrom = new Set(links.flatMap(({ from, port }) => (BESIDE.has(port) ? [] : from)));
  const linked = new Set(pairs.flat());
  const isLoose = (node: CanvasNode) => isPictureNode(node) && !linked.has(node.vdId);
  // The columns of loose pictures are not to be read as rows because of what stands beside them.
  const parts = [scope.filter((node) => !isLoose(node)), scope.filter(isLoose)];
  const items = parts.flatMap(spatialSelectionOrder).map((node) => {
    const isBeside = linked.has(node.vdId) && !madeFrom.has(node.vdId);
    return { ...asPicture(node), isPicture: isPictureNode(node), isBeside };
  });
  const places = dependencyLayout(items, pairs, shapeOfView());
  // A whole flat does not give way to a note, but lies below it.
  bringForward(canvasNodes().filter((node) => !isArrangeable(node)));
  putInOrder(scope, besideOthers(scope, places, arrangeableNodes()), `已按依赖关系整理 ${scope.length} 个节点`);
}

/**
 * Puts the selection in order: pictures in a grid, each with its own results, where they cover no others; anything else by
 * what it feeds.
 */
export function arrangeSelected(selected: readonly CanvasNode[] = selection()): void {
  if (selected.length < 2) {
    autoLayoutGraph(arrangeableNodes());
  } else if (selected.every(isPictureNode)) {
    const pictures = inOrder(selected).map(asPicture);
    const [left, top] = [Math.min(...pictures.map(({ x }) => x)), Math.min(...pictures.map(({ y }) => y))];
    const { places, count } = pictureGrid(pictures, shapeOfView());
    const arranged = new Map([...places].map(([id, { x, y }]) => [id, { x: left + x, y: top + y }]));
    putInOrder(selected, besideOthers(selected, arranged, canvasNodes()), `已网格排版（${count} 组）`);
    bringIntoView(selected);
  } else {
    autoLayoutGraph(selected);
  }
}

/** Puts the selection in order from the tool rail or, when nothing is chosen, all of the canvas, which selects none of it. */
export function arrangeCanvas(): void {
  const isChoice = selection().length > 1;
  const nodes = isChoice ? selection() : spatialSelectionOrder(arrangeableNodes());
  if (nodes.length < 2) say('至少需要两个节点', true);
  else arrangeSelected(nodes);
}

/** Lines the selection up along its upper or its left edge, with even gaps. */
export function alignSelectedNodes(side: 'up' | 'left'): void {
  const selected = selection();
  if (selected.length < 2) {
    say('至少选中两个节点再对齐', true);
    return;
  }
  const boxes = selected.map((node) => ({ id: node.vdId, ...fastVisualNodeRect(node) }));
  const at = { x: Math.min(...boxes.map(({ x }) => x)), y: Math.min(...boxes.map(({ y }) => y)) };
  const isRow = side === 'up';
  const inOrder = boxes.toSorted((a, b) => (isRow ? a.x - b.x || a.y - b.y : a.y - b.y || a.x - b.x));
  const places = new Map(
    inOrder.map(({ id, width, height }) => {
      const place = { ...at };
      if (isRow) at.x += width + GAP;
      else at.y += height + GAP;
      return [id, place];
    }),
  );
  moveNodes(selected, places, `已向${isRow ? '上' : '左'}对齐并统一间距 ${selected.length} 个节点`);
}

/** Moves nodes to where they are arranged, where they are found again; so they are by whoever takes that back. */
function putInOrder(nodes: readonly CanvasNode[], places: ReadonlyMap<string, Point>, message: string): void {
  const show = () => findAgain(nodes.flatMap(({ vdId }) => nodeById(vdId) ?? []));
  moveNodes(nodes, places, message, show);
  show();
}

/** On a large canvas, all that was arranged can have gone out of sight. */
function findAgain(arranged: readonly CanvasNode[]): void {
  const seen = seenWorld();
  if (!arranged.some((node) => rectIntersects(fastVisualNodeRect(node), seen))) bringIntoView(arranged);
}

/** These places or, where the nodes would cover others there, those right beside all that is in the way. */
function besideOthers(
  nodes: readonly CanvasNode[],
  places: ReadonlyMap<string, Point>,
  all: readonly CanvasNode[],
): ReadonlyMap<string, Point> {
  const moving = new Set(nodes);
  const staying = all.filter((node) => node.getStage() && !moving.has(node));
  const others = [...staying.map(fastVisualNodeRect), ...comingBoxes()];
  if (others.length === 0) return places;
  const boxes = nodes.map((node) => ({ ...fastVisualNodeRect(node), ...places.get(node.vdId) }));
  const bounds = unionOf(boxes);
  if (!bounds || !boxes.some((box) => others.some((other) => rectIntersects(box, other)))) return places;
  // It is seen that they do not belong to the others.
  const block = grownBox(bounds, AIR);
  const free = groupPlace(block, others);
  return new Map([...places].map(([id, { x, y }]) => [id, { x: x + free.x - block.x, y: y + free.y - block.y }]));
}

/** Sources as they were selected, and results as they stand on the canvas: they were made in no certain order. */
function inOrder(selected: readonly CanvasNode[]): CanvasNode[] {
  const ids = new Set(selected.map(({ vdId }) => vdId));
  const isResult = ({ vdSourceId = '' }: CanvasNode) => ids.has(vdSourceId);
  return [...selected.filter((node) => !isResult(node)), ...spatialSelectionOrder(selected.filter(isResult))];
}

function isArrangeable(node: CanvasNode): boolean {
  return !!node.getStage() && !!nodeKind(node.vdType)?.arranging;
}

function isPictureNode(node: CanvasNode): boolean {
  const kind = nodeKind(node.vdType);
  return !!kind?.pictures?.isMedia || kind?.arranging?.stage === 'results';
}

function asPicture(node: CanvasNode): GridPicture {
  const { x, y, width, height } = fastVisualNodeRect(node);
  const { vdId: id, vdSourceId: from, vdRoom: room } = node;
  return { id, from, room, x, y, width: Math.round(width), height: Math.round(height) };
}

function shapeOfView(): number {
  const { width, height } = freeArea();
  return width / height;
}
