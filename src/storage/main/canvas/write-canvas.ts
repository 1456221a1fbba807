import type { CanvasDiff } from '../../../contract/canvas-state';
import { fileSize, makeFolder, moveFile, setAside, writeFlushed } from '../../../desktop/main/durable-files';
import { projectIdIn } from '../projects/project-file';
import { baseDigest } from './base-digest';
import { type CanvasCacheEntry, filesUnchanged, newRevision } from './canvas-cache';
import { canvasFilePaths, canvasFolder } from './canvas-paths';
import { inFileThread } from './file-threads';
import { journalLine } from './journal';
import { applyCanvasDiff, copyState, type LiveState, plainState, stateText } from './live-state';
import { mendCanvasFiles, setAsideCanvasFiles } from './mend-canvas';
import { tellSaveFollowers } from './save-followers';

/*
 * Every change goes to the journal first and is kept from then on. The base file only shortens the
 * journal: its writing may fail or be cut off at any step, and the files still say the same.
 */

const MAX_JOURNAL_LINES = 100;
const MAX_JOURNAL_BYTES = 1536 * 1024;
const MAX_LINE_BYTES = 128 * 1024;

/** Whether the journal would grow too long with this line, or cannot take one as it is. */
function needsCompaction(entry: CanvasCacheEntry, line: Buffer): boolean {
  return (
    entry.needsFull ||
    entry.journalOps >= MAX_JOURNAL_LINES ||
    entry.journalBytes + line.length > MAX_JOURNAL_BYTES ||
    line.length > MAX_LINE_BYTES
  );
}

/**
 * Keeps a change; the state follows once it is on the disk. False when another program has changed the files, or the
 * change needs a compaction.
 */
export async function appendChange(entry: CanvasCacheEntry, diff: CanvasDiff, line: Buffer): Promise<boolean> {
  if (needsCompaction(entry, line) || !(await append(entry, line))) return false;
  applyCanvasDiff(entry.state, diff);
  return true;
}

/** Another program has written in the same moment. Its files have to be read before anything else is written. */
export class Overtaken extends Error {
  constructor() {
    super('项目正在被另一台电脑保存，请稍后再试');
  }
}

/** Keeps a change as the last one before a new base file. Answers that file's text. Fails when it is `Overtaken`. */
export async function appendLastChange(entry: CanvasCacheEntry, diff: CanvasDiff): Promise<string> {
  if (entry.needsFull) {
    if (!(await filesUnchanged(entry))) throw new Overtaken();
    await mendCanvasFiles(entry);
    entry.fingerprint = await inFileThread('canvasStateFingerprint', entry.projectPath);
  }
  const next = applyCanvasDiff(copyState(entry.state), diff);
  const text = stateText(next);
  if (!(await append(entry, journalLine(diff, baseDigest(text))))) throw new Overtaken();
  entry.state = next;
  return text;
}

/**
 * Writes the base file that the journal has led to, and empties the journal. Answers the size in bytes. Fails when it is
 * `Overtaken`.
 */
export async function foldJournal(entry: CanvasCacheEntry, text: string): Promise<number> {
  entry.fingerprint = await ownFingerprint(inFileThread('replaceBase', entry.projectPath, text, entry.fingerprint));
  entry.journalOps = 0;
  entry.journalBytes = 0;
  return Buffer.byteLength(text);
}

/** Writes the first base file of a project whose folder holds no readable one. */
export async function startCanvas(
  projectPath: string,
  state: LiveState,
): Promise<{ entry: CanvasCacheEntry; bytes: number }> {
  const paths = canvasFilePaths(projectPath);
  const text = stateText(state);
  await makeFolder(canvasFolder(projectPath));
  if (await fileSize(paths.temp)) await setAside(paths.temp);
  // The new state is there before what it replaces is moved away.
  await writeFlushed(paths.temp, text);
  await setAsideCanvasFiles(paths, 'temp');
  await moveFile(paths.temp, paths.base);
  const entry: CanvasCacheEntry = {
    projectPath,
    projectId: await projectIdIn(projectPath),
    state,
    source: 'primary',
    journalOps: 0,
    journalBytes: 0,
    needsFull: false,
    journalWarning: '',
    revision: newRevision(),
    fingerprint: await ownFingerprint(inFileThread('holdsBase', projectPath, text)),
    lastSaveAt: 0,
  };
  return { entry, bytes: Buffer.byteLength(text) };
}

/** Ends every save and compaction. */
export async function finishWriting(entry: CanvasCacheEntry): Promise<void> {
  entry.lastSaveAt = Date.now();
  entry.isOwn = true;
  await tellSaveFollowers(entry.projectPath, () => plainState(entry.state));
}

async function ownFingerprint(writing: Promise<string | null>): Promise<string> {
  const fingerprint = await writing;
  if (fingerprint === null) throw new Overtaken();
  return fingerprint;
}

async function append(entry: CanvasCacheEntry, line: Buffer): Promise<boolean> {
  const { projectPath, journalBytes, fingerprint: known } = entry;
  const fingerprint = await inFileThread('appendLine', projectPath, line, journalBytes, known);
  if (fingerprint === null) return false;
  entry.fingerprint = fingerprint;
  entry.journalOps += 1;
  entry.journalBytes += line.length;
  return true;
}
