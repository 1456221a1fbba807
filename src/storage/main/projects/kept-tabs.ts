import { readFileSync } from 'node:fs';
import { patientlySync } from '../../../desktop/main/disk-troubles';
import { userDataPath, writeWhole } from '../../../desktop/main/files';

/** Keeps what the window says of an account's open projects, so that no crash can take it. */
export function keepTabs(accountId: string, text: string): void {
  writeWhole(tabsFile(accountId), text);
}

/** What was kept last; null when there is nothing to be read. */
export function keptTabs(accountId: string): string | null {
  try {
    return patientlySync(() => readFileSync(tabsFile(accountId), 'utf8'));
  } catch {
    return null;
  }
}

function tabsFile(accountId: string): string {
  return userDataPath('workspaces', accountId, 'open-tabs.json');
}
