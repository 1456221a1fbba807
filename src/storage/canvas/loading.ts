import { refreshCanvas } from '../../canvas/stage/after-mutation';
import { historyMoment } from '../../canvas/stage/history/history';
import { nodes } from '../../canvas/stage/node-list';
import { changeProject, type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { saveStatusText } from '../../canvas/stage/save-indicator';
import { say } from '../../canvas/stage/say';
import { scheduleLodRefresh } from '../../canvas/stage/textures/planning';
import { setView } from '../../canvas/stage/view/view';
import { failureText } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import { tell } from '../../desktop/seam';
import { logBoot } from '../../shell/boot-log';
import { DISK_PATIENCE, isWorkedOn } from '../../shell/lasting-work';
import { canvasPhase, enterPhase } from './canvas-phase';
import { leaveSteps, resumeSteps } from './kept-steps';
import { cachedProjectState, type ProjectStateEntry, rememberProjectState } from './project-cache';
import { announce } from './project-events';
import { checkFiles, requestCanvas } from './reading-anew';
import { emitCanvasDirtyState, isCanvasDirty } from './save-status';
import { cancelScheduledSave, startSavingFrom } from './saving';
import { buildScene, clearCanvas } from './scene-building';
import { snapshotState } from './snapshots';
import { loadThumbIndex } from './thumb-indexes';
import { inTurn, isBusy } from './turns';

/** So many milliseconds after it was built, a canvas has been drawn. A hidden window would never tell of that itself. */
const DRAWING = 1000;

/**
 * Clears the canvas for a project and loads it; answers whether the project stands there then. Saves wait until the load
 * has ended; when it fails, no project is open, so nothing can be saved over files that could not be read.
 */
export async function openOnCanvas(project: ProjectRecord): Promise<boolean> {
  logBoot('project-opened 事件到达');
  performance.mark('project-opened');
  const scope = replaceProject(project);
  const { showing } = scope;
  const since = historyMoment();
  saveStatusText('载入中…', '正在读取项目画布');
  enterPhase({ is: 'loading', since: performance.now() });
  const loading = inTurn(project.path, () => loadCanvas(scope, showing, since)).catch((failure) => {
    if (!showing.aborted) failCanvas(project, failure);
  });
  // Of a disk that hangs, nobody waits for a project that has been left.
  scope.loaded = Promise.race([loading, ended(showing)]);
  announce('project-opened', project);
  const late = setTimeout(say, DISK_PATIENCE, `「${project.name}」还在读取，磁盘没有及时回应。可以先打开其他项目`);
  await scope.loaded;
  clearTimeout(late);
  return !showing.aborted;
}

/**
 * From now on, a project that seemed to be a new one is opened again once a synchronising program has brought its canvas,
 * when the user comes back to the window. The first save would take the place of that canvas.
 */
export function startAwaitingCanvases(): void {
  addEventListener('focus', async () => {
    const scope = projectScope();
    if (!scope || !isUntouched(scope)) return;
    const found = await readProject(scope.project).catch(() => null);
    if (found && isUntouched(scope)) await openOnCanvas(scope.project);
  });
}

function isUntouched(scope: ProjectScope): boolean {
  const { project } = scope;
  const isNew = canvasPhase().is === 'open' && nodes.length === 0 && !cachedProjectState(project);
  return scope.isOpen() && isNew && !isCanvasDirty() && !isBusy(project.path) && !isWorkedOn(scope);
}

/** Takes the open project off the canvas as it is; whoever wants it saved does that first. */
export function closeCanvas(): void {
  const closed = projectScope()?.project;
  replaceProject(null);
  setView({ x: 0, y: 0, scale: 1 }, 0);
  saveStatusText('已保存', '画布已保存');
  enterPhase({ is: 'closed' });
  if (closed) announce('project-closed', describe(closed));
}

/** The canvas could not be built to its end. It says why, and offers to load the project again. */
function failCanvas(project: ProjectRecord, failure: unknown): void {
  console.error('[canvas] the project could not be loaded', failure);
  const message = failureText(failure);
  replaceProject(null);
  saveStatusText('未载入', message);
  enterPhase({ is: 'failed', project, message });
  announce('project-failed', describe(project));
}

/**
 * Reads a project into memory before it is opened; true when nothing more is to be read. Whoever opens it meanwhile
 * does not wait for this: it may stand behind a drive that does not answer.
 */
export async function prefetchProjectState(project: ProjectRecord): Promise<boolean> {
  const { path } = project;
  const isKnown = () =>
    !path || isBusy(path) || projectScope()?.project.path === path || cachedProjectState(project) !== undefined;
  if (isKnown()) return true;
  const entry = await readProject(project, 'canvas:readAhead');
  if (entry && !isKnown()) rememberProjectState(project, entry);
  return entry !== null;
}

/** What the main process holds of a project; null for a new one. */
async function readProject(project: ProjectRecord, how?: 'canvas:readAhead'): Promise<ProjectStateEntry | null> {
  const answer = await requestCanvas(project, how);
  if (!answer.ok) return null;
  const { state, source, journalWarning, revision } = answer;
  return { state, source, journalWarning, revision };
}

function replaceProject(next: ProjectRecord): ProjectScope;
function replaceProject(next: null): null;
function replaceProject(next: ProjectRecord | null): ProjectScope | null {
  cancelScheduledSave();
  const left = projectScope();
  // One that was still being read is as it was before.
  if (left && (canvasPhase().is === 'open' || isCanvasDirty())) leaveSteps(left, !isCanvasDirty());
  // While the old project is still the open one: the mark is its own.
  emitCanvasDirtyState(false);
  const scope = changeProject(next);
  clearCanvas();
  startSavingFrom(null);
  return scope;
}

async function loadCanvas(scope: ProjectScope, showing: AbortSignal, since: number): Promise<void> {
  if (showing.aborted) return;
  const { project } = scope;
  const tellBuilding = (isOver: boolean) => tell('canvas:building', { path: project.path, isOver });
  const remembered = cachedProjectState(project);
  const entry = remembered ?? (await readProject(project));
  if (entry) rememberProjectState(project, entry);
  if (showing.aborted) return;
  resumeSteps(scope, entry?.revision, since);
  // The canvas does not wait for the list of its thumbnails; with it, the pictures come quicker.
  void loadThumbIndex(project).then(() => showing.aborted || scheduleLodRefresh());
  if (entry) {
    warnOfRepair(entry);
    tellBuilding(false);
    // A window in which the project can be left, or fail, does not stand still.
    showing.addEventListener('abort', () => tellBuilding(true), { once: true });
    if (!(await buildScene(entry.state, showing))) return;
    // However long that took: the window can stand still over the drawing, too, which has a time of its own.
    tellBuilding(false);
    refreshCanvas();
  } else {
    setView({ x: 0, y: 0, scale: 1 }, 0);
  }
  setTimeout(() => showing.aborted || tellBuilding(true), DRAWING);
  startSavingFrom(entry && snapshotState(entry.state));
  if (!isCanvasDirty()) saveStatusText('已保存', '画布已保存');
  enterPhase({ is: 'open' });
  performance.measure('project-load', { start: 'project-opened', detail: remembered ? 'memory' : entry?.source });
  announce('project-ready', describe(project));
  scheduleLodRefresh();
  if (remembered) void checkFiles(scope, remembered);
}

function warnOfRepair({ source, journalWarning }: ProjectStateEntry): void {
  if (source === 'backup') say('主存档异常，已从自动备份恢复', true);
  if (source === 'temp') say('检测到未完成的存档写入，已恢复临时存档', true);
  if (journalWarning) say('增量存档尾部记录异常，已跳过损坏部分', true);
}

function describe({ id, name, path }: ProjectRecord): Pick<ProjectRecord, 'id' | 'name' | 'path'> {
  return { id, name, path };
}

function ended(signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => signal.addEventListener('abort', () => resolve(), { once: true }));
}
