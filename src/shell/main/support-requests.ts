/*
 * Pairs each channel with a schema for what the page sends and with the function that answers,
 * which for all but the engine load comes straight from another module. None of these channels is
 * answered before registerSupportRequests has run.
 */
import { z } from 'zod';
import type { EngineConfig } from '../../contract/engines';
import { isRecord } from '../../contract/plain';
import { handle, handleSync, nothing, send } from '../../desktop/main/seam';
import { openDataFolder, readDiagnostics } from './diagnostics';
import { hasMissedSecrets } from './engine-secrets';
import { loadEngineConfigs, readEngineKey, saveEngineConfigs } from './engine-settings';
import { setProxy } from './proxy';
import { mainWindow } from './window';

/** What the settings pages for engines, proxy, performance and logs ask of the main process. */
export function registerSupportRequests(): void {
  handleSync('engines:loadSync', nothing, async () => {
    const answer = await loadEngineConfigs();
    const page = mainWindow()?.webContents;
    // Checked after the load has ended, and told apart from the answer, which stays the plain
    // configurations. Without a main window nothing is sent.
    if (page && hasMissedSecrets()) send(page, 'engines:unreadable');
    return answer;
  });
  // Each value only has to pass isRecord; the fields of an EngineConfig are not looked at here.
  handleSync('engines:saveSync', z.record(z.string(), z.custom<EngineConfig>(isRecord)), saveEngineConfigs);
  handle('engines:readKey', z.string(), readEngineKey);
  handle('proxy:set', z.object({ mode: z.string(), custom: z.string().optional() }), ({ mode, custom }) =>
    setProxy(mode, custom),
  );
  handle('diagnostics:read', nothing, readDiagnostics);
  handle('diagnostics:openFolder', nothing, openDataFolder);
}
