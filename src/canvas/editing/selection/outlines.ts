import { cardOutline } from '../../cards/shell';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes } from '../../stage/node-list';
import { refreshParts } from '../../stage/scene/redrawing';
import { redrawAround } from '../../stage/scene/redrawing-nodes';
import { withoutDrawing } from '../../stage/scene/without-drawing';
import { selection } from '../../stage/selection';
import { cardShape } from './card-on-stage';
import { updateGlowAfterwards, updateSelectionGlowPositions } from './glow';

/** Among more nodes than these, nobody sees that the glow comes a frame later than the outlines. */
const MANY = 200;

/** Draws the outlines of these nodes as the selection asks, and the glow behind it; without an argument, of every node. */
export function updateSelStyles(changed?: ReadonlySet<CanvasNode>): void {
  if (!changed) restyle(canvasNodes());
  else if (changed.size) redrawAround(changed, () => restyle(changed), refreshParts);
  if (changed && changed.size > MANY) updateGlowAfterwards();
  else updateSelectionGlowPositions();
}

/** Runs one drawing of a node that shows nothing of its being selected. */
export function drawUnselected(node: CanvasNode, draw: () => void): void {
  const [card, kind] = [cardShape(node), nodeKind(node.vdType)];
  if (!card || !kind || kind.panel || !selection().includes(node)) {
    draw();
    return;
  }
  const selected = { stroke: card.stroke(), strokeWidth: card.strokeWidth(), dash: card.dash() };
  withoutDrawing(() => {
    card.setAttrs(cardOutline(kind.mark?.(node)));
    draw();
    card.setAttrs(selected);
  });
}

function restyle(changed: Iterable<CanvasNode>): void {
  const selected = new Set(selection());
  for (const node of changed) {
    const kind = nodeKind(node.vdType);
    const card = cardShape(node);
    if (!card || !kind || kind.panel) continue;
    const { stroke, strokeWidth, dash } = cardOutline(selected.has(node) ? 'selected' : kind.mark?.(node));
    if (card.stroke() !== stroke) card.stroke(stroke);
    if (card.strokeWidth() !== strokeWidth) card.strokeWidth(strokeWidth);
    if (card.dash() !== dash) card.dash(dash);
  }
}
