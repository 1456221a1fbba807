import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';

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
  if (process.platform === 'win32') app.setAppUserModelId('studio.virda.desktop.dev');
}

/**
 * The network names the application in a header of each request, also of those that its own page makes, and its protocol
 * takes none with Chinese in it: the window would stay blank.
 */
export function usePlainUserAgent(): void {
  app.userAgentFallback = app.userAgentFallback.replace(/[^\x20-\x7e]/g, '');
}
