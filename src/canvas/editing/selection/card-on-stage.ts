import Konva from 'konva';
import { KIND_TRAITS } from '../../cards/kind-traits';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import type { GlowStyle } from '../../stage/node-looks';
import { enlargement } from '../../stage/scene/card-drawing';

/** A node's card as it lies on the stage, in pixels. Its middle, its turn and its size tell all: it has no upper side. */
export interface CardOnStage {
  x: number;
  y: number;
  width: number;
  height: number;
  radius: number;
  /** In radians. */
  turn: number;
  /** How thick its outline is drawn. */
  outline: number;
  glow: GlowStyle;
}

/** Undefined for a node without a card. */
export function cardOnStage(node: CanvasNode): CardOnStage | undefined {
  const shape = cardShape(node);
  if (!shape) return undefined;
  const transform = shape.getAbsoluteTransform();
  const [a = 1, b = 0, c = 0, d = 1] = transform.getMatrix();
  const [scaleX, scaleY] = [Math.hypot(a, b), Math.hypot(c, d)];
  const [width, height] = [shape.width(), shape.height()];
  const unit = Math.min(scaleX, scaleY) / enlargement(shape);
  return {
    ...transform.point({ x: width / 2, y: height / 2 }),
    width: width * scaleX,
    height: height * scaleY,
    radius: (Number(shape.getAttr('cornerRadius')) || 0) * unit,
    turn: Math.atan2(b, a),
    outline: shape.strokeWidth() * unit,
    glow: nodeGlowStyle(node),
  };
}

export function nodeGlowStyle(node: CanvasNode): GlowStyle {
  return nodeKind(node.vdType)?.glow ?? KIND_TRAITS.image.glow;
}

/** The shape that is a node's card: the node itself, or the first that its group draws. */
export function cardShape(node: CanvasNode): Konva.Shape | undefined {
  if (node instanceof Konva.Shape) return node;
  return node.children.find((child) => child instanceof Konva.Shape);
}
