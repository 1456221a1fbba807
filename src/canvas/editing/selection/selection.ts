import { asRecord } from '../../../contract/plain';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';
import { redrawAround } from '../../stage/scene/redrawing-nodes';
import { changeSelection, selection } from '../../stage/selection';
import { raise } from '../../stage/stacking';
import { transformer } from '../../stage/stage';
import { scheduleLodRefresh } from '../../stage/textures/planning';
import { updateSelStyles } from './outlines';
import { spatialSelectionOrder } from './reading-order';
import { scheduleRelatedMediaWarmup } from './related-warm-up';

declare global {
  interface WindowEventMap {
    /** The selected nodes in the order of their selection; also when the same ones have been selected again. */
    'vd-selection-changed': CustomEvent<{ ids: string[] }>;
  }
}

/** More nodes than these get no handles to scale them by. */
const MOST_WITH_HANDLES = 50;

/** Before the pictures of the selected nodes are looked after: a burst of changes asks once. */
const TEXTURE_DELAY = 60;

/**
 * Makes these nodes the selection. Their order carries meaning: the first picture is the reference wherever two are
 * compared. Without `keepOrder` it is the reading order.
 */
export function setSelection(nodes: Iterable<CanvasNode> = [], keepOrder = false): void {
  const alive = [...new Set(nodes)].filter(nodeIsAlive);
  const selected = keepOrder ? alive : sourceFirst(spatialSelectionOrder(alive));
  const [before, after] = [new Set(selection()), new Set(selected)];
  const added = selected.filter((node) => !before.has(node));
  const dropped = [...before].filter((node) => !after.has(node));
  bringForward(selected.length === 1 ? selected : added);
  // Only pictures can be scaled.
  putHandlesOn(selected.length <= MOST_WITH_HANDLES && selected.every(isComparableNode) ? selected : []);
  changeSelection(selected);
  updateSelStyles(new Set([...added, ...dropped]));
  scheduleLodRefresh(TEXTURE_DELAY);
  const ids = selected.map((node) => node.vdId);
  window.dispatchEvent(new CustomEvent('vd-selection-changed', { detail: { ids } }));
}

/** Wherever a result lies, the picture that it was made from is the reference for it. */
function sourceFirst(nodes: CanvasNode[]): CanvasNode[] {
  const [one, other, third] = nodes;
  return one && other && !third && isMadeFrom(one, other) ? [other, one] : nodes;
}

function isMadeFrom(result: CanvasNode, { vdId }: CanvasNode): boolean {
  const made = 'vdGenerationContext' in result ? asRecord(result.vdGenerationContext) : {};
  return result.vdSourceId === vdId || made.sourceNodeId === vdId;
}

/** Makes one node the whole selection, or nothing. */
export function select(node?: CanvasNode | null): void {
  setSelection(node ? [node] : [], true);
  if (node) scheduleRelatedMediaWarmup(node);
}

/** Adds the node at the selection's end, or takes it out. */
export function toggleNodeSelection(node: CanvasNode): void {
  if (!nodeIsAlive(node)) return;
  const selected = selection();
  const others = selected.filter((each) => each !== node);
  setSelection(others.length < selected.length ? others : [...selected, node], true);
}

/** Selects the node with this id; false when it is not on the canvas. */
export function selectNodeById(id: string): boolean {
  const node = nodeById(id);
  if (!node || !nodeIsAlive(node)) return false;
  select(node);
  return true;
}

/** Whether the node is on the canvas. */
export function nodeIsAlive(node: CanvasNode): boolean {
  return node.getStage() !== null;
}

/** Whether the node is a picture that can be compared with others, kept and handed on. */
export function isComparableNode(node: CanvasNode): boolean {
  return !!nodeKind(node.vdType)?.pictures?.isMedia;
}

/** Among themselves the nodes stay as they lie: whoever selects a whole collage has not laid it anew. */
export function bringForward(nodes: readonly CanvasNode[]): void {
  raise(nodes.toSorted((one, other) => one.zIndex() - other.zIndex()));
}

/** The press on a node selects it and the click does so again: what is there already is not drawn anew. */
function putHandlesOn(nodes: readonly CanvasNode[]): void {
  const handles = transformer();
  const held = handles.nodes();
  if (held.length === nodes.length && nodes.every((node, place) => node === held[place])) return;
  // Else those that are added now would be scaled along, by what the others have been scaled already.
  handles.stopTransform();
  redrawAround([], () => {
    handles.nodes([...nodes]);
    // Around a single card, there is its own outline.
    handles.borderEnabled(nodes.length > 1);
    handles.moveToTop();
  });
}
