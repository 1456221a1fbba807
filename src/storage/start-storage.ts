/*
 * Joins the storage code to the canvas and the shell in one synchronous pass. Saving is started
 * first, then the canvas modules are handed the storage functions they call back, and the lists,
 * versions, export and projects follow. Opening projects comes near the end, when the
 * registrations above are in place.
 */
import { registerSnapshots } from '../canvas/stage/history/history';
import { registerRecordWriter } from '../canvas/stage/into-project';
import { registerThumbIndex } from '../canvas/stage/media/runtimes';
import { addToFiles } from './canvas/adding-to-files';
import { serialize } from './canvas/canvas-state';
import { startAwaitingCanvases } from './canvas/loading';
import { startCheckingFiles } from './canvas/reading-anew';
import { restoreState } from './canvas/restoring';
import { startSaving } from './canvas/saving';
import { thumbIndexes } from './canvas/thumb-indexes';
import { startExport } from './export/start-export';
import { startCanvasHints } from './list/canvas-hints';
import { startNodeList } from './list/start-node-list';
import { startProjects } from './projects/start-projects';
import { startVersions } from './versions/start-versions';
import { publishStorage } from './window-objects';

/** Lets projects be opened onto the canvas and saved from it. The canvas has to stand already. */
export function startStorage(): void {
  startSaving();
  startCheckingFiles();
  startAwaitingCanvases();
  registerSnapshots({ serialize, restoreState });
  registerRecordWriter(addToFiles);
  // The index is looked up at each call and not at registration, so one that is set later is
  // found, too.
  registerThumbIndex((projectPath) => thumbIndexes.get(projectPath));
  startCanvasHints();
  startVersions();
  startNodeList();
  startExport();
  startProjects();
  publishStorage();
}
