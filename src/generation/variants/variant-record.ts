import { NODE_CARD_H, NODE_CARD_MIN_W } from '../../canvas/stage/constants';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import type { NodeRecord } from '../../contract/canvas-state';
import { clamp } from '../../contract/numbers';
import { clonePlain } from '../../contract/plain';
import { fmtTime } from '../../shell/texts';

interface RecipeSummary {
  engineId: string;
  model?: string;
  styleName: string;
  aspect: string;
}

/** What a new card of results is told before its picture is there. It can lie on the disk until then. */
export interface NewVariant {
  recipe: RecipeSummary;
  /** The node that the picture is made from. */
  source: string;
  /** Without one, the card is as wide as its picture. */
  vdW?: number;
  /** The room's style reference that the picture is made by. */
  refVersion?: unknown;
  refId?: unknown;
}

interface Arrived {
  id: string;
  /** The stored picture, with its size in pixels. */
  name: string;
  w: number;
  h: number;
  x?: number;
  y?: number;
  room?: string;
}

const ASPECTS = new Map([
  ['1:1', 1],
  ['16:9', 16 / 9],
  ['9:16', 9 / 16],
  ['4:3', 4 / 3],
  ['3:2', 3 / 2],
]);

export function newVariant(
  source: CanvasNode,
  recipe: RecipeSummary,
  reference?: { version: unknown; nodeId: unknown },
): NewVariant {
  const { width, height } = fastVisualNodeRect(source);
  // A generator has no shape of its own.
  const shape = ASPECTS.get(recipe.aspect) ?? (source.vdParams ? undefined : within(width / height));
  return {
    recipe: clonePlain(recipe),
    source: source.vdId,
    ...(shape && { vdW: widthOf(shape) }),
    ...(reference && { refVersion: reference.version, refId: reference.nodeId }),
  };
}

/** The record of a card whose picture has come. */
export function variantRecord(card: NewVariant, { id, name, w, h, x, y, room }: Arrived): NodeRecord {
  return {
    id,
    type: 'variant',
    x,
    y,
    vdW: widthOf(within(w / h)),
    vdH: NODE_CARD_H,
    results: [name],
    cur: 0,
    engine: card.recipe.engineId,
    styleName: card.recipe.styleName,
    time: fmtTime(Date.now()),
    ...(room && { room }),
    ...card,
  };
}

function within(shape: number): number {
  return clamp(shape || 0, 0.75, 1.7);
}

function widthOf(shape: number): number {
  return Math.max(NODE_CARD_MIN_W, Math.round(NODE_CARD_H * shape));
}
