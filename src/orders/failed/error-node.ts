import type { Card } from '../../canvas/cards/card';
import { amount, text } from '../../canvas/cards/record-fields';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';

interface ErrorFields {
  /** Why the picture has not come, and what to do. */
  vdError: string;
  /** In the words of the service. */
  vdRawError: string;
  /** What the picture was to be made from. */
  vdSourceId: string;
  vdRecipe: unknown;
  /** Which one it was, counted from 0, and of how many. */
  vdBatchIndex: number;
  vdBatchTotal: number;
  /** Of several pictures that its source works from, the one that it was to show anew; and its place among those of it. */
  vdCameraId: string;
  vdVariant: number;
  vdRunId: string;
  /** The picture has been made, and can be had under this id. */
  vdOrderId: string;
  /** The card that it is a copy of, or itself: all of them stand for one picture. */
  vdOriginalId: string;
  vdLineHidden: boolean;
  vdRoom: string;
}

/** Stands where a picture was to come. */
export type ErrorNode = Card<ErrorFields>;

export function isErrorNode(node: CanvasNode | undefined): node is ErrorNode {
  return node?.vdType === 'error';
}

export function errorFields(record: NodeRecord): ErrorFields {
  return {
    vdError: text(record.message) || '生成失败',
    vdRawError: text(record.rawError) ?? '',
    vdSourceId: text(record.source) ?? '',
    vdRecipe: clonePlain(record.recipe) ?? null,
    vdBatchIndex: amount(record.batchIndex) ?? 0,
    vdBatchTotal: amount(record.batchTotal) ?? 1,
    vdCameraId: text(record.camera) ?? '',
    vdVariant: amount(record.variant) ?? 0,
    vdRunId: text(record.runId) ?? '',
    vdOrderId: text(record.order) ?? '',
    vdOriginalId: text(record.copyOf) || record.id,
    vdLineHidden: !!record.lineHidden,
    vdRoom: text(record.room) ?? '',
  };
}
