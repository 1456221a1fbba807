import { dirname } from 'node:path';
import { dialog, type OpenDialogOptions } from 'electron';
import { failureText } from '../../contract/plain';
import { mainWindow } from '../../shell/main/window';
import { folderFor, type Purpose, rememberFolderFor } from './last-folders';

/** Lets the user choose files or a folder in the system's dialog, over the main window. Null when cancelled. */
export async function askForPaths(purpose: Purpose, wanted: OpenDialogOptions): Promise<string[] | null> {
  const defaultPath = await folderFor(purpose);
  const window = mainWindow();
  // On macOS such a dialog has no title, and says this.
  const options = { message: wanted.title, defaultPath, ...wanted };
  const { canceled, filePaths } = await stayingHere(
    window ? dialog.showOpenDialog(window, options) : dialog.showOpenDialog(options),
  );
  const [first] = canceled ? [] : filePaths;
  if (!first) return null;
  // A place where folders can be made is gone back to; others like a chosen file or folder lie beside that.
  await rememberFolderFor(purpose, wanted.properties?.includes('createDirectory') ? first : dirname(first));
  return filePaths;
}

const HERE = process.cwd();

/**
 * On Windows, a dialog for files takes the process along to the folder that is chosen there. As long as it stayed, nobody
 * could move or delete that folder, nor eject its drive.
 */
export async function stayingHere<Chosen>(asked: Promise<Chosen>): Promise<Chosen> {
  try {
    return await asked;
  } finally {
    goBack();
  }
}

function goBack(): void {
  try {
    process.chdir(HERE);
  } catch (failure) {
    console.warn('[dialog]', failureText(failure));
  }
}
