import './project-tab.css';
import { html, nothing, render } from 'lit-html';
import { isRecord } from '../contract/plain';
import type { ProjectRecord } from '../contract/projects';
import { part } from '../shell/page-elements';

/** The open project as the strip shows it. */
export interface ProjectTab extends ProjectRecord {
  /** Whether the canvas has unsaved changes; never stored. */
  dirty: boolean;
}

/** Draws the strip: one tab for the open project, or none. */
export function showProjectTab(tab: ProjectTab | null, isLoading = false): void {
  const classes = ['project-tab', 'active', ...(isLoading ? ['loading'] : []), ...(tab?.dirty ? ['dirty'] : [])];
  render(
    tab
      ? html`<div class=${classes.join(' ')} role="tab" aria-selected="true" title=${tab.path}>
          <span class="name">${tab.name}</span>
          ${tab.dirty ? html`<span class="dot" role="img" aria-label="有未保存更改" title="有未保存更改"></span>` : nothing}
        </div>`
      : nothing,
    part('project-tabs', HTMLElement),
  );
}

/** Keeps the open project for the account's next sign-in. */
export function storeProjectTab(accountId: string, { id, name, path, createdAt, lastOpened }: ProjectTab): void {
  const stored = { tabs: [{ id, name, path, createdAt, lastOpened }], activeTabId: id };
  localStorage.setItem(projectTabsStorageKey(accountId), JSON.stringify(stored));
}

/** The project that the account had open last; null when nothing usable is stored. */
export function storedProjectTab(accountId: string): ProjectRecord | null {
  const stored = parsed(localStorage.getItem(projectTabsStorageKey(accountId)));
  const tabs = (Array.isArray(stored.tabs) ? stored.tabs : []).flatMap(projectOf);
  return tabs.find((tab) => tab.id === stored.activeTabId) ?? tabs[0] ?? null;
}

function projectTabsStorageKey(accountId: string): string {
  return `vd_project_tabs_v1:${accountId}`;
}

function parsed(text: string | null): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text ?? '');
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

function projectOf(value: unknown): ProjectRecord[] {
  if (!isRecord(value)) return [];
  const { id, name, path, createdAt, lastOpened } = value;
  if (typeof id !== 'string' || typeof name !== 'string' || typeof path !== 'string' || !id || !name || !path)
    return [];
  const time = (stored: unknown) => (typeof stored === 'number' ? stored : Date.now());
  return [{ id, name, path, createdAt: time(createdAt), lastOpened: time(lastOpened) }];
}
