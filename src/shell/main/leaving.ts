import { app } from 'electron';

/** The platform has been told to quit, and closes the window next. */
let isToQuit = false;
/** The page was last asked to close the window because of that. */
let wasAskedToQuit = false;

/**
 * Ends the application with its last window. On macOS it outlives its windows, unless it was told to quit; a quit that
 * the user has taken back does not count when the window is closed later.
 */
export function quitWithLastWindow(): void {
  app.on('before-quit', () => {
    isToQuit = true;
  });
  app.on('window-all-closed', () => {
    if (isToQuit || wasAskedToQuit || process.platform !== 'darwin') app.quit();
  });
}

/** The page is asked whether the window may close: this is the user's latest wish. */
export function noteCloseQuestion(): void {
  wasAskedToQuit = isToQuit;
  isToQuit = false;
}
