/*
 * Paints card borders to match the selection: selected nodes get the blue line, the others what
 * their kind prescribes. `updateSelStyles` restyles all nodes directly or passes a given set
 * through `redrawAround`, and has the glow's positions updated in either case, even when the set
 * is empty.
 */
import { SELECT_BLUE } from '../../engine/constants';
import { type CanvasNode, nodeKind, type Outline } from '../../engine/node-kinds';
import { nodes } from '../../engine/node-list';
import { redrawAround } from '../../engine/scene/redrawing-nodes';
import { selection } from '../../engine/selection';
import { cardBorder } from '../card-shell';
import { cardShape } from './card-on-stage';
import { updateSelectionGlowPositions } from './glow';

const SELECTED: Outline = { stroke: SELECT_BLUE, strokeWidth: 4 };

/** Draws the outlines of these nodes as the selection asks, and the glow behind it; without an argument, of every node. */
export function updateSelStyles(changed?: ReadonlySet<CanvasNode>): void {
  if (!changed) restyle(nodes.map(({ sceneNode }) => sceneNode));
  else if (changed.size) redrawAround(changed, () => restyle(changed));
  updateSelectionGlowPositions();
}

function restyle(changed: Iterable<CanvasNode>): void {
  const selected = new Set(selection());
  const line = cardBorder();
  for (const node of changed) {
    // A kind without an outline leaves `usual` undefined and `card` with it, so such a node is
    // skipped even while it is selected.
    const usual = nodeKind(node.vdType)?.outline?.(node, line);
    const card = usual && cardShape(node);
    if (!card) continue;
    const { stroke, strokeWidth } = selected.has(node) ? SELECTED : usual;
    if (card.stroke() !== stroke) card.stroke(stroke);
    if (card.strokeWidth() !== strokeWidth) card.strokeWidth(strokeWidth);
  }
}
