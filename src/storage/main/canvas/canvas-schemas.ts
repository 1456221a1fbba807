import { z } from 'zod';
import type { CanvasDiff, CanvasMeta, CanvasState, EdgeRecord, NodeRecord } from '../../../contract/canvas-state';
import { isRecord } from '../../../contract/plain';
import { validCanvasState } from './live-state';

// Records are checked where they stand and passed on as they are: whatever else they hold is their owner's affair.
const stored = <Stored extends { id: string }>() =>
  z.custom<Stored>((value) => isRecord(value) && typeof value.id === 'string' && value.id !== '');

const order = z.array(z.array(z.string()));

const changes = {
  nodeUpserts: z.array(stored<NodeRecord>()),
  nodeDeletes: z.array(z.string()),
  edgeUpserts: z.array(stored<EdgeRecord>()),
  edgeDeletes: z.array(z.string()),
  meta: z.custom<CanvasMeta>(isRecord),
  nodeOrder: order.optional(),
  edgeOrder: order.optional(),
};

export const canvasDiffSchema: z.ZodType<CanvasDiff> = z.object(changes);

export const newRecordsSchema = { nodes: changes.nodeUpserts, edges: changes.edgeUpserts };

/** A journal line with its checksum verified. `base` names the base file that the state after it was written to. */
export const signedLineSchema = z.object({ ...changes, base: z.string().optional() });

/** A journal line without a checksum: nothing but the difference, so that a damaged checksum is not taken for none. */
export const unsignedLineSchema = z.strictObject(changes);

export const canvasStateSchema = z.custom<CanvasState>(validCanvasState);
