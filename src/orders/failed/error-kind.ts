/*
 * Defines how failure cards are built, stored, copied and described on the canvas. A record
 * becomes a card through errorFields, and recordOf leads back from the card to a record. Both
 * directions must know the same fields, or a changed card loses some when it is written.
 */
import { buildCard, cardRecord } from '../../canvas/cards/card';
import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { amount, filled } from '../../canvas/cards/record-fields';
import { keepStored, storedUnlessChanged } from '../../canvas/cards/stored-record';
import { SOURCE_LINK } from '../../canvas/graph/lineage/lineage-links';
import { plainNode } from '../../canvas/stage/merged-nodes';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import type { NodeRecord } from '../../contract/canvas-state';
import { describeFailure } from './error-description';
import { errorFace } from './error-face';
import { type ErrorNode, errorFields } from './error-node';

/**
 * Each measure is used on its own where the record's is absent or zero.
 */
const USUAL = { width: 380, height: 214 };

export const errorKind: NodeKind<ErrorNode> = {
  ...KIND_TRAITS.error,
  type: 'error',

  build: buildErrorNode,

  recall: (record) => plainNode(record, errorFields(record)),

  write: (card) => storedUnlessChanged(card, recordOf(card)),

  // Copied alone, card err1 gets copyOf err1, and so does a copy of that copy. Copied along with
  // its source, it gets an empty copyOf, which errorFields reads as the card being its own
  // original.
  remapIds(record, newId) {
    const source = newId(record.source);
    // What is copied with its source stands for a picture of that.
    const copyOf = source === record.source ? record.copyOf || record.id : '';
    return { ...record, ...filled({ source, camera: newId(record.camera) }), copyOf };
  },

  mark: () => 'failed',

  graph: SOURCE_LINK,

  words: { describe: describeFailure, framed: '失败占位框 · 按 Delete 清除' },
};

export function buildErrorNode(record: NodeRecord): ErrorNode {
  const card = buildCard(record, {
    width: amount(record.w) || USUAL.width,
    height: amount(record.h) || USUAL.height,
    fields: errorFields(record),
    face: errorFace,
  });
  // Made by the same recordOf that write uses later, so that a difference between the two comes
  // from the card and not from how the record was read.
  keepStored(card, record, recordOf(card));
  return card;
}

/**
 * copyOf is written just for a copy, since without it errorFields falls back to the card's own id.
 */
function recordOf(card: ErrorNode): NodeRecord {
  return {
    ...cardRecord(card),
    w: Math.round(card.width()),
    h: Math.round(card.height()),
    message: card.vdError,
    ...filled({ rawError: card.vdRawError, source: card.vdSourceId, recipe: card.vdRecipe }),
    batchIndex: card.vdBatchIndex,
    batchTotal: card.vdBatchTotal,
    ...filled({ camera: card.vdCameraId, variant: card.vdVariant, runId: card.vdRunId, order: card.vdOrderId }),
    ...filled({ room: card.vdRoom, lineHidden: card.vdLineHidden }),
    ...(card.vdOriginalId !== card.vdId && { copyOf: card.vdOriginalId }),
  };
}
