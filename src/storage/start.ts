import { registerSnapshots } from '../canvas/engine/history';
import { serialize } from './canvas-state';
import { startExport } from './export/start';
import { startCanvasHints } from './list/canvas-hints';
import { startNodeList } from './list/start';
import { openOnCanvas } from './loading';
import { startProjects } from './projects/start';
import { restoreState } from './restoring';
import { startSaving } from './saving';
import { startVersions } from './versions/start';

/** Lets projects be opened onto the canvas and saved from it. The canvas has to stand already. */
export function startStorage(): void {
  startSaving();
  registerSnapshots({ serialize, restoreState });
  addEventListener('project-opened', ({ detail }) => void openOnCanvas(detail));
  startCanvasHints();
  startVersions();
  startNodeList();
  startExport();
  startProjects();
}
