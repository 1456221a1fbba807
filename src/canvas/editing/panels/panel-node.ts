import type { NodeRecord } from '../../../contract/canvas-state';
import { buildCard, type Card } from '../../cards/card';
import { cardFooter, cardHead, type Piece } from '../../cards/pieces';
import { type CanvasNode, nodeKind } from '../../stage/node-kinds';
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

/** What the panel says, in few words. */
function panelInWords(node: Card): Piece[] {
  const shown = nodeKind(node.vdType)?.panel?.render(node);
  if (!shown) return [];
  const { title, detail = '', icon, status = '' } = shown;
  const [width, height] = [node.width() - 2 * MARGIN, node.height()];
  return [
    ...cardHead({ title, detail, icon, width: width - 34 }),
    { x: MARGIN, y: 62, width, height: height - 100, text: describeNode(node), lineHeight: 1.6, tone: 'sub' },
    cardFooter(status, width, height),
  ];
}
