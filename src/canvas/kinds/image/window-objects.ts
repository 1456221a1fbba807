/*
 * Gathers functions of several node kinds in two objects and publishes them, one through `publish`
 * and one on the canvas, when `publishKinds` is called.
 */
import { publish, publishOnCanvas } from '../../../shell/publishing';
import { modelUsage } from '../../cards/model-usage';
import { addNoteAtCenter, addTextResultNode } from '../note/add-note';
import { addImageFromDataURL } from './add-from-data-url';
import { importDataURLs, importFromDialog } from './import/import';
import { saveProjectImageDataURL } from './store-image';

const OBJECTS = { VD_doImport: importFromDialog };

const CANVAS_MEMBERS = {
  importDataURLs,
  saveProjectImageDataURL,
  addImageFromDataURL,
  addNoteAtCenter,
  addTextResultNode,
  getModelUsage: modelUsage,
};

/**
 * The types are derived from the constants, so a member added above is declared here as well.
 */
declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishKinds(): void {
  publish(OBJECTS);
  publishOnCanvas(CANVAS_MEMBERS);
}
