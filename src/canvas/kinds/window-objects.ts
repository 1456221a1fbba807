/*
 * Collects functions of several canvas modules in two tables, which publishKinds hands over for
 * publishing. The global interfaces are derived from the same tables, so a member that is added or
 * changed here is typed accordingly without a second list.
 */
import { publish, publishOnCanvas } from '../../shell/publishing';
import { modelUsage } from '../cards/model-usage';
import { givePictures } from '../editing/taking/picture-targets';
import { nodeById } from '../stage/node-list';
import { captureWorkflowTemplate } from './groups/workflow-template';
import { addImageFromDataURL } from './image/add-from-data-url';
import { upscaleStateOf } from './image/image-badges';
import { importDataURLs, importFromDialog } from './image/import/import';
import { mediaInfoOf, selectedMediaInfo, selectedMediaInfoFull } from './image/media-info';
import { saveProjectImageDataURL } from './image/store-image';
import { addNoteAtCenter, addTextResultNode } from './note/add-note';

const OBJECTS = { VD_doImport: importFromDialog };

const CANVAS_MEMBERS = {
  captureWorkflowTemplate,
  importDataURLs,
  saveProjectImageDataURL,
  addImageFromDataURL,
  // Gives a node one picture on the way that several would take, with the label as its file name.
  // An id without a node answers false before anything is handed over; otherwise the answer is
  // that of givePictures.
  attachImageToNode: async (id: string, dataURL: string, label = '拖入图片') => {
    const node = nodeById(id);
    const pictures = { nodes: [], incoming: [{ picture: dataURL, fileName: label }] };
    return !!node && givePictures({ node, zone: '' }, pictures);
  },
  selectedMediaInfo,
  selectedMediaInfoFull,
  mediaInfoOf,
  getUpscaleStateById: (id: string) => upscaleStateOf(nodeById(id)),
  addNoteAtCenter,
  addTextResultNode,
  getModelUsage: modelUsage,
};

declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishKinds(): void {
  publish(OBJECTS);
  publishOnCanvas(CANVAS_MEMBERS);
}
