import { nodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { followView } from '../../canvas/stage/view/view';
import { runningJobs } from '../../shell/lasting-work';
import { prefetchProjectState } from '../canvas/loading';
import { projectTab, tabList } from './tab-list';

const DELAY = 1100;
const PAUSE = 220;
const MOST_PROJECTS = 3;
/** With so many nodes on the canvas, its own pictures have the disk to themselves. */
const MANY_NODES = 40;

let projectPrefetchTimer: ReturnType<typeof setTimeout> | undefined;
let isViewMoving = false;

export function startPrefetching(): void {
  followView('preview', () => {
    isViewMoving = true;
  });
  followView('settled', () => {
    isViewMoving = false;
  });
}

/** Reads the first projects that are not open into memory, once the window has a quiet moment. */
export function scheduleInactiveProjectPrefetch(): void {
  clearTimeout(projectPrefetchTimer);
  projectPrefetchTimer = setTimeout(prefetchInactiveProjects, DELAY);
}

async function prefetchInactiveProjects(): Promise<void> {
  const isActive = (projectId: string) => tabList().currentProject?.id === projectId;
  const candidates = tabList().projectTabs.filter(({ id }) => !isActive(id));
  for (const { id } of candidates.slice(0, MOST_PROJECTS)) {
    const tab = projectTab(id);
    if (!tab || isActive(id)) continue;
    // The next switch tries again.
    if (document.hidden || runningJobs(projectScope()) > 0 || nodes.length >= MANY_NODES) return;
    if (isViewMoving) {
      scheduleInactiveProjectPrefetch();
      return;
    }
    await prefetchProjectState(tab).catch((failure) => console.warn('[projects] not read ahead', failure));
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
}
