import type { ProjectRecord } from '../../contract/projects';
import { request } from '../../desktop/seam';
import { logBoot } from '../../shell/boot-log';
import { DISK_PATIENCE } from '../../shell/lasting-work';
import { account } from '../../shell/session';
import { toast } from '../../shell/toast';
import { canvasPhase } from '../canvas/canvas-phase';
import { openOnCanvas } from '../canvas/loading';
import { forgetProjectState } from '../canvas/project-cache';
import { requestCanvas } from '../canvas/reading-anew';
import { saveCanvasNow } from '../canvas/saving';
import { letGoOfProject, stopSlowLoading } from './letting-go';
import { scheduleInactiveProjectPrefetch } from './prefetching';
import { persistProjectTabs } from './stored-tabs';
import { changeTabs, type ProjectTab, projectTab, tabList } from './tab-list';
import { closeWelcome } from './welcome/welcome-dialog';

/** A canvas that does not answer must not hold up the next switch for longer. */
const READY_LIMIT = 15_000;

let projectSwitchChain: Promise<unknown> = Promise.resolve();

/** The tabs that have been asked for and are still to be shown, in this order. */
const askedTabIds: string[] = [];

/** Whatever opens or closes a project does so alone, in the order asked for. */
export function afterOtherSwitches<Result>(task: () => Promise<Result>): Promise<Result> {
  const turn = projectSwitchChain.then(task);
  projectSwitchChain = turn.catch(() => {});
  return turn;
}

/** Gives a project a tab and, unless told otherwise, shows it. False when it does not stand on the canvas then. */
export async function openProject(project: ProjectRecord, { activate = true } = {}): Promise<boolean> {
  logBoot(`openProject: ${project.id}`);
  await takeIntoTabs(project);
  persistProjectTabs();
  closeWelcome();
  const isOpen = !activate || (await activateProjectTab(project.id));
  if (isOpen) toast(`已打开：${project.name}`);
  else keepOpenTab();
  return isOpen;
}

/** Saves the open project and shows the tab's in its place. False when it does not stand on the canvas then. */
export function activateProjectTab(projectId: string): Promise<boolean> {
  // A project on a drive that does not answer keeps nobody from another one.
  const patience = tabList().currentProject?.id === projectId ? undefined : stopSlowLoading();
  askedTabIds.push(projectId);
  return afterOtherSwitches(() => {
    clearTimeout(patience);
    return activateProjectTabNow(projectId).finally(() => askedTabIds.shift());
  });
}

/** The tab that will be shown once all is done that was asked for. */
export function comingTabId(): string | undefined {
  const { switchingProjectTabId, currentProject } = tabList();
  return askedTabIds.at(-1) ?? switchingProjectTabId ?? currentProject?.id;
}

/**
 * Saves the open project and shows the tab's in its place, for a task that has its turn. `skipSave` says that nothing of
 * the open project is left to save.
 */
export async function activateProjectTabNow(projectId: string, { skipSave = false } = {}): Promise<boolean> {
  const tab = projectTab(projectId);
  if (!tab) return false;
  const { currentProject } = tabList();
  const { is } = canvasPhase();
  if (tab === currentProject && (is === 'open' || is === 'loading')) return true;
  changeTabs({ switchingProjectTabId: projectId });
  try {
    if (!skipSave && !(await letGoOfProject('当前项目保存失败，已取消切换'))) return false;
    return await showOnCanvas(tab);
  } finally {
    changeTabs({ switchingProjectTabId: null });
    scheduleInactiveProjectPrefetch();
  }
}

function showOnCanvas(tab: ProjectTab): Promise<boolean> {
  changeTabs({ currentProject: tab });
  persistProjectTabs();
  closeWelcome();
  request('project:touch', { accountId: account()?.id ?? '', projectId: tab.id, projectPath: tab.path }).catch(
    (failure) => console.warn('[projects] the time of opening could not be noted', failure),
  );
  return Promise.race([openOnCanvas(tab), late(READY_LIMIT)]);
}

function late(limit: number): Promise<false> {
  return new Promise((answer) => setTimeout(answer, limit, false));
}

/**
 * Every project has one tab, and so has every folder. A copy of an open project takes over its tab as a canvas of
 * its own. Only where its folder has been moved with changes on the canvas that are not saved, these go there; into a
 * backup nothing ever goes, though the project's drive is away.
 */
async function takeIntoTabs({ id, name, path, createdAt }: ProjectRecord): Promise<void> {
  const open = tabList().currentProject;
  const isCopy = open?.id === id && open.path !== path;
  if (isCopy && open.dirty && !(await isThere(open)) && !(await request('project:isBackup', path))) {
    open.path = path;
    // What lies there may be an older copy, which a mere difference would mix with the canvas.
    await saveCanvasNow({ full: true });
  }
  const { projectTabs, currentProject } = tabList();
  let tab = [currentProject, ...projectTabs].find((known) => known?.id === id && known.path === path);
  if (!tab) {
    // What is remembered of the folder may be of a project that was there before.
    forgetProjectState(path);
    tab = { id, name, path, createdAt, lastOpened: 0, dirty: currentProject?.id === id && currentProject.dirty };
  }
  putIntoStrip(Object.assign(tab, { name, lastOpened: Date.now() }));
}

/** The open project may have given its tab to the one that could not take its place. */
function keepOpenTab(): void {
  const { projectTabs, currentProject } = tabList();
  if (!currentProject || projectTabs.includes(currentProject)) return;
  putIntoStrip(currentProject);
  persistProjectTabs();
}

function putIntoStrip(tab: ProjectTab): void {
  const { projectTabs } = tabList();
  const isKnown = ({ id, path }: ProjectTab) => id === tab.id || path === tab.path;
  const place = projectTabs.findIndex(isKnown);
  const others = projectTabs.filter((known) => !isKnown(known));
  changeTabs({ projectTabs: others.toSpliced(place < 0 ? others.length : place, 0, tab) });
}

/** A drive that does not answer is away. */
function isThere(project: ProjectRecord): Promise<boolean> {
  const answered = requestCanvas(project).then(
    () => true,
    () => false,
  );
  return Promise.race([answered, late(DISK_PATIENCE)]);
}
