import { randomUUID } from 'node:crypto';
import { copyFile, open, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { dialog, type SaveDialogOptions } from 'electron';
import { asFileName } from '../../../contract/file-names';
import { mainWindow } from '../../../shell/main/window';
import { flush, moveFile, writeFlushed } from '../durable-files';

const LONGEST_NAME = 80;

/** Lets the user choose where a file goes, in the system's dialog over the main window. Null when cancelled. */
export async function chooseFile(
  title: string,
  name: string,
  { type, extension }: { type: string; extension: string },
): Promise<string | null> {
  const options: SaveDialogOptions = {
    title,
    defaultPath: `${name}.${extension}`,
    filters: [{ name: type, extensions: [extension] }],
  };
  const window = mainWindow();
  const { canceled, filePath } = await (window
    ? dialog.showSaveDialog(window, options)
    : dialog.showSaveDialog(options));
  return canceled || !filePath ? null : filePath;
}

/** Writes the chosen file in one step: when the disk is full, a file that was there before stays as it was. */
export function writeChosenFile(path: string, content: string | Uint8Array): Promise<void> {
  return inOneStep(path, (temporary) => writeFlushed(temporary, content));
}

/** The same with what another file holds. */
export function copyToChosenFile(path: string, from: string): Promise<void> {
  return inOneStep(path, async (temporary) => {
    await copyFile(from, temporary);
    const copy = await open(temporary, 'r+');
    await flush(copy).finally(() => copy.close());
  });
}

async function inOneStep(path: string, write: (temporary: string) => Promise<void>): Promise<void> {
  // The folder is the user's own: no file of theirs has this name, and it is short enough wherever `path` is.
  const temporary = join(dirname(path), `${randomUUID()}.tmp`);
  try {
    await write(temporary);
    await moveFile(temporary, path);
  } catch (failure) {
    await rm(temporary, { force: true });
    throw failure;
  }
}

/** A title as the file's name, without what file names may not hold. */
export function fileNameFor(title: string | undefined, otherwise: string): string {
  return asFileName(title ?? '', LONGEST_NAME) || otherwise;
}
