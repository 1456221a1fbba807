import { asRecord, isRecord, parseJSON } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import { request, tell } from '../../desktop/seam';
import { logBoot } from '../../shell/boot-log';
import { account } from '../../shell/session';
import { changeTabs, type ProjectTab, tabList } from './tab-list';

/**
 * Keeps the signed-in account's tabs for its next sign-in. The page's own storage reaches the disk only seconds
 * later, and a crash would take the last tabs with it; so the main process keeps them as well.
 */
export function persistProjectTabs(): void {
  const accountId = account()?.id;
  if (!accountId) return;
  const { projectTabs, currentProject } = tabList();
  const tabs = projectTabs.map(({ id, name, path, createdAt, lastOpened }) => ({
    id,
    name,
    path,
    createdAt,
    lastOpened,
  }));
  const text = JSON.stringify({ tabs, activeTabId: currentProject?.id ?? null, storedAt: Date.now() });
  tell('project:keepTabs', { accountId, text });
  try {
    localStorage.setItem(projectTabsStorageKey(accountId), text);
  } catch (failure) {
    logBoot(`WARN: ${projectTabsStorageKey(accountId)}: ${failure}`);
  }
}

/** Puts the account's stored tabs into the strip. Answers the one that was open; undefined without any. */
export async function restoreProjectTabs(): Promise<ProjectTab | undefined> {
  changeTabs({ projectTabs: [], currentProject: null });
  const accountId = account()?.id;
  if (!accountId) return undefined;
  const kept = await request('project:keptTabs', accountId).catch((failure) => {
    logBoot(`WARN: project:keptTabs: ${failure}`);
    return null;
  });
  const stored = localStorage.getItem(projectTabsStorageKey(accountId));
  const { tabs, activeTabId } = newest(asRecord(parseJSON(stored)), asRecord(parseJSON(kept)));
  const projectTabs = (Array.isArray(tabs) ? tabs : []).flatMap(tabOf);
  changeTabs({ projectTabs });
  return projectTabs.find(({ id }) => id === activeTabId) ?? projectTabs[0];
}

function projectTabsStorageKey(accountId: string): string {
  return `vd_project_tabs_v1:${accountId}`;
}

/** The page's own entry counts, unless it is missing or known to be older. */
function newest(stored: Record<string, unknown>, kept: Record<string, unknown>): Record<string, unknown> {
  if (!stored.tabs) return kept;
  return Number(kept.storedAt) > Number(stored.storedAt) ? kept : stored;
}

function tabOf(value: unknown): ProjectTab[] {
  if (!isRecord(value)) return [];
  const { id, name, path, createdAt, lastOpened }: Partial<Record<keyof ProjectRecord, unknown>> = value;
  if (typeof id !== 'string' || typeof name !== 'string' || typeof path !== 'string') return [];
  if (!id || !name || !path) return [];
  const time = (stored: unknown) => (typeof stored === 'number' ? stored : Date.now());
  return [{ id, name, path, createdAt: time(createdAt), lastOpened: time(lastOpened), dirty: false }];
}
