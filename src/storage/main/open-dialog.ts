import { dialog, type OpenDialogOptions } from 'electron';
import { mainWindow } from '../../shell/main/window';

/** Lets the user choose files or a folder in the system's dialog, over the main window. Null when cancelled. */
export async function askForPaths(wanted: OpenDialogOptions): Promise<string[] | null> {
  const window = mainWindow();
  // On macOS such a dialog has no title, and says this.
  const options = { message: wanted.title, ...wanted };
  const { canceled, filePaths } = await (window
    ? dialog.showOpenDialog(window, options)
    : dialog.showOpenDialog(options));
  return canceled || filePaths.length === 0 ? null : filePaths;
}
