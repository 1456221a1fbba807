import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes, nodeById } from '../../stage/node-list';
import { say } from '../../stage/say';
import { selection } from '../../stage/selection';
import { type Box, fastVisualNodeRect, rectIntersects } from '../../stage/view/boxes';
import { bringIntoView } from '../../stage/view/fitting';
import { freeArea } from '../../stage/view/free-area';
import { comingBoxes } from '../../stage/view/free-place';
import { seenWorld } from '../../stage/view/on-screen';
import { spatialSelectionOrder } from '../selection/reading-order';
import { setSelection } from '../selection/selection';
import { beforeOthers, besideOthers } from './beside-others';
import { dependencyLayout } from './dependency-layout';
import { allLinks, pairsOf } from './feeding-pairs';
import { moveNodes } from './moving';
import { type GridPicture, pictureGrid } from './picture-grid';

/** Between neighbours in a row or a column. */
const GAP = 24;

/** The inputs for what something is made with, and not from. */
const BESIDE = new Set(['style', 'reference', 'params', 'material', 'light']);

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
  // Pictures that are still being made come where they were to be, to the right of all this.
  const left = beforeOthers(
    items.map((item) => ({ ...item, ...places.get(item.id) })),
    comingBoxes(),
  );
  for (const place of places.values()) place.x -= left;
  const show = () => findAgain(scope.map(({ vdId }) => vdId));
  moveNodes(scope, places, `已按依赖关系整理 ${scope.length} 个节点`, show);
  show();
}

/** On a large canvas, all that was arranged can have gone out of sight. */
function findAgain(ids: readonly string[]): void {
  const arranged = ids.flatMap((id) => nodeById(id) ?? []);
  const seen = seenWorld();
  if (!arranged.some((node) => rectIntersects(fastVisualNodeRect(node), seen))) bringIntoView(arranged);
}

/**
 * Puts the selection in order: pictures in a grid, each with its own results, where they cover no others; anything else by
 * what it feeds.
 */
export function arrangeSelected(): void {
  const selected = selection();
  if (selected.length < 2) {
    autoLayoutGraph(arrangeableNodes());
  } else if (selected.every(isPictureNode)) {
    const pictures = inOrder(selected).map(asPicture);
    const [left, top] = [Math.min(...pictures.map(({ x }) => x)), Math.min(...pictures.map(({ y }) => y))];
    const viewShape = shapeOfView();
    const { places, count } = pictureGrid(pictures, viewShape);
    const arranged = pictures.map((picture) => {
      const { x, y } = places.get(picture.id) ?? { x: 0, y: 0 };
      return { ...picture, x: left + x, y: top + y };
    });
    const aside = besideOthers(arranged, othersThan(selected), viewShape);
    const free = new Map(arranged.map(({ id, x, y }) => [id, { x: x + aside.x, y: y + aside.y }]));
    const show = () => bringIntoView(selected.flatMap(({ vdId }) => nodeById(vdId) ?? []));
    // Those that have gone far are looked for in both places.
    moveNodes(selected, free, `已网格排版（${count} 组）`, aside.x || aside.y ? show : undefined);
    show();
  } else {
    autoLayoutGraph(selected);
  }
}

/** Puts the selection in order from the tool rail, which has all of the canvas in order when nothing is chosen. */
export function arrangeCanvas(): void {
  if (selection().length < 2) {
    const all = arrangeableNodes();
    if (all.length < 2) {
      say('至少需要两个节点', true);
      return;
    }
    setSelection(spatialSelectionOrder(all));
  }
  arrangeSelected();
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

/** Sources as they were selected, and results as they stand on the canvas: they were made in no certain order. */
function inOrder(selected: readonly CanvasNode[]): CanvasNode[] {
  const ids = new Set(selected.map(({ vdId }) => vdId));
  const isResult = ({ vdSourceId = '' }: CanvasNode) => ids.has(vdSourceId);
  return [...selected.filter((node) => !isResult(node)), ...spatialSelectionOrder(selected.filter(isResult))];
}

function othersThan(nodes: readonly CanvasNode[]): Box[] {
  const left = new Set(canvasNodes());
  for (const node of nodes) left.delete(node);
  return [...[...left].filter((node) => node.getStage()).map(fastVisualNodeRect), ...comingBoxes()];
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
