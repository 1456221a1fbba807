/*
 * Connects the projects to the shell: changes on the canvas mark their tab as unsaved, the shell
 * can ask for unsaved names and a save, and entering or leaving an account restores or clears its
 * tabs.
 */
import { onEnter, onLeave } from '../../shell/entering';
import { registerCanvasSaver } from '../../shell/lasting-work';
import { canvasPhase } from '../canvas/canvas-phase';
import { leaveProjects } from './closing';
import { flushProjectStateForSwitch } from './letting-go';
import { activateProjectTab } from './open-project';
import { startPrefetching } from './prefetching';
import { restoreProjectTabs } from './stored-tabs';
import { startTabKeys } from './tab-keys';
import { changeTab, dirtyProjectNames, tabList } from './tab-list';
import { startTabStrip } from './tab-strip';
import { registerQuoteWriter } from './welcome/daily-quote';
import { writeQuoteByEngine } from './welcome/engine-quote';
import { openWelcome, startWelcome } from './welcome/welcome';

/** Lets an account have several projects open, and find them open again when it comes back. */
export function startProjects(): void {
  startTabStrip();
  startTabKeys();
  startPrefetching();
  startWelcome();
  registerQuoteWriter(writeQuoteByEngine);
  // An event without a project id counts for the open project.
  addEventListener('canvas-dirty-state', ({ detail: { projectId, dirty } }) =>
    changeTab(projectId ?? tabList().currentProject?.id, { dirty }),
  );
  registerCanvasSaver({
    unsaved: dirtyProjectNames,
    // With no project on the canvas there is nothing to save, which counts as success.
    save: async () => canvasPhase().is === 'closed' || flushProjectStateForSwitch(),
  });
  onEnter(async () => {
    const last = await restoreProjectTabs();
    // Not awaited, so entering does not hang on a slow disk.
    if (last) void activateProjectTab(last.id);
    else await openWelcome();
  });
  onLeave(leaveProjects);
}
