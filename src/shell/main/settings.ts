import type { ShellSettings } from '../../contract/accounts';
import { asRecord, isRecord } from '../../contract/plain';
import { changeJSON, readJSON, userDataPath } from '../../desktop/main/files';

export async function readSettings(): Promise<ShellSettings> {
  return asRecord(await readJSON(userDataPath('settings.json')));
}

/** Changes the named settings and keeps all others, also those that this version does not know. */
export function changeSettings(changes: ShellSettings): Promise<void> {
  return changeJSON(userDataPath('settings.json'), isRecord, (settings) => ({ ...settings, ...changes }));
}
