import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { NODE_CARD_H, NODE_CARD_MIN_W } from '../../canvas/stage/constants';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { fmtTime } from '../../shell/texts';

interface RecipeSummary {
  engineId: string;
  model?: string;
  styleName: string;
}

/** What a new card of results is told before its picture is there. It can lie on the disk until then. */
export interface NewVariant {
  recipe: RecipeSummary;
  /** The node that the picture is made from. */
  source: string;
  /** Shared by all that a generator makes in one run. */
  runId?: string;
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

export function newVariant(
  source: CanvasNode,
  recipe: RecipeSummary,
  reference?: { version: unknown; nodeId: unknown },
): NewVariant {
  return {
    recipe: clonePlain(recipe),
    source: source.vdId,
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
    vdH: NODE_CARD_H,
    results: [name],
    cur: 0,
    engine: card.recipe.engineId,
    styleName: card.recipe.styleName,
    time: fmtTime(Date.now()),
    ...(room && { room }),
    ...card,
    // Whatever was ordered: all of the picture is seen.
    vdW: Math.max(NODE_CARD_MIN_W, Math.round(NODE_CARD_H * (w / h || 1))),
  };
}
