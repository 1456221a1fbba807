import type { CanvasNode, NodeKind } from '../../canvas/engine/node-kinds';
import { SOURCE_LINK } from '../../canvas/graph/lineage/links';
import { buildCard, type Card, placeOf } from '../../canvas/nodes/cards/card';
import { KIND_TRAITS } from '../../canvas/nodes/kind-traits';
import { amount, filled, text } from '../../canvas/nodes/record-fields';
import { keepStored, storedUnlessChanged } from '../../canvas/nodes/stored-record';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { describeFailure } from './error-description';
import { errorFace } from './error-face';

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
  /** The picture has been made, and can be had under this id. */
  vdOrderId: string;
  vdLineHidden: boolean;
  vdRoom: string;
}

/** Stands where a picture was to come. */
export type ErrorNode = Card<ErrorFields>;

const USUAL = { width: 380, height: 214 };

export const errorKind: NodeKind<ErrorNode> = {
  ...KIND_TRAITS.error,
  ...SOURCE_LINK,
  type: 'error',

  build: buildErrorNode,

  write: (card) => storedUnlessChanged(card, recordOf(card)),

  remapIds: (record, newId) => ({
    ...record,
    ...filled({ source: newId(record.source), camera: newId(record.camera) }),
  }),

  mark: () => 'failed',

  describe: describeFailure,
};

export function buildErrorNode(record: NodeRecord): ErrorNode {
  const card = buildCard(record, {
    width: amount(record.w) || USUAL.width,
    height: amount(record.h) || USUAL.height,
    fields: fieldsOf(record),
    face: errorFace,
  });
  const [shell] = card.getChildren();
  shell?.setAttrs({ dash: [6, 6] });
  keepStored(card, record, recordOf(card));
  return card;
}

export function isErrorNode(node: CanvasNode | undefined): node is ErrorNode {
  return node?.vdType === 'error';
}

function fieldsOf(record: NodeRecord): ErrorFields {
  return {
    vdError: text(record.message) || '生成失败',
    vdRawError: text(record.rawError) ?? '',
    vdSourceId: text(record.source) ?? '',
    vdRecipe: clonePlain(record.recipe) ?? null,
    vdBatchIndex: amount(record.batchIndex) ?? 0,
    vdBatchTotal: amount(record.batchTotal) ?? 1,
    vdCameraId: text(record.camera) ?? '',
    vdVariant: amount(record.variant) ?? 0,
    vdOrderId: text(record.order) ?? '',
    vdLineHidden: !!record.lineHidden,
    vdRoom: text(record.room) ?? '',
  };
}

function recordOf(card: ErrorNode): NodeRecord {
  const { x, y, ...turned } = placeOf(card);
  return {
    id: card.vdId,
    type: card.vdType,
    x: Number(x),
    y: Number(y),
    w: Math.round(card.width()),
    h: Math.round(card.height()),
    message: card.vdError,
    ...filled({ rawError: card.vdRawError, source: card.vdSourceId, recipe: card.vdRecipe }),
    batchIndex: card.vdBatchIndex,
    batchTotal: card.vdBatchTotal,
    ...filled({ camera: card.vdCameraId, variant: card.vdVariant, order: card.vdOrderId }),
    ...filled({ room: card.vdRoom, lineHidden: card.vdLineHidden, ...turned }),
  };
}
