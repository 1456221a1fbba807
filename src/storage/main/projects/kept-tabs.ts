import { setAside } from '../../../desktop/main/durable-files';
import { readText, userDataPath, writeWhole } from '../../../desktop/main/files';

/** The accounts whose tabs could not be read when the window asked. What it says from then on lacks them. */
const missed = new Set<string>();

/** Keeps what the window says of an account's open projects, so that no crash can take it. */
export async function keepTabs(accountId: string, text: string): Promise<void> {
  if (missed.delete(accountId) && (await readText(tabsFile(accountId))) !== null) await setAside(tabsFile(accountId));
  await writeWhole(tabsFile(accountId), text);
}

/** What was kept last; null when there is nothing to be read. */
export async function keptTabs(accountId: string): Promise<string | null> {
  try {
    return await readText(tabsFile(accountId));
  } catch {
    missed.add(accountId);
    return null;
  }
}

function tabsFile(accountId: string): string {
  return userDataPath('workspaces', accountId, 'open-tabs.json');
}
