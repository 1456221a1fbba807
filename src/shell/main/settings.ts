import type { ShellSettings } from '../../contract/accounts';
import { asRecord, isRecord } from '../../contract/plain';
import { changeJSON, readJSON, userDataPath } from '../../desktop/main/files';

export function readSettings(): ShellSettings {
  return asRecord(readJSON(userDataPath('settings.json')));
}

/** Changes the named settings and keeps all others, also those that this version does not know. */
export function changeSettings(changes: ShellSettings): void {
  changeJSON(userDataPath('settings.json'), isRecord, (settings) => ({ ...settings, ...changes }));
}
