import Konva from 'konva';
import type { NodeRecord } from '../../contract/canvas-state';
import type { CanvasNode, NodeFields } from '../stage/canvas-node';
import { NODE_CARD_H, NODE_SHELL_RADIUS } from '../stage/constants';
import { nodeKind } from '../stage/node-kinds';
import { nodes } from '../stage/node-list';
import { drawCard, enlargement } from '../stage/scene/card-drawing';
import { layers } from '../stage/stage';
import { paintPieces } from './paint-pieces';
import type { Piece } from './pieces';
import { amount, filled, number } from './record-fields';
import { CARD_SHELL, cardOutline } from './shell';

/** A node that is a card with words on it. What else stands there, such as a picture, is added to it. */
export type Card<Fields extends object = object> = Konva.Group & NodeFields & Fields;

interface CardLook<Fields extends object> {
  width: number;
  height?: number;
  /** What the node is and knows, beside what every node does. */
  fields: Fields;
  /** What stands on the card. Whoever changes the node has it drawn anew (`redrawAround`). */
  face(card: Card<Fields>): readonly Piece[];
}

const faces = new WeakMap<CanvasNode, () => readonly Piece[]>();

/** Makes the card of a record, and puts it where the record says. */
export function buildCard<Fields extends object>(
  { id, type, x, y, rotation, sx, sy, stack }: NodeRecord,
  { width, height = NODE_CARD_H, fields, face }: CardLook<Fields>,
): Card<Fields> {
  const group = new Konva.Group({
    x: number(x) ?? 0,
    y: number(y) ?? 0,
    rotation: number(rotation) ?? 0,
    scaleX: number(sx) || 1,
    scaleY: number(sy) || 1,
    width,
    height,
    name: 'vd-node',
  });
  const card = Object.assign(group, { vdId: id, vdType: type, vdStack: amount(stack) }, fields);
  faces.set(card, () => face(card));
  const sceneFunc = (context: Konva.Context, shell: Konva.Shape) => drawFace(context, shell, face(card));
  const outline = cardOutline(nodeKind(type)?.mark?.(card));
  card.add(new Konva.Rect({ ...CARD_SHELL, ...outline, width, height, sceneFunc }));
  layers().main.add(card);
  nodes.push({ id, type, sceneNode: card });
  return card;
}

/** What stands on a card now, the lowest first; nothing for a node that is none. */
export function faceOf(node: CanvasNode): readonly Piece[] {
  return faces.get(node)?.() ?? [];
}

/** How every card's record begins: which node it is, and where it lies. */
export function cardRecord(card: Card): NodeRecord {
  const { x = 0, y = 0, rotation = 0, scaleX = 1, scaleY = 1 } = card.getAttrs();
  return {
    id: card.vdId,
    type: card.vdType,
    x: Math.round(x),
    y: Math.round(y),
    ...filled({
      rotation: Math.round(rotation),
      sx: scaleX !== 1 && scaleX,
      sy: scaleY !== 1 && scaleY,
      stack: card.vdStack,
    }),
  };
}

function drawFace(context: Konva.Context, shell: Konva.Shape, face: readonly Piece[]): void {
  drawCard(context, shell);
  const pen = context._context;
  const { a, b } = pen.getTransform();
  const ground: Piece = { x: 0, y: 0, ...shell.size(), radius: NODE_SHELL_RADIUS / enlargement(shell), fill: 'panel' };
  paintPieces(pen, [ground, ...face], Math.hypot(a, b));
}
