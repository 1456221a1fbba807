import type { Account } from '../contract/accounts';
import type { ProjectRecord } from '../contract/projects';
import { request } from '../desktop/seam';
import { logBoot } from '../shell/boot-log';
import { busyJobs } from '../shell/leaving';
import { account } from '../shell/session';
import { toast } from '../shell/toast';
import { canvasPhase } from './canvas-phase';
import { closeCanvas } from './loading';
import { forgetAllProjectStates } from './project-cache';
import { announce } from './project-events';
import { type ProjectTab, showProjectTab, storedProjectTab, storeProjectTab } from './project-tab';
import { flushProjectStateForSwitch } from './switching';

/** How long a switch waits for the canvas before the next one may start. */
const READY_LIMIT = 15_000;

let currentProject: ProjectTab | null = null;
let projectSwitchChain: Promise<unknown> = Promise.resolve();

export function startProjects(): void {
  addEventListener('canvas-dirty-state', ({ detail }) => {
    if (!currentProject || (detail.projectId ?? currentProject.id) !== currentProject.id) return;
    currentProject.dirty = detail.dirty;
    showProjectTab(currentProject);
  });
}

/** The names of the projects with unsaved changes. */
export function dirtyProjectNames(): string[] {
  return currentProject?.dirty ? [currentProject.name] : [];
}

/** Makes a project in a folder that the user chooses, and opens it. */
export async function createProject(name: string): Promise<void> {
  const answer = await request('project:create', { accountId: account()?.id ?? '', name });
  if (answer.ok) await openProject(answer.project);
  else if (answer.msg === 'cancel') toast('已取消');
  else toast(answer.msg, true);
}

/** Opens a project from a project file that the user chooses. */
export async function openProjectFile(): Promise<void> {
  const answer = await request('project:open', account()?.id ?? '');
  if (answer.ok) {
    if (answer.skipped.length > 0) toast(`已跳过 ${answer.skipped.length} 个无效工程文件`, true);
    await openProject(answer.projects.at(-1) ?? answer.project);
  } else if (answer.msg !== 'cancel') {
    toast(answer.msg, true);
  }
}

/** Saves the open project and shows this one in its place; false when the open one had to stay. */
export async function openProject(project: ProjectRecord): Promise<boolean> {
  logBoot(`openProject: ${project.name} @ ${project.path}`);
  const isOpen = await activate(project);
  if (isOpen) toast(`已打开：${project.name}`);
  return isOpen;
}

/** Opens the project that the account had open last; false when there was none. */
export async function restoreProject({ id }: Account): Promise<boolean> {
  const stored = storedProjectTab(id);
  // The page's own storage reaches the disk seconds late. After a crash only the list knows the last project.
  const [newest] = await request('project:list', id);
  const last = newest && newest.lastOpened > (stored?.lastOpened ?? 0) ? newest : stored;
  if (last) void activate(last);
  return last !== null;
}

/**
 * Saves the open project and lets go of it; the account finds it open again when it comes back. False when the
 * project could not be saved: it stays, and the account with it.
 */
export async function leaveProject(): Promise<boolean> {
  if (!(await flushOpenProject())) return false;
  forgetAllProjectStates();
  currentProject = null;
  showProjectTab(null);
  closeCanvas();
  return true;
}

/** Switches run one after another, in the order asked for. */
function activate(project: ProjectRecord): Promise<boolean> {
  const turn = projectSwitchChain.then(() => activateNow(project));
  projectSwitchChain = turn.catch(() => {});
  return turn;
}

async function activateNow(project: ProjectRecord): Promise<boolean> {
  const { is } = canvasPhase();
  const isSame = currentProject?.id === project.id;
  if (isSame && currentProject?.path === project.path && is !== 'failed') return true;
  if (busyJobs() > 0) {
    toast('当前项目还有生成任务运行中，完成后再切换', true);
    return false;
  }
  // A project whose folder has been moved takes its unsaved changes along.
  if (currentProject && isSame && !(await isThere(currentProject))) currentProject.path = project.path;
  if (!(await flushOpenProject())) return false;
  const { id, name, path, createdAt } = project;
  const tab: ProjectTab = { id, name, path, createdAt, lastOpened: Date.now(), dirty: false };
  currentProject = tab;
  const owner = account();
  if (owner) {
    storeProjectTab(owner.id, tab);
    request('project:touch', { accountId: owner.id, projectId: id }).catch((failure) =>
      console.warn('[projects] the time of opening could not be noted', failure),
    );
  }
  showProjectTab(tab, true);
  // The canvas may answer at once, so the waiting begins first.
  const ready = waitForProjectReady(id);
  announce('project-opened', tab);
  const isReady = await ready;
  if (currentProject === tab) showProjectTab(tab);
  return isReady;
}

/** Answers false, and tells the user, when the open project has to stay. */
async function flushOpenProject(): Promise<boolean> {
  const isSaved = !currentProject || (await flushProjectStateForSwitch());
  if (!isSaved) toast('当前项目保存失败，已取消切换', true);
  return isSaved;
}

async function isThere({ path }: ProjectRecord): Promise<boolean> {
  return (await request('canvas:load', path)).source !== 'error';
}

/** Answers whether the canvas shows the project; a canvas that does not answer must not hold up the next switch. */
function waitForProjectReady(projectId: string): Promise<boolean> {
  return new Promise((answer) => {
    const settled = new AbortController();
    const settle = (isReady: boolean) => {
      clearTimeout(timer);
      settled.abort();
      answer(isReady);
    };
    const timer = setTimeout(settle, READY_LIMIT, false);
    for (const name of ['project-ready', 'project-failed', 'project-closed'] as const) {
      addEventListener(name, ({ detail }) => detail.id === projectId && settle(name === 'project-ready'), settled);
    }
  });
}
