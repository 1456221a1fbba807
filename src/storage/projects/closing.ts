import { request } from '../../desktop/seam';
import { closeCanvasDrawers } from '../../shell/chrome/drawers';
import { closeCanvas } from '../canvas/loading';
import { forgetAllProjectStates, forgetProjectState } from '../canvas/project-cache';
import { letGoOfProject, stopLoading } from './letting-go';
import { activateProjectTabNow, afterOtherSwitches } from './open-project';
import { persistProjectTabs } from './stored-tabs';
import { changeTabs, projectTab, tabList } from './tab-list';
import { openWelcome } from './welcome/welcome';
import { closeWelcome } from './welcome/welcome-dialog';

/** Closes a tab; the open one is saved first and gives way to its neighbour. False when it has to stay. */
export function closeProjectTab(projectId: string): Promise<boolean> {
  if (tabList().currentProject?.id === projectId) stopLoading();
  return afterOtherSwitches(() => closeNow(projectId));
}

/**
 * Saves the open project and takes every tab out of the strip; the account finds them again when it comes back.
 * False when the project could not be saved: everything stays, and the account with it.
 */
export function leaveProjects(): Promise<boolean> {
  stopLoading();
  return afterOtherSwitches(async () => {
    if (!(await letGoOfProject('当前项目保存失败，已取消切换'))) return false;
    forgetAllProjectStates();
    // Whoever hears of that sees that it is not the last project that is closed.
    closeCanvas();
    changeTabs({ projectTabs: [], currentProject: null });
    closeWelcome();
    return true;
  });
}

async function closeNow(projectId: string): Promise<boolean> {
  const tab = projectTab(projectId);
  if (!tab) return false;
  const isOpen = tabList().currentProject?.id === projectId;
  if (isOpen && !(await letGoOfProject('项目保存失败，已取消关闭'))) return false;
  const place = tabList().projectTabs.indexOf(tab);
  const projectTabs = tabList().projectTabs.filter((other) => other !== tab);
  changeTabs({ projectTabs });
  forgetProjectState(tab);
  request('canvas:forget', tab.path).catch((failure) =>
    console.warn('[canvas] the closed project stays in memory', failure),
  );

  const next = isOpen && (projectTabs[place] ?? projectTabs.at(-1));
  if (next) {
    await activateProjectTabNow(next.id, { skipSave: true });
    return true;
  }
  if (isOpen) {
    changeTabs({ currentProject: null });
    closeCanvas();
    closeCanvasDrawers();
    void openWelcome();
  }
  persistProjectTabs();
  return true;
}
