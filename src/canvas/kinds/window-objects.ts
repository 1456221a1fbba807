import { publish, publishOnCanvas } from '../../shell/publishing';
import { modelUsage } from '../cards/model-usage';
import { nodeById } from '../stage/node-list';
import { captureWorkflowTemplate } from './groups/workflow-template';
import { addImageFromDataURL } from './image/add-from-data-url';
import { feedFromOutside } from './image/import/file-input';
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
  attachImageToNode: async (id: string, dataURL: string, label = '拖入图片') => {
    const node = nodeById(id);
    return !!node && feedFromOutside(node, dataURL, label);
  },
  selectedMediaInfo,
  selectedMediaInfoFull,
  mediaInfoOf,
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
