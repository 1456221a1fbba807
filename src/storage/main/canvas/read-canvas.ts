import { type CanvasState, SCHEMA_VERSION } from '../../../contract/canvas-state';
import { errorCode, fileFailureText, isMissing, patiently } from '../../../desktop/main/disk-troubles';
import { exists } from '../../../desktop/main/durable-files';
import { readForeignJSON } from '../../../desktop/main/foreign-json';
import { projectIdIn } from '../projects/project-file';
import { type CanvasCacheEntry, newRevision } from './canvas-cache';
import { type CanvasFilePaths, canvasFilePaths } from './canvas-paths';
import { inFileThread } from './file-threads';
import { readJournal } from './journal';
import { applyCanvasDiff, liveState, plainState, validCanvasState } from './live-state';

/** Stands for a file whose place on the disk is damaged, or that would fill the memory: nobody takes it for a state or for a change. */
const DAMAGED = Buffer.from('damaged');

/** What this version would write of such a canvas would no longer be what the later one has made of it. */
export const LATER_VERSION = '由更新版本的岚筑保存，当前版本无法打开，请先更新软件';

export function isOfLaterVersion({ version }: Pick<CanvasState, 'version'>): boolean {
  return version > SCHEMA_VERSION;
}

/** A canvas as read; `none` for a project that has never been saved, `broken` when no file holds a state. */
type CanvasReading = CanvasCacheEntry | 'none' | 'broken';

/** Reads a project's canvas from its files and writes nothing. Fails with words for the user. */
export async function readCanvas(projectPath: string): Promise<CanvasReading> {
  const paths = canvasFilePaths(projectPath);
  const fingerprint = await inFileThread('canvasStateFingerprint', projectPath);
  const projectId = await projectIdIn(projectPath);
  const about = { projectPath, projectId, fingerprint, revision: newRevision(), lastSaveAt: Date.now() };

  const base = await readState(paths.base);
  if (base) {
    const journal = readJournal((await readIfThere(paths.journal)) ?? Buffer.alloc(0), base.bytes);
    const state = journal.changes.reduce(applyCanvasDiff, liveState(base.state));
    if (!validCanvasState(plainState(state))) return 'broken';
    if (isOfLaterVersion(state.meta)) throw new Error(`项目${LATER_VERSION}`);
    return {
      ...about,
      state,
      source: 'primary',
      journalOps: journal.changes.length,
      journalBytes: journal.soundBytes,
      needsFull: journal.warning !== '' || journal.unfinished,
      journalWarning: journal.warning,
    };
  }
  for (const source of ['backup', 'temp'] as const) {
    const found = await readState(paths[source]);
    if (!found) continue;
    // The journal continues the base file, not this one.
    const journal = { journalOps: 0, journalBytes: 0, journalWarning: '' } as const;
    return { ...about, ...journal, state: liveState(found.state), source, needsFull: true };
  }
  if (await wasEverSaved(paths)) return 'broken';
  if (projectId) return 'none';
  throw new Error(`项目文件夹不存在、已被移动，或不是有效的岚筑工程：${projectPath}`);
}

/** A temporary file alone is what a first save leaves that was cut off before it ended. */
async function wasEverSaved({ base, backup, journal }: CanvasFilePaths): Promise<boolean> {
  for (const path of [base, backup, journal]) if (await exists(path)) return true;
  return false;
}

async function readState(path: string): Promise<{ state: CanvasState; bytes: Buffer } | null> {
  const bytes = await readIfThere(path);
  if (!bytes) return null;
  try {
    // Without the mark that some editors put before a text.
    const state: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return validCanvasState(state) ? { state, bytes } : null;
  } catch {
    return null;
  }
}

/**
 * A file's bytes; null when it is missing. A failure other than damage may pass (no permission, a busy
 * file, a lost connection), and an older file must not stand in for it.
 */
async function readIfThere(path: string): Promise<Buffer | null> {
  try {
    return await patiently(() => readForeignJSON(path));
  } catch (failure) {
    if (isMissing(failure)) return null;
    const isDamaged = failure instanceof SyntaxError || errorCode(failure) === 'EIO' || errorCode(failure) === 'EISDIR';
    if (isDamaged) return DAMAGED;
    throw new Error(`画布存档暂时无法读取：${fileFailureText(failure)}`);
  }
}
