import { isWritingOnNode, saveNodeEditors } from '../../canvas/editing/writing/node-editor';
import { refreshCanvas } from '../../canvas/stage/after-mutation';
import { emptyHistory } from '../../canvas/stage/history/history';
import { handIsDown } from '../../canvas/stage/input/input';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { scheduleLodRefresh } from '../../canvas/stage/textures/planning';
import { shownView } from '../../canvas/stage/view/view';
import type { CanvasLoadResult } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import { request } from '../../desktop/seam';
import { isWorkedOn, refusalFor, workEnded } from '../../shell/lasting-work';
import { canvasPhase } from './canvas-phase';
import { cachedProjectState, doubtProjectState, type ProjectStateEntry, rememberProjectState } from './project-cache';
import { rebuildCanvas } from './restoring';
import { isCanvasDirty } from './save-status';
import { saveBeside, saveEverything, startSavingFrom } from './saving';
import { buildSaveDiff, snapshotState } from './snapshots';
import { loadThumbIndex } from './thumb-indexes';
import { inTurn, isBusy } from './turns';

/**
 * From now on the files of the open project are looked at whenever the user comes back to the window. Through a shared
 * folder they may hold a day's work from another computer, which the next save would replace.
 */
export function startCheckingFiles(): void {
  let checked: ProjectScope | null = null;
  addEventListener('focus', async () => {
    const scope = projectScope();
    const shown = scope && cachedProjectState(scope.project);
    if (!shown || scope === checked || canvasPhase().is !== 'open') return;
    // A save that is under way would be taken for another computer's.
    if (isCanvasDirty() || isBusy(scope.project.path)) return;
    checked = scope;
    await checkFiles(scope, shown);
    checked = null;
  });
}

/**
 * A remembered project is shown before anyone has looked at its files. They may have gone since, or another
 * computer may have changed them; then they take the place of what is shown, together with what the user has done
 * meanwhile. Whatever still works on the project ends first: it would lose its nodes.
 */
export async function checkFiles(scope: ProjectScope, shown: ProjectStateEntry): Promise<void> {
  const { project, showing } = scope;
  const waiting = new AbortController();
  try {
    if (await request('canvas:isCurrent', { projectPath: project.path, revision: shown.revision })) return;
    const answer = await readFiles(scope, showing);
    if (!answer || showing.aborted || !isNews(project, answer)) return;
    saveBeside(answer.state.nodes);
    const where = answer.replaced ? '，本机之前的画布在“版本历史”中' : '';
    // Until then, the files hold more than the canvas, and more than what its saves leave in memory.
    let isBehind = true;
    const leave = () => {
      if (!isBehind) return;
      doubtProjectState(project);
      emptyHistory(scope);
    };
    showing.addEventListener('abort', leave, { once: true });
    // The other one may go on for a night, while a note stays open here.
    const lookAgain = async () => {
      const found = isBehind && (await readFiles(scope, showing).catch(() => null));
      if (found && !showing.aborted) saveBeside(found.state.nodes);
    };
    addEventListener('focus', () => inTurn(project.path, lookAgain), { signal: waiting.signal });
    const refusal = refusalFor(scope, '载入最新内容') ?? (isWritingOnNode() && '写完后再载入最新内容');
    if (refusal) say(`项目已在别处更改。${refusal}`);
    do {
      await workEnded(scope);
      await handsOff();
      // What is being written in large editors stays there: on the canvas, it would stand against all that is new in the files.
      saveNodeEditors();
      // What was only looked at has come to the front: that is no reason to write it over what another computer has made of it.
      if (showing.aborted || (isCanvasDirty() && !(await saveEverything()))) return;
    } while (!(await inTurn(project.path, () => readAnew(scope, showing, where))));
    isBehind = false;
  } catch (failure) {
    if (!showing.aborted) say(failureText(failure), true);
  } finally {
    waiting.abort();
  }
}

/** Fails with the reason when there is a canvas that cannot be read, or the project is not in its folder. */
export async function requestCanvas(
  project: ProjectRecord,
  how: 'canvas:load' | 'canvas:readAhead' = 'canvas:load',
): Promise<Extract<CanvasLoadResult, { source: 'none' } | { ok: true }>> {
  const answer = await request(how, project.path);
  if (answer.source === 'error') throw new Error(answer.msg);
  if (answer.projectId && answer.projectId !== project.id) throw new Error('项目文件夹里现在是另一个项目');
  return answer;
}

/**
 * What the files of a shown project hold. Null when they are gone, or damaged, and only an older copy can be read: what is
 * shown stays then, and the next save writes all of it.
 */
async function readFiles({ project }: ProjectScope, showing: AbortSignal) {
  const answer = await requestCanvas(project);
  if (answer.ok && answer.source !== 'backup' && answer.source !== 'temp') return answer;
  if (!showing.aborted) startSavingFrom(null);
  return null;
}

/**
 * Whether the files hold something else than this window has last read or written there: it may have saved while it looked
 * at them. When they have only been touched, they need not be read next time.
 */
function isNews(project: ProjectRecord, { state, revision }: Pick<ProjectStateEntry, 'state' | 'revision'>): boolean {
  const known = cachedProjectState(project);
  if (!known || buildSaveDiff(snapshotState(known.state), state).hasChanges) return true;
  known.revision = revision;
  // The other one may have taken back what was new.
  saveBeside(null);
  return false;
}

/** Whether the user is in the middle of something that would go with the nodes: dragging, drawing, or writing on one. */
function handsAreOn(): boolean {
  return handIsDown() || isWritingOnNode();
}

async function handsOff(): Promise<void> {
  while (handsAreOn()) await new Promise((resolve) => setTimeout(resolve, 100));
}

/** Shows what the files hold, in the view of now, and says `where` the rest is. False when something has been done or begun since the last save. */
async function readAnew(scope: ProjectScope, showing: AbortSignal, where: string): Promise<boolean> {
  const { project } = scope;
  const answer = await readFiles(scope, showing);
  if (showing.aborted || !answer || !isNews(project, answer)) return true;
  if (isCanvasDirty() || isWorkedOn(scope) || handsAreOn()) {
    saveBeside(answer.state.nodes);
    return false;
  }
  const { state, source, journalWarning, revision } = answer;
  if (!(await rebuildCanvas(showing, { ...state, stage: shownView() }))) return true;
  emptyHistory();
  rememberProjectState(project, { state, source, journalWarning, revision });
  startSavingFrom(snapshotState(state));
  refreshCanvas();
  void loadThumbIndex(project).then(() => showing.aborted || scheduleLodRefresh());
  say(`项目已在别处更改，已载入最新内容${where}`);
  return true;
}
