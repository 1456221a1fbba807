import type { NodeRecord } from '../../../contract/canvas-state';
import { buildCard, type Card } from '../../cards/card';
import { type Piece, SOFT_BLUE } from '../../cards/pieces';
import type { CanvasNode } from '../../stage/canvas-node';
import { SELECT_BLUE } from '../../stage/constants';
import { nodeKind } from '../../stage/node-kinds';
import { AS_PANEL, hideNode } from '../../stage/scene/hiding';
import { redrawAround } from '../../stage/scene/redrawing-nodes';
import { cardShape } from '../selection/card-on-stage';
import { describeNode } from '../selection/descriptions';

/** Around what stands on the card. */
const MARGIN = 14;

/**
 * Makes a node that is seen as a panel, and puts it where its record says. Behind the panel there is a card, for drawings
 * of the canvas. `fields` are those of the node's kind; `face` is what stands on that card, where the panel's own words
 * will not do.
 */
export function buildPanelNode<Fields extends object>(
  record: NodeRecord,
  fields: Fields,
  face: (card: Card<Fields>) => readonly Piece[] = panelInWords,
): Card<Fields> {
  const node = buildCard<Fields>(record, { width: 0, height: 0, fields, face });
  hideNode(node, AS_PANEL);
  takePanelSize(node);
  return node;
}

/** A panel's size can depend on what it shows. */
export function takePanelSize(node: CanvasNode): void {
  const size = nodeKind(node.vdType)?.panel?.size(node);
  if (!size || (size.width === node.width() && size.height === node.height())) return;
  redrawAround([node], () => {
    node.size(size);
    cardShape(node)?.size(size);
  });
}

/** What the panel is and what it is set to, in the middle of the card: its controls do nothing in a drawing. */
function panelInWords(node: Card): Piece[] {
  const shown = nodeKind(node.vdType)?.panel?.render(node);
  if (!shown) return [];
  const { title, icon } = shown;
  const [middle, top] = [node.width() / 2, node.height() / 2 - 56];
  const line = { x: MARGIN, width: node.width() - 2 * MARGIN, align: 'center' } as const;
  const sign: Piece[] = icon
    ? [
        { x: middle - 24, y: top, width: 48, height: 48, radius: 24, fill: SOFT_BLUE },
        { x: middle - 12, y: top + 12, width: 24, height: 24, icon, tone: SELECT_BLUE },
      ]
    : [];
  return [
    ...sign,
    { ...line, y: top + 62, height: 20, text: title, size: 15, isBold: true },
    { ...line, y: top + 86, height: 40, text: describeNode(node), size: 12, lineHeight: 1.6, tone: 'sub' },
  ];
}
