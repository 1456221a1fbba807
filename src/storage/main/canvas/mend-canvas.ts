import { fileSize, keepCopy, moveFile, replaceFile, setAside } from '../../../desktop/main/durable-files';
import { readUnlinked } from '../../../desktop/main/links';
import type { CanvasCacheEntry } from './canvas-cache';
import { type CanvasFilePaths, canvasFilePaths } from './canvas-paths';

/**
 * Makes the files say what was read from them, so that the next change can be written behind it.
 * What could not be read stays beside them. Cut off at any step, the next reading finds the same state.
 */
export async function mendCanvasFiles(entry: CanvasCacheEntry): Promise<void> {
  const paths = canvasFilePaths(entry.projectPath);
  if (entry.source === 'primary') {
    entry.journalBytes = await cutJournal(paths.journal, entry.journalBytes);
  } else {
    await setAsideCanvasFiles(paths, entry.source);
    await moveFile(paths[entry.source], paths.base);
    entry.source = 'primary';
    entry.journalBytes = 0;
  }
  entry.needsFull = false;
}

/** Moves the canvas files out of the way, except the one to keep and those that hold nothing. */
export async function setAsideCanvasFiles(paths: CanvasFilePaths, keep?: keyof CanvasFilePaths): Promise<void> {
  for (const name of ['base', 'backup', 'temp', 'journal'] as const) {
    if (name !== keep && (await fileSize(paths[name]))) await setAside(paths[name]);
  }
}

/** Leaves the sound lines of the journal, the last one with its line feed. Answers their length. */
async function cutJournal(journal: string, soundBytes: number): Promise<number> {
  // Without a sound line it may be that nobody can read it.
  if (soundBytes === 0) {
    await setAside(journal);
    return 0;
  }
  const bytes = await readUnlinked(journal);
  const sound = bytes.subarray(0, soundBytes);
  const whole = sound.at(-1) === 10 ? sound : Buffer.concat([sound, Buffer.from('\n')]);
  if (bytes.length > sound.length) await keepCopy(journal);
  if (bytes.length !== whole.length) await replaceFile(journal, whole);
  return whole.length;
}
