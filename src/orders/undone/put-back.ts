/*
 * Rebuilds a node from its kept record and makes its return an undo step of its own. Checks and
 * building come first, since they can end the attempt; then the node is placed, joined by its edge
 * and added to the capture. Only after the commit does the record count as back on the canvas.
 */
import { addToCapture, beginCreationCapture } from '../../canvas/editing/history/creation';
import { select } from '../../canvas/editing/selection/selection';
import { withAbsentEnds } from '../../canvas/graph/absent-ends';
import { restoreGraphEdges } from '../../canvas/graph/open-graph';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodeIndex } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { raise } from '../../canvas/stage/stacking';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { focusCanvasNode } from '../../canvas/stage/view/fitting';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import type { NodeRecord } from '../../contract/canvas-state';
import { asRecord, asText } from '../../contract/plain';
import { giveWayTo } from '../retrying/asked-again';
import { commitRunStep } from './run-step';
import { forgetUndone } from './undone-results';

/** Puts a picture back onto the canvas that an undo has taken off it: where it was, or near that. */
export async function putBackResult(record: NodeRecord): Promise<void> {
  const scope = projectScope();
  // A second press does nothing once the node is there.
  if (!scope || nodeIndex.has(record.id)) return;
  const { showing } = scope;
  const capture = beginCreationCapture();
  const node = await nodeKind(record.type)?.build(record, { deferMedia: true });
  // Building awaits, so the canvas may have been left meanwhile; nothing has been placed until
  // here.
  if (!node || showing.aborted) return;
  const tries = giveWayTo(scope, node.vdId);
  node.position(freePlaceAt(fastVisualNodeRect(node), node));
  raise([node]);
  const generatorId = asText(asRecord(record.generationContext).generatorId);
  // A `generatorId` gives a 'result' edge from that generator, otherwise `source` gives a 'flow'
  // edge; with neither, no edge is drawn.
  const role = generatorId ? 'result' : 'flow';
  const from = generatorId || asText(record.source);
  if (from) restoreGraphEdges(withAbsentEnds([{ id: `edge-${record.id}`, from, to: record.id, port: 'source', role }]));
  addToCapture(capture, node);
  commitRunStep(capture, '放回生成结果', tries);
  forgetUndone(scope, [record.id]);
  afterMutation(`已放回「${node.vdLabel || '图片'}」`);
  select(node);
  focusCanvasNode(node);
}
