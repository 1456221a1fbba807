import type { NodeRecord } from '../../contract/canvas-state';
import { publishOnCanvas } from '../../shell/publishing';
import { arrangeSelected, autoLayoutGraph } from './arranging/arrange';
import { captureSelectionTemplate, instantiateNodeRecord, instantiateTemplate } from './copies/templates';
import { disconnectSelectedEdges, selectEdges } from './edges/edge-selection';
import { hasSelectedMediaForAsset, selectedMediaId } from './selection/selected-media';
import { selectNodeById } from './selection/selection';

const CANVAS_MEMBERS = {
  captureSelectionTemplate,
  instantiateTemplate,
  instantiateNodeRecord: (record: NodeRecord) => instantiateNodeRecord(record),
  selectEdgeById: (id: string) => selectEdges([id]),
  disconnectSelectedEdge: disconnectSelectedEdges,
  arrangeSelected,
  autoLayoutGraph,
  selectNodeById,
  selectedMediaId,
  hasSelectedMediaForAsset,
};

declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishEditing(): void {
  publishOnCanvas(CANVAS_MEMBERS);
}
