import type Konva from 'konva';
import { followersOf } from '../../../contract/followers';
import type { CanvasNode } from '../canvas-node';
import { nodes } from '../node-list';
import { selection } from '../selection';
import { layers } from '../stage';
import { absRect, type Box, fastVisualNodeRect, grownBox, isWithin, rectIntersects, stageBox } from '../view/boxes';
import { hideNode, isHiddenFor, showNode } from './hiding';
import { withoutDrawing } from './without-drawing';

/** What the last pass over the canvas has found. */
interface SceneStats {
  /** Nodes on the canvas. */
  total: number;
  visible: number;
  culled: number;
  /** Whether nodes out of view are hidden at all. */
  enabled: boolean;
}

/** A canvas with fewer nodes hides none. */
const FEWEST_NODES = 8;

/** Around the view, in pixels: a short pan finds its nodes there already. */
const MARGIN = 500;

const OUT_OF_VIEW = 'out of view';

let isForced = false;
let last: SceneStats = { total: 0, visible: 0, culled: 0, enabled: false };
/** The part of the world in which the last pass has left the nodes visible. */
let lastWide: Box = { x: 0, y: 0, width: 0, height: 0 };

/** The layer's children in view; null when others have come into it. */
let inView: Konva.Layer['children'] | null = null;
/** What these were taken from. */
let listed: { all?: Konva.Layer['children']; count?: number; last?: Konva.Node } = {};

const reported = new WeakMap<CanvasNode, boolean>();
const followers = followersOf<[node: CanvasNode, isVisible: boolean]>('the visible nodes');

/** Hides the nodes that lie well outside the view and shows those within. Selected ones are always visible. */
export function syncScene(): SceneStats {
  if (cull()) layers().main.batchDraw();
  return sceneStats();
}

/** Does the same for a drawing that is under way, when the view has left what the last pass has looked at. */
export function syncToView(): void {
  if (!isWithin(absRect(stageBox()), lastWide)) cull();
}

/**
 * What is on the nodes' layer, in its order, without the thousands that can lie out of view: to look at each takes time.
 * So they are gone through only for a drawing of everything, and when there are others or another one is in front.
 */
export function childrenInView(isWhole: boolean): Konva.Layer['children'] {
  const { children } = layers().main;
  const isKnown = children === listed.all && children.length === listed.count && children.at(-1) === listed.last;
  if (isWhole || !isKnown || !inView) {
    inView = children.filter((child) => !isCulled(child));
    listed = { all: children, count: children.length, last: children.at(-1) };
  }
  return inView;
}

/** Whether something is hidden because it lies out of view. */
export function isCulled(node: Konva.Node): boolean {
  return isHiddenFor(node, OUT_OF_VIEW);
}

export function sceneStats(): SceneStats {
  return { ...last };
}

/** While forced, every node is visible wherever it lies. For drawings of more than the view. */
export function setForceVisible(value: boolean): void {
  isForced = value;
  syncScene();
}

/** `run` is told of each node that becomes visible or hidden, and of every new one. */
export const followVisibility = followers.follow;

/** Answers whether a node has appeared where the user sees it. */
function cull(): boolean {
  const seen = absRect(stageBox());
  const wide = absRect(grownBox(stageBox(), MARGIN));
  lastWide = wide;
  const selected = new Set(selection());
  const present = nodes.filter(({ sceneNode }) => sceneNode.getStage()).map(({ sceneNode }) => sceneNode);
  const enabled = !isForced && present.length >= FEWEST_NODES;
  let visible = 0;
  let hasAppeared = false;
  const reports: (() => void)[] = [];
  for (const node of present) {
    const box = fastVisualNodeRect(node);
    const isVisible = !enabled || selected.has(node) || rectIntersects(box, wide);
    if (isVisible) visible += 1;
    if (isVisible === isCulled(node)) {
      setVisible(node, isVisible);
      hasAppeared ||= isVisible && rectIntersects(box, seen);
    }
    if (!isForced && reported.get(node) !== isVisible) reports.push(() => report(node, isVisible));
  }
  last = { total: present.length, visible, culled: present.length - visible, enabled };
  for (const tell of reports) tell();
  return hasAppeared;
}

function setVisible(node: CanvasNode, isVisible: boolean): void {
  inView = null;
  // What changes lies out of sight, mostly; the layer would be drawn anew for it.
  withoutDrawing(() => (isVisible ? showNode : hideNode)(node, OUT_OF_VIEW));
}

function report(node: CanvasNode, isVisible: boolean): void {
  reported.set(node, isVisible);
  followers.tell(node, isVisible);
}
