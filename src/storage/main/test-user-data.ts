import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { app, dialog, ipcMain } from 'electron';
import { vi } from 'vitest';
import { removeFolder } from '../../../dev/remove-folder.js';
import type { Requests } from '../../contract/requests';
import { PAGE_ORIGIN } from '../../desktop/main/page-protocol';

/** For tests: a folder of their own, with the user data in it. The function answered takes it away again. */
export function newUserData(): { folder: string; remove: () => void } {
  const folder = mkdtempSync(join(tmpdir(), 'storage-'));
  const userData = join(folder, 'user-data');
  mkdirSync(userData);
  app.setPath('userData', userData);
  return {
    folder,
    remove() {
      removeFolder(folder);
      vi.restoreAllMocks();
    },
  };
}

/** For tests: what the user chooses in the system's dialogs; nothing when cancelled. */
export function userChooses(...filePaths: string[]) {
  return vi.spyOn(dialog, 'showOpenDialog').mockResolvedValue({ canceled: filePaths.length === 0, filePaths });
}

/** For tests: asks, as the window does, for what `register` adds to the main process. */
export function pageRequests(register: () => void) {
  const handle = vi.spyOn(ipcMain, 'handle').mockReturnValue();
  register();
  const handlers = new Map(handle.mock.calls);
  const event = { senderFrame: { parent: null, url: `${PAGE_ORIGIN}/` } } as Electron.IpcMainInvokeEvent;
  return async (name: keyof Requests, payload?: unknown) => handlers.get(name)?.(event, payload);
}
