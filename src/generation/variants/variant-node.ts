import type { Card } from '../../canvas/cards/card';
import { amount, text } from '../../canvas/cards/record-fields';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain, isRecord } from '../../contract/plain';
import { USUAL_ENGINE } from '../recipes/recipe';

interface VariantFields {
  /** The stored pictures, and which of them is shown. */
  vdResults: string[];
  vdCur: number;
  /** What they were made by. */
  vdRecipe: Record<string, unknown>;
  vdSourceId: string;
  vdRunId: string;
  vdEngine: string;
  vdStyleName: string;
  /** The name of the style, which is also what others call the card. */
  vdLabel: string;
  /** When: hours and minutes. */
  vdTime: string;
  vdFavorite: boolean;
  vdRoom: string;
  /** The room's style reference at that time. */
  vdRefVersion: unknown;
  vdRefId: unknown;
  vdLineHidden: boolean;
}

/** One or more pictures of one recipe. */
export type VariantNode = Card<VariantFields>;

/** Of a record without a width. */
const USUAL_WIDTH = 420;

export function isVariantNode(node: CanvasNode | null | undefined): node is VariantNode {
  return !!node && 'vdResults' in node;
}

export function variantWidth(record: NodeRecord): number {
  return amount(record.vdW) || USUAL_WIDTH;
}

export function variantFields(record: NodeRecord): VariantFields {
  const results = Array.isArray(record.results) ? record.results.filter((name) => typeof name === 'string') : [];
  const vdStyleName = text(record.styleName) || '方案';
  return {
    vdResults: results,
    vdCur: Math.min(amount(record.cur) ?? 0, Math.max(0, results.length - 1)),
    vdRecipe: isRecord(record.recipe) ? clonePlain(record.recipe) : {},
    vdSourceId: text(record.source) ?? '',
    vdRunId: text(record.runId) ?? '',
    vdEngine: text(record.engine) || USUAL_ENGINE,
    vdStyleName,
    vdLabel: vdStyleName,
    vdTime: text(record.time) ?? '',
    vdFavorite: !!record.favorite,
    vdRoom: text(record.room) ?? '',
    vdRefVersion: record.refVersion ?? null,
    vdRefId: record.refId ?? null,
    vdLineHidden: !!record.lineHidden,
  };
}
