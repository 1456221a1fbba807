import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import { applicationPath } from '../../desktop/main/files';

/** What the installer's shortcuts are called by in the taskbar. */
const TASKBAR_NAME = 'studio.virda.desktop';

/**
 * Started by anything but its shortcut, as after an update, the installed program would otherwise stand in the taskbar a
 * second time, beside the icon that is pinned there.
 */
export function useInstalledIdentity(): void {
  if (process.platform === 'win32') app.setAppUserModelId(TASKBAR_NAME);
}

/**
 * A development build lives beside an installed one: it has its own name, its own place in the taskbar, and its
 * own user data, with which goes the lock that lets only one instance run.
 */
export function useDevelopmentIdentity(): void {
  app.setName('岚筑 VIRDA Studio Dev');
  const userData = join(app.getPath('appData'), 'virda-studio-dev');
  // The platform takes no folder that is not there.
  mkdirSync(userData, { recursive: true });
  app.setPath('userData', userData);
  if (process.platform === 'win32') app.setAppUserModelId(`${TASKBAR_NAME}.dev`);
}

/**
 * What a window shows in the taskbar. On Windows, the installed program has an icon of its own, which is shown for a window
 * without one; a large picture would be made smaller roughly.
 */
export function windowIcon(): { icon?: string } {
  if (app.isPackaged && process.platform === 'win32') return {};
  return { icon: applicationPath('resources', 'icon.png') };
}

/**
 * The network names the application in a header of each request, also of those that its own page makes, and its protocol
 * takes none with Chinese in it: the window would stay blank.
 */
export function usePlainUserAgent(): void {
  app.userAgentFallback = app.userAgentFallback.replace(/[^\x20-\x7e]/g, '');
}
