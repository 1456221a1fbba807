import { isSame, merged } from '../../canvas/editing/writing/merged';
import { withDrafts } from '../../canvas/editing/writing/node-editor';
import { followMutations } from '../../canvas/stage/after-mutation';
import { tellOfSave } from '../../canvas/stage/into-project';
import { projectScope } from '../../canvas/stage/project-scope';
import { saveStatusText } from '../../canvas/stage/save-indicator';
import { say } from '../../canvas/stage/say';
import type { CanvasDiff, NodeRecord } from '../../contract/canvas-state';
import { clonePlain, failureText } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import { registerCommand } from '../../shell/keys/commands';
import { MOST_ROUNDS, saveAllWork } from '../../shell/lasting-work';
import { registerRuntimeStats } from '../../shell/runtime-stats';
import { registerShortcut } from '../../shell/settings/shortcuts';
import { canvasPhase } from './canvas-phase';
import { serialize } from './canvas-state';
import { doubtProjectState, rememberProjectState } from './project-cache';
import { knownSaveApiVersion, sendCanvas } from './save-requests';
import { emitCanvasDirtyState, isCanvasDirty } from './save-status';
import { buildSaveDiff, doubtSnapshot, type SaveSnapshot, snapshotContent, snapshotState } from './snapshots';
import { inTurn, isBusy } from './turns';

interface SaveOptions {
  /** Sends the whole state even when a difference would do. */
  full?: boolean;
  /** Tells the user how the save ended. */
  toast?: boolean;
  /** The user has been told already that there is a failure. */
  isRetry?: boolean;
}

const SAVE_DELAY = 800;

/** However many changes follow one another, as in a long import, none waits longer for its save. */
const LONGEST_DELAY = 4000;

/** After a failed save, the next change tries again. When none comes, the canvas does by itself: the disk may be back. */
const RETRY_DELAY = 15_000;

const MODE_NAMES = { diff: '增量保存', compact: '合并保存', full: '完整保存' };

/** What the main process holds of the open project. Without it only a whole state can follow. */
let savedSnapshot: SaveSnapshot | null = null;

/**
 * The nodes in the files, by their ids, while these hold another computer's work that the canvas does not show yet. A save
 * adds to a node what has changed here, and leaves the rest of it as it is there.
 */
let theirs: Map<string, NodeRecord> | null = null;

let saveTimer: ReturnType<typeof setTimeout> | undefined;

/** When the first of the changes was made that the timer is for. */
let waitingSince: number | undefined;

/** Counts the changes of the canvas, so that a save knows whether it has carried the last one. */
let canvasMutationRevision = 0;

export function startSaving(): void {
  followMutations('save', scheduleSave);
  registerRuntimeStats(() => ({
    dirty: isCanvasDirty(),
    save: {
      snapshot: savedSnapshot !== null,
      snapshotNodes: savedSnapshot?.nodes.size ?? 0,
      api: knownSaveApiVersion(),
    },
  }));
  registerCommand({ id: 'save', label: '手动保存', keys: ['Ctrl+S'], run: () => saveCanvasNow({ toast: true }) });
  registerShortcut({ command: 'save', section: 'editing' });
}

/** Saves the canvas once it has rested for a moment, or has not for some seconds. */
export function scheduleSave(): void {
  if (!projectScope()) return;
  canvasMutationRevision += 1;
  emitCanvasDirtyState(true);
  saveStatusText('保存中…', '正在写入当前画布');
  const now = performance.now();
  waitingSince ??= now;
  clearTimeout(saveTimer);
  saveTimer = setTimeout(saveCanvasNow, Math.min(SAVE_DELAY, waitingSince + LONGEST_DELAY - now));
}

export function cancelScheduledSave(): void {
  clearTimeout(saveTimer);
  waitingSince = undefined;
}

/** From now on, differences are made against this state; without one, the next save carries everything. */
export function startSavingFrom(snapshot: SaveSnapshot | null): void {
  savedSnapshot = snapshot;
  theirs = null;
}

/**
 * The files are ahead of the canvas, and hold these nodes, until saving starts from what they hold. Without any, they hold what
 * was last saved here.
 */
export function saveBeside(nodes: readonly NodeRecord[] | null): void {
  theirs = nodes && new Map(nodes.map((record) => [record.id, record]));
}

/**
 * Saves the open project; false when that did not work. The save waits for its turn and carries the
 * canvas as it is then. So it never takes back what an earlier one has written, and it never sees a
 * canvas that is still being built.
 */
export async function saveCanvasNow({ full, toast, isRetry }: SaveOptions = {}): Promise<boolean> {
  const scope = projectScope();
  if (!scope?.project.path) return false;
  cancelScheduledSave();
  const { project, showing } = scope;
  const follows = isBusy(project.path);
  const outcome = await inTurn(project.path, () => save(project, showing, { full, isRetry }));
  if (toast && outcome === 'unchanged' && !follows) say('没有需要保存的更改');
  else if (toast && outcome !== 'failed') say('已保存');
  return outcome !== 'failed';
}

/** Saves until nothing is unsaved; false as soon as that does not work. */
export async function saveEverything(): Promise<boolean> {
  for (let round = 0; round < MOST_ROUNDS; round += 1) {
    if (!(await saveCanvasNow())) return false;
    if (!isCanvasDirty()) return true;
  }
  return false;
}

/** Saves until nothing is unsaved, waiting also for the pictures that are on their way onto the canvas. */
export async function saveOpenProject(): Promise<boolean> {
  return canvasPhase().is === 'closed' || saveAllWork();
}

async function save(
  project: ProjectRecord,
  showing: AbortSignal,
  { full, isRetry }: SaveOptions,
): Promise<'saved' | 'unchanged' | 'failed'> {
  if (showing.aborted) return 'failed';
  const revision = canvasMutationRevision;
  const before = savedSnapshot;
  let afterFailure = before;
  try {
    const state = serialize();
    state.nodes = withDrafts(state.nodes);
    const change = full || !before ? null : buildSaveDiff(before, state);
    if (change && !change.hasChanges) {
      settle(showing, revision, '已保存', '没有需要保存的更改');
      return 'unchanged';
    }
    // Copies: the canvas may change while they are under way.
    const content = change ? snapshotContent(change.stateSnapshot) : clonePlain(state);
    afterFailure = before && change ? doubtSnapshot(before, change.diff) : null;
    const { nodeUpserts, replaces } = besideTheirs(change?.diff, before?.nodes);
    const diff = change && { ...change.diff, nodeUpserts };
    const isBehind = theirs !== null;
    const { mode, replaced, revision: savedRevision } = await sendCanvas(project, diff, content, replaces);

    // Files that hold more than the canvas are read when the user comes back to it.
    const shownRevision = isBehind || theirs ? 0 : savedRevision;
    rememberProjectState(project, { state: content, source: 'primary', journalWarning: '', revision: shownRevision });
    if (!showing.aborted) {
      if (change) savedSnapshot = change.stateSnapshot;
      else startSavingFrom(snapshotState(content));
      for (const record of nodeUpserts) theirs?.set(record.id, record);
    }
    const now = new Date();
    const time = now.toLocaleTimeString('zh-CN', { hour: '2-digit', minute: '2-digit' });
    settle(showing, revision, `已保存 ${time}`, `${now.toLocaleString('zh-CN')} · ${MODE_NAMES[mode]}`);
    if (replaced) say('画布文件曾在别处更改。已保存当前画布，别处的内容可以在“版本历史”中恢复', true);
    return 'saved';
  } catch (failure) {
    doubtProjectState(project);
    if (!showing.aborted) {
      savedSnapshot = afterFailure;
      saveStatusText('保存失败');
      // What has changed meanwhile has its own save ahead.
      if (isCanvasDirty() && revision === canvasMutationRevision) {
        clearTimeout(saveTimer);
        saveTimer = setTimeout(() => saveCanvasNow({ isRetry: true }), RETRY_DELAY);
      }
    }
    if (!isRetry) say(`保存失败：${failureText(failure)}`, true);
    return 'failed';
  }
}

/**
 * The changed nodes as they are written beside what the files hold of them, and whether something of that gives way. Without a
 * difference, the whole canvas is written: nothing stays beside it.
 */
function besideTheirs(diff?: CanvasDiff, saved?: SaveSnapshot['nodes']) {
  const { nodeUpserts, nodeDeletes } = diff ?? {};
  let replaces = !diff && theirs !== null;
  const giveWay = () => {
    replaces = true;
  };
  const beside = (mine: NodeRecord) => {
    const [was, there] = [saved?.get(mine.id), theirs?.get(mine.id)];
    if (!there) return mine;
    if (was?.id === mine.id) return merged(flat(was), mine, flat(there), giveWay);
    // What nobody is sure of is written as it is here.
    if (!isSame(flat(there), flat(mine))) giveWay();
    return mine;
  };
  for (const id of nodeDeletes ?? []) {
    const [was, there] = [saved?.get(id), theirs?.get(id)];
    if (was && there && !isSame(flat(there), flat(was))) giveWay();
  }
  return { nodeUpserts: nodeUpserts?.map(beside) ?? [], replaces };
}

/** What is selected comes to the front: that is nobody's work. */
function flat(record: NodeRecord): NodeRecord {
  return { ...record, stack: undefined };
}

/** Everything up to `revision` is on disk. What has changed since then has its own save ahead. */
function settle(showing: AbortSignal, revision: number, text: string, detail: string): void {
  if (showing.aborted || revision !== canvasMutationRevision) return;
  emitCanvasDirtyState(false);
  saveStatusText(text, detail);
  const scope = projectScope();
  if (scope) tellOfSave(scope);
}
