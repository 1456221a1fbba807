/*
 * Collects editing functions of the canvas in one object and hands it to `publishOnCanvas`. The
 * global interface is derived from that same object, so a member added there is typed as well.
 * Importing the module publishes nothing; that waits for the call of `publishEditing`.
 */
import type { NodeRecord } from '../../../contract/canvas-state';
import { publishOnCanvas } from '../../../shell/publishing';
import { feedFromOutside } from '../../kinds/image/import/file-input';
import { nodeById } from '../../stage/node-list';
import { arrangeSelected, autoLayoutGraph } from '../arranging/arrange';
import { captureSelectionTemplate, instantiateNodeRecord, instantiateTemplate } from '../copies/templates';
import { disconnectSelectedEdges, selectEdges } from '../edges/edge-selection';
import {
  hasSelectedMediaForAsset,
  mediaInfoOf,
  selectedMediaId,
  selectedMediaInfo,
  selectedMediaInfoFull,
} from '../selection/selected-media';
import { selectNodeById } from '../selection/selection';

const CANVAS_MEMBERS = {
  captureSelectionTemplate,
  instantiateTemplate,
  // Passes on the record alone: further arguments from a caller are dropped.
  instantiateNodeRecord: (record: NodeRecord) => instantiateNodeRecord(record),
  // Resolves to false when no node has this id; otherwise the outcome is that of
  // `feedFromOutside`.
  attachImageToNode: async (id: string, dataURL: string, label = '拖入图片') => {
    const node = nodeById(id);
    return !!node && feedFromOutside(node, dataURL, label);
  },
  // `selectEdges` takes a list, so the single id is wrapped.
  selectEdgeById: (id: string) => selectEdges([id]),
  disconnectSelectedEdge: disconnectSelectedEdges,
  arrangeSelected,
  autoLayoutGraph,
  selectNodeById,
  selectedMediaId,
  hasSelectedMediaForAsset,
  selectedMediaInfo,
  selectedMediaInfoFull,
  mediaInfoOf,
};

declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishEditing(): void {
  publishOnCanvas(CANVAS_MEMBERS);
}
