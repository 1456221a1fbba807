/*
 * Connects the layout editor and the exports of a book to the rest of the application: one start
 * function registers them with the books and the storage, and publishes them on the canvas.
 */
import { publishOnCanvas } from '../shell/publishing';
import { registerBookExport } from '../storage/export/selected-book';
import { openLayoutEditor, openLayoutEditorById } from './book-editor/open-book-editor';
import { exportLayoutPdf, exportLayoutWeb } from './book-export/export-book';
import { registerBookEditor } from './books/card/open-book';
import { startCopywriting } from './copywriting/written';

/**
 * The global interface takes its members from the type of this object, so a function added here is
 * both published and typed.
 */
const CANVAS_MEMBERS = { openLayoutEditor, openLayoutEditorById, exportLayoutPdf, exportLayoutWeb };

declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

/** Lets the user finish a book, and hand it to the client. */
export function startBookMaking(): void {
  startCopywriting();
  registerBookEditor(openLayoutEditor);
  registerBookExport({ type: 'layout', exportPDF: exportLayoutPdf });
  publishOnCanvas(CANVAS_MEMBERS);
}
