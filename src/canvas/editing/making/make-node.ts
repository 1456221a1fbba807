import { randomBase36 } from '../../../contract/ids';
import { roomWorkedIn } from '../../graph/connected';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import type { Size } from '../../stage/media/pictures';
import { type NodeKind, nodeKind } from '../../stage/node-kinds';
import { nodes, rebuildNodeIndex } from '../../stage/node-list';
import { say } from '../../stage/say';
import { raise } from '../../stage/stacking';
import { currentRoom } from '../../stage/state-sections';
import { boundsOf, fastVisualNodeRect } from '../../stage/view/boxes';
import { moveIntoView } from '../../stage/view/fitting';
import { freePlaceAt, isTaken, toolNodePlacement } from '../../stage/view/free-place';
import { clampGraphNodeWorld } from '../../stage/view/on-screen';
import { centerWorld, type Point } from '../../stage/view/view';
import { tryConnect } from '../connecting/pairs';
import { beginCreationCapture, commitCreationCapture } from '../history/creation';
import { revealPersistentNodePanelIfClipped } from '../panels/reveal';
import { select } from '../selection/selection';

/** Where a new node comes to lie: its upper left corner. */
interface NewPlace {
  /** Where the user wants it: all of it is brought into view, unless it would lie on something else then. */
  at?: Point | ((size: Size) => Point) | null | undefined;
  /** There or, where something lies already, near it. */
  near?: Point;
  /** Without a point, next to this node; without that, in the middle of the view. Nothing is covered. */
  beside?: CanvasNode | null | undefined;
}

/** Between a new node and those that feed it, in world units. */
const BEHIND = 60;

interface NewNode<Live extends CanvasNode> extends NewPlace {
  /** What its record says beside what every new node's does. One with `x` and `y` lies exactly there. */
  record?: Record<string, unknown>;
  /** What its id begins with, where that is not its kind. */
  prefix?: string;
  /** The nodes that feed it, as far as they fit. The first one gives it its room; where no place is named, it lies next to them. */
  from?: readonly CanvasNode[];
  /** Does what else belongs to the same undo step. Answers what to tell the user, where `message` does not. */
  made?(node: Live): string | undefined;
  /** Without any, the caller ends the change. */
  message?: string;
  /** What the undo step is called in the log. */
  step: string;
  /** The selection stays as it is. */
  isLeft?: boolean;
  /** The moment at which the user has asked for it, where it comes late: what was undone since then can be redone. */
  asked?: number | undefined;
}

/** Makes a node of a kind as one undo step, and selects it. Whoever calls this has made sure that a project is there. */
export function makeNode<Live extends CanvasNode>(
  { type, build }: Pick<NodeKind<Live>, 'type' | 'build'>,
  wanted: NewNode<Live>,
): Live {
  const { record = {}, prefix = type, from = [], beside = from[0], step, isLeft, asked } = wanted;
  const capture = beginCreationCapture(asked);
  // What is made for a picture without a room has none, whatever else the user works in.
  const room = beside ? roomWorkedIn(beside) : currentRoom();
  const node = build({ id: newNodeId(prefix), type, room, ...record }, { deferMedia: true });
  if (node instanceof Promise) throw new Error(`${type} cannot be built at once`);
  if (record.x === undefined) node.position(placeFor(node, { ...wanted, beside }, wanted.beside ? [] : from));
  rebuildNodeIndex();
  raise([node]);
  const left = from.filter((source) => !tryConnect(source, node));
  if (left.length > 0) say(`${left.length} 个来源未能连接`, true);
  const message = wanted.made?.(node) ?? wanted.message;
  if (message !== undefined) afterMutation(message);
  commitCreationCapture(capture, step);
  if (!isLeft) select(node);
  if (message !== undefined && nodeKind(type)?.panel) revealPersistentNodePanelIfClipped(node);
  // Where it would have covered something in view, it lies beyond the edge.
  else if (message !== undefined && wanted.at) moveIntoView(node);
  return node;
}

/** An id for a new node. Several can be made within a millisecond: it is drawn again while it is taken. */
function newNodeId(prefix: string): string {
  const isKnown = (wanted: string) => nodes.some(({ id }) => id === wanted);
  let id: string;
  do id = prefix + Date.now().toString(36) + randomBase36(2);
  while (isKnown(id));
  return id;
}

function placeFor(node: CanvasNode, place: NewPlace, from: readonly CanvasNode[]): Point {
  const { width, height } = fastVisualNodeRect(node);
  const { x, y } = cornerFor(node, { width, height }, place, from);
  // As it will be stored.
  return { x: Math.round(x), y: Math.round(y) };
}

function cornerFor(node: CanvasNode, size: Size, { at, near, beside }: NewPlace, from: readonly CanvasNode[]): Point {
  const { width, height } = size;
  const wished = typeof at === 'function' ? at(size) : at;
  if (wished) {
    const inView = clampGraphNodeWorld(wished, width, height);
    return isTaken({ ...inView, ...size }, node) ? wished : inView;
  }
  if (near) return freePlaceAt({ ...near, ...size }, node);
  const sources = from.length > 1 && boundsOf(from);
  if (sources) {
    const behind = { x: sources.x + sources.width + BEHIND, y: sources.y + (sources.height - height) / 2 };
    return freePlaceAt({ ...clampGraphNodeWorld(behind, width, height), ...size }, node);
  }
  const [x, y] = centerWorld();
  const corner = beside
    ? toolNodePlacement(beside, width, height, node)
    : clampGraphNodeWorld({ x: x - width / 2, y: y - height / 2 }, width, height);
  return freePlaceAt({ ...corner, ...size }, node);
}
