/*
 * Puts storage functions on the window and on the canvas object under fixed names, for callers
 * that do not import them. publishStorage hands over both tables at once.
 */
import { publish, publishOnCanvas } from '../shell/publishing';
import { prefetchProjectState } from './canvas/loading';
import { forgetProjectState } from './canvas/project-cache';
import { saveCanvasNow } from './canvas/saving';
import { openExportDialog } from './export/export-dialog';
import { exportPNG } from './export/run-export';
import { createProject, openGuideProject } from './projects';
import { flushProjectStateForSwitch } from './projects/letting-go';
import { restoreFromVersion } from './versions/restore-version';

const OBJECTS = { VD_createProject: createProject, VD_openGuideProject: openGuideProject };

const CANVAS_MEMBERS = {
  // Wrapped so that callers cannot pass options of their own; both ask for a toast, and the second
  // for a full save.
  saveNow: () => saveCanvasNow({ toast: true }),
  saveFullNow: () => saveCanvasNow({ toast: true, full: true }),
  saveForProjectSwitch: flushProjectStateForSwitch,
  prefetchProject: prefetchProjectState,
  forgetProject: forgetProjectState,
  restoreFromVersion,
  exportPNG,
  openExportDialog,
};

/**
 * The types are taken from the tables, so a new entry is declared by being added there.
 */
declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishStorage(): void {
  publish(OBJECTS);
  publishOnCanvas(CANVAS_MEMBERS);
}
