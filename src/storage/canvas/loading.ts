import { refreshCanvas } from '../../canvas/engine/after-mutation';
import { emptyHistory } from '../../canvas/engine/history/history';
import { changeProject, type ProjectScope, projectScope } from '../../canvas/engine/project-scope';
import { say } from '../../canvas/engine/say';
import { scheduleLodRefresh } from '../../canvas/engine/textures/planning';
import { setView } from '../../canvas/engine/view/view';
import type { CanvasLoadResult } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import { request } from '../../desktop/seam';
import { logBoot } from '../../shell/boot-log';
import { enterPhase } from './canvas-phase';
import { cachedProjectState, doubtProjectState, type ProjectStateEntry, rememberProjectState } from './project-cache';
import { announce } from './project-events';
import { emitCanvasDirtyState, isCanvasDirty, saveStatusText } from './save-status';
import { cancelScheduledSave, saveOpenProject, startSavingFrom } from './saving';
import { buildScene, emptyCanvas } from './scene-building';
import { buildSaveDiff, snapshotState } from './snapshots';
import { loadThumbIndex } from './thumb-indexes';
import { inTurn } from './turns';

/**
 * Clears the canvas for a project and loads it. Saves wait until the load has ended; when it fails,
 * no project is open, so nothing can be saved over files that could not be read.
 */
export async function openOnCanvas(project: ProjectRecord): Promise<void> {
  logBoot('project-opened 事件到达');
  performance.mark('project-opened');
  const scope = replaceProject(project);
  saveStatusText('载入中…', '正在读取项目画布');
  enterPhase({ is: 'loading' });
  scope.loaded = inTurn(project.path, () => loadCanvas(scope)).catch((failure) => {
    if (scope.isOpen()) failCanvas(project, failure);
  });
  await scope.loaded;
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
export function failCanvas(project: ProjectRecord, failure: unknown): void {
  console.error('[canvas] the project could not be loaded', failure);
  const message = failureText(failure);
  replaceProject(null);
  saveStatusText('未载入', message);
  enterPhase({ is: 'failed', project, message });
  announce('project-failed', describe(project));
}

/** Reads a project into memory before it is opened; true when nothing more is to be read. */
export async function prefetchProjectState(project: ProjectRecord): Promise<boolean> {
  const isKnown = () =>
    !project.path || projectScope()?.project.path === project.path || cachedProjectState(project) !== undefined;
  return isKnown() || inTurn(project.path, async () => isKnown() || (await readProject(project)) !== null);
}

/** What the main process holds of a project, remembered for the next time; null for a new project. */
async function readProject(project: ProjectRecord): Promise<ProjectStateEntry | null> {
  const answer = await requestCanvas(project);
  if (!answer.ok) return null;
  const { state, source, journalWarning, revision } = answer;
  const entry = { state, source, journalWarning, revision };
  rememberProjectState(project, entry);
  return entry;
}

function replaceProject(next: ProjectRecord): ProjectScope;
function replaceProject(next: null): null;
function replaceProject(next: ProjectRecord | null): ProjectScope | null {
  cancelScheduledSave();
  emptyHistory();
  // While the old project is still the open one: the mark is its own.
  emitCanvasDirtyState(false);
  const scope = changeProject(next);
  emptyCanvas();
  startSavingFrom(null);
  return scope;
}

async function loadCanvas(scope: ProjectScope): Promise<void> {
  const { project } = scope;
  const remembered = cachedProjectState(project);
  const entry = remembered ?? (await readProject(project));
  if (!scope.isOpen()) return;
  // The canvas does not wait for the list of its thumbnails; with it, the pictures come quicker.
  void loadThumbIndex(project).then(() => scope.isOpen() && scheduleLodRefresh());
  if (entry) {
    warnOfRepair(entry);
    // The style anchor and the rooms' references last only as long as the project is open.
    if (!(await buildScene(entry.state, scope, ['materials', 'currentRoom']))) return;
    refreshCanvas();
  } else {
    setView({ x: 0, y: 0, scale: 1 }, 0);
  }
  startSavingFrom(entry && snapshotState(entry.state));
  if (!isCanvasDirty()) saveStatusText('已保存', '画布已保存');
  enterPhase({ is: 'open' });
  performance.measure('project-load', { start: 'project-opened', detail: remembered ? 'memory' : entry?.source });
  announce('project-ready', describe(project));
  scheduleLodRefresh();
  if (remembered) void checkFiles(scope, remembered);
}

/**
 * A remembered project is shown before anyone has looked at its files. They may have gone since, or another
 * computer may have changed them; then they are loaded, together with what the user has done meanwhile.
 */
async function checkFiles(scope: ProjectScope, shown: ProjectStateEntry): Promise<void> {
  const { project } = scope;
  try {
    if (await request('canvas:isCurrent', { projectPath: project.path, revision: shown.revision })) return;
    const answer = await requestCanvas(project);
    if (!answer.ok) return;
    if (!buildSaveDiff(snapshotState(shown.state), answer.state).hasChanges) {
      // Somebody has only touched them: next time they need not be read.
      shown.revision = answer.revision;
      return;
    }
    if (!scope.isOpen() || !(await saveOpenProject()) || !scope.isOpen()) return;
    doubtProjectState(project);
    say('项目已在别处更改，已载入最新内容');
    await openOnCanvas(project);
  } catch (failure) {
    if (scope.isOpen()) say(failureText(failure), true);
  }
}

/** Fails with the reason when there is a canvas that cannot be read, or the project is not in its folder. */
export async function requestCanvas(
  project: ProjectRecord,
): Promise<Extract<CanvasLoadResult, { source: 'none' } | { ok: true }>> {
  const answer = await request('canvas:load', project.path);
  if (answer.source === 'error') throw new Error(answer.msg);
  if (answer.projectId && answer.projectId !== project.id) throw new Error('项目文件夹里现在是另一个项目');
  return answer;
}

function warnOfRepair({ source, journalWarning }: ProjectStateEntry): void {
  if (source === 'backup') say('主存档异常，已从自动备份恢复', true);
  if (source === 'temp') say('检测到未完成的存档写入，已恢复临时存档', true);
  if (journalWarning) say('增量存档尾部记录异常，已跳过损坏部分', true);
}

function describe({ id, name, path }: ProjectRecord): Pick<ProjectRecord, 'id' | 'name' | 'path'> {
  return { id, name, path };
}
