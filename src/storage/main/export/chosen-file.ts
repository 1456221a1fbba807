import { randomUUID } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { dialog, type SaveDialogOptions } from 'electron';
import { asFileName } from '../../../contract/file-names';
import {
  copyFlushed,
  exists,
  moveFile,
  whyNotMadeIn,
  writeFlushed,
  writeParts,
} from '../../../desktop/main/durable-files';
import { mainWindow } from '../../../shell/main/window';
import { makeWhole } from '../backups/unfinished-copies';
import { folderFor, rememberFolderFor } from '../last-folders';
import { stayingHere } from '../open-dialog';

const LONGEST_NAME = 80;

/** Lets the user choose where a file goes, in the system's dialog over the main window. Null when cancelled. */
export async function chooseFile(
  title: string,
  name: string,
  { type, extension }: { type: string; extension: string },
): Promise<string | null> {
  const options: SaveDialogOptions = {
    title,
    defaultPath: join((await folderFor('exports')) ?? '', `${name}.${extension}`),
    filters: [{ name: type, extensions: [extension] }],
  };
  const window = mainWindow();
  const { canceled, filePath } = await stayingHere(
    window ? dialog.showSaveDialog(window, options) : dialog.showSaveDialog(options),
  );
  if (canceled || !filePath) return null;
  await rememberFolderFor('exports', dirname(filePath));
  return filePath;
}

/** Writes the chosen file in one step: when the disk is full, a file that was there before stays as it was. */
export function writeChosenFile(path: string, content: string | Uint8Array): Promise<void> {
  return inOneStep(path, [(temporary) => writeFlushed(temporary, content)]);
}

/** Copies a file to the chosen one in one step: when the disk is full, what was there before stays as it was. */
export function copyToChosenFile(path: string, from: string): Promise<void> {
  return inOneStep(path, [(temporary) => copyFlushed(from, temporary)]);
}

/**
 * Writes in one step what does not fit into one file, or into the memory: each of these writes one. Further files are
 * numbered, and replace none. All of them come, or none does.
 */
export function writeChosenFiles(path: string, writers: ((file: FileHandle) => Promise<void>)[]): Promise<void> {
  return inOneStep(
    path,
    writers.map((write) => (temporary) => writeParts(temporary, write)),
  );
}

async function inOneStep(path: string, writers: ((temporary: string) => Promise<void>)[]): Promise<void> {
  // The folder is the user's own: no file of theirs has this name, and it is short enough wherever `path` is.
  const temporaries = writers.map(() => join(dirname(path), `${randomUUID()}.tmp`));
  try {
    await makeWhole(temporaries, async () => {
      for (const [place, write] of writers.entries()) await write(temporaries[place] ?? '');
      for (const [place, temporary] of temporaries.entries()) {
        await moveFile(temporary, place === 0 ? path : await freePath(path, place + 1));
      }
    });
  } catch (failure) {
    throw await whyNotMadeIn(dirname(path), failure);
  }
}

/** The first one from this number on under which nothing lies. */
async function freePath(path: string, number: number): Promise<string> {
  const { dir, name, ext } = parse(path);
  const numbered = join(dir, `${name}-${number}${ext}`);
  return (await exists(numbered)) ? freePath(path, number + 1) : numbered;
}

/** A title as the file's name, without what file names may not hold. */
export function fileNameFor(title: string | undefined, otherwise: string): string {
  return asFileName(title ?? '', LONGEST_NAME) || otherwise;
}
