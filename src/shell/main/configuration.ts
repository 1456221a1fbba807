import { join } from 'node:path';
import { app } from 'electron';
import { asRecord } from '../../contract/plain';
import { applicationPath, readJSON } from '../../desktop/main/files';

const FILE = 'update-config.json';

/**
 * What the application was packaged with. What users have set in the file of the same name beside the installed program goes
 * before it, and stays through updates.
 */
export async function readConfiguration(): Promise<Record<string, unknown>> {
  const packaged = asRecord(await readJSON(applicationPath(FILE)));
  if (!app.isPackaged) return packaged;
  const own = asRecord(await readJSON(join(app.getAppPath(), '..', '..', FILE)));
  // That file comes with reports switched on, so that its user finds the switch.
  const telemetry = packaged.telemetry !== false && own.telemetry !== false;
  return { ...packaged, ...own, telemetry };
}
