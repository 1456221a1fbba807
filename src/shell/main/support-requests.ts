import { z } from 'zod';
import { handle, handleSync, nothing, send } from '../../desktop/main/seam';
import { openDataFolder, readDiagnostics } from './diagnostics';
import { hasMissedSecrets, loadEngineSecrets, saveEngineSecrets } from './engine-secrets';
import { setProxy } from './proxy';
import { mainWindow } from './window';

/** What the settings pages for engines, proxy, performance and logs ask of the main process. */
export function registerSupportRequests(): void {
  handleSync('engines:loadSync', nothing, () => {
    const configs = loadEngineSecrets();
    const page = mainWindow()?.webContents;
    if (page && hasMissedSecrets()) send(page, 'engines:unreadable');
    return configs;
  });
  handleSync('engines:saveSync', z.record(z.string(), z.unknown()), (configs) =>
    saveEngineSecrets(configs) ? { ok: true, mode: 'encrypted' } : { ok: false, mode: 'unavailable' },
  );
  handle('proxy:set', z.object({ mode: z.string(), custom: z.string().optional() }), ({ mode, custom }) =>
    setProxy(mode, custom),
  );
  handle('diagnostics:read', nothing, readDiagnostics);
  handle('diagnostics:openFolder', nothing, openDataFolder);
}
