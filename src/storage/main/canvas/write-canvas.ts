import type { CanvasDiff } from '../../../contract/canvas-state';
import { setAside } from '../../../desktop/main/files';
import { fileSize, makeFolder, moveFile, writeFlushed } from '../durable-files';
import { projectFilePath, readProjectFile } from '../projects/project-file';
import { writeJSONAtomic } from './base-file';
import { type CanvasCacheEntry, newRevision } from './canvas-cache';
import { canvasFilePaths, canvasFolder, writtenFingerprint } from './canvas-paths';
import { appendLine, baseDigest, clearCanvasJournal, journalLine } from './journal';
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
export function needsCompaction(entry: CanvasCacheEntry, line: Buffer): boolean {
  return (
    entry.needsFull ||
    entry.journalOps >= MAX_JOURNAL_LINES ||
    entry.journalBytes + line.length > MAX_JOURNAL_BYTES ||
    line.length > MAX_LINE_BYTES
  );
}

/** Keeps a change; the state follows once it is on the disk. */
export async function appendChange(entry: CanvasCacheEntry, diff: CanvasDiff, line: Buffer): Promise<void> {
  await append(entry, line);
  applyCanvasDiff(entry.state, diff);
}

/** Keeps a change as the last one before a new base file. Answers that file's text. */
export async function appendLastChange(entry: CanvasCacheEntry, diff: CanvasDiff): Promise<string> {
  if (entry.needsFull) await mendCanvasFiles(entry);
  const next = applyCanvasDiff(copyState(entry.state), diff);
  const text = stateText(next);
  await append(entry, journalLine(diff, baseDigest(text)));
  entry.state = next;
  return text;
}

/** Writes the base file that the journal has led to, and empties the journal. Answers the size in bytes. */
export async function foldJournal(entry: CanvasCacheEntry, text: string): Promise<number> {
  const { base, journal } = canvasFilePaths(entry.projectPath);
  const bytes = await writeJSONAtomic(base, text);
  await clearCanvasJournal(journal);
  entry.journalOps = 0;
  entry.journalBytes = 0;
  return bytes;
}

/** Writes the first base file of a project whose folder holds no readable one. */
export async function startCanvas(
  projectPath: string,
  state: LiveState,
): Promise<{ entry: CanvasCacheEntry; bytes: number }> {
  const paths = canvasFilePaths(projectPath);
  const text = stateText(state);
  await makeFolder(canvasFolder(projectPath));
  if (await fileSize(paths.temp)) setAside(paths.temp);
  // The new state is there before what it replaces is moved away.
  await writeFlushed(paths.temp, text);
  await setAsideCanvasFiles(paths, 'temp');
  await moveFile(paths.temp, paths.base);
  const entry: CanvasCacheEntry = {
    projectPath,
    projectId: (await readProjectFile(projectFilePath(projectPath)))?.id ?? '',
    state,
    source: 'primary',
    journalOps: 0,
    journalBytes: 0,
    needsFull: false,
    journalWarning: '',
    revision: newRevision(),
    fingerprint: '',
    lastSaveAt: 0,
  };
  return { entry, bytes: Buffer.byteLength(text) };
}

/** Ends every save and compaction. */
export async function finishWriting(entry: CanvasCacheEntry): Promise<void> {
  entry.fingerprint = writtenFingerprint(entry.projectPath);
  entry.lastSaveAt = Date.now();
  await tellSaveFollowers(entry.projectPath, () => plainState(entry.state));
}

async function append(entry: CanvasCacheEntry, line: Buffer): Promise<void> {
  await appendLine(canvasFilePaths(entry.projectPath).journal, line, entry.journalBytes);
  entry.journalOps += 1;
  entry.journalBytes += line.length;
}
