import { registerSnapshots } from '../canvas/engine/history';
import { onEnter, onLeave } from '../shell/entering';
import { registerSaveBeforeExit, registerUnsaved } from '../shell/leaving';
import { startCanvasHints } from './canvas-hints';
import { serialize } from './canvas-state';
import { openOnCanvas } from './loading';
import { dirtyProjectNames, leaveProject, restoreProject, startProjects } from './projects';
import { restoreState } from './restoring';
import { startSaving } from './saving';
import { flushProjectStateForSwitch } from './switching';
import { openWelcome, startWelcome } from './welcome';

/** Lets projects be opened onto the canvas and saved from it. The canvas has to stand already. */
export function startStorage(): void {
  startSaving();
  registerSnapshots({ serialize, restoreState });
  addEventListener('project-opened', ({ detail }) => void openOnCanvas(detail));
  startCanvasHints();
  startProjects();
  startWelcome();
  onEnter(async (account) => {
    if (!(await restoreProject(account))) await openWelcome();
  });
  onLeave(leaveProject);
  registerUnsaved(dirtyProjectNames);
  registerSaveBeforeExit(flushProjectStateForSwitch);
}
