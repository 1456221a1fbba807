import { dialog, type OpenDialogOptions } from 'electron';
import { failureText } from '../../contract/plain';
import { mainWindow } from '../../shell/main/window';

/** Lets the user choose files or a folder in the system's dialog, over the main window. Null when cancelled. */
export async function askForPaths(wanted: OpenDialogOptions): Promise<string[] | null> {
  const window = mainWindow();
  // On macOS such a dialog has no title, and says this.
  const options = { message: wanted.title, ...wanted };
  const { canceled, filePaths } = await stayingHere(
    window ? dialog.showOpenDialog(window, options) : dialog.showOpenDialog(options),
  );
  return canceled || filePaths.length === 0 ? null : filePaths;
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
