import { followersOf } from '../../contract/followers';
import type { ProjectRecord } from '../../contract/projects';

/** An open project as its tab shows it. */
export interface ProjectTab extends ProjectRecord {
  /** Whether it has unsaved changes; never stored. */
  dirty: boolean;
}

interface TabList {
  /** In the order of the strip. No two of them have the same id or the same folder. */
  projectTabs: readonly ProjectTab[];
  /** The open project: the very record that the canvas holds. */
  currentProject: ProjectTab | null;
  /** The tab that is being switched to. */
  switchingProjectTabId: string | null;
}

let list: TabList = { projectTabs: [], currentProject: null, switchingProjectTabId: null };

const followers = followersOf('the project tabs');

export function tabList(): Readonly<TabList> {
  return list;
}

export function projectTab(projectId: string | null | undefined): ProjectTab | undefined {
  return list.projectTabs.find(({ id }) => id === projectId);
}

export function changeTabs(change: Partial<TabList>): void {
  list = { ...list, ...change };
  followers.tell();
}

/** Changes what one tab says of its project; the open project's own record follows. */
export function changeTab(projectId: string | undefined, change: Partial<Pick<ProjectTab, 'name' | 'dirty'>>): void {
  for (const record of [projectTab(projectId), list.currentProject]) {
    if (record && record.id === projectId) Object.assign(record, change);
  }
  changeTabs({});
}

/** Puts one tab in the place of another; those between move up by one. */
export function moveTab(projectId: string, targetId: string): void {
  const [tab, target] = [projectTab(projectId), projectTab(targetId)];
  if (!tab || !target) return;
  const place = list.projectTabs.indexOf(target);
  changeTabs({ projectTabs: list.projectTabs.filter((other) => other !== tab).toSpliced(place, 0, tab) });
}

/** `run` is called after every change of the tabs. */
export const followTabs = followers.follow;

/** The names of the projects with unsaved changes. The open one may have lost its tab to another project in its folder. */
export function dirtyProjectNames(): string[] {
  return [list.currentProject, ...list.projectTabs].flatMap((project) => (project?.dirty ? project.name : []));
}
