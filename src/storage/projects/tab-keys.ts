/*
 * Puts switching, closing and renaming of project tabs on the keyboard. The conditions and the
 * handlers ask `tabList()` anew whenever they are called, so the commands hold no tab of their own
 * and need no second registration when the tabs change. Switching, closing and renaming themselves
 * are left to the imported functions.
 */
import { registerCommand } from '../../shell/keys/commands';
import { registerShortcut } from '../../shell/settings/shortcuts';
import { closeProjectTab } from './closing';
import { activateProjectTab, comingTabId } from './open-project';
import { openRenameProject } from './renaming';
import { tabList } from './tab-list';

const hasProject = () => tabList().currentProject !== null;
const hasOthers = () => tabList().projectTabs.length > 1;

/** Ctrl+Tab, Ctrl+Shift+Tab and Ctrl+W work in typing fields, too. */
export function startTabKeys(): void {
  registerCommand({
    id: 'next-tab',
    label: '切换项目标签',
    keys: ['Ctrl+Tab', 'Meta+Tab'],
    reach: 'fields',
    when: hasOthers,
    run: () => activateNeighbour(1),
  });
  registerCommand({
    id: 'previous-tab',
    label: '切换到上一个项目标签',
    keys: ['Ctrl+Shift+Tab', 'Meta+Shift+Tab'],
    reach: 'fields',
    when: hasOthers,
    run: () => activateNeighbour(-1),
  });
  registerCommand({
    id: 'close-tab',
    label: '关闭项目标签',
    keys: ['Ctrl+W', 'Meta+W'],
    reach: 'fields',
    once: true,
    when: hasProject,
    run: closeCurrentTab,
  });
  registerCommand({
    id: 'rename-project',
    label: '重命名当前项目',
    keys: ['F2'],
    once: true,
    when: hasProject,
    run: () => openRenameProject(),
  });
  registerShortcut({ command: 'next-tab', section: 'projects' });
  registerShortcut({ command: 'close-tab', section: 'projects' });
  registerShortcut({ command: 'rename-project', section: 'projects' });
}

function closeCurrentTab(): unknown {
  const { currentProject } = tabList();
  return currentProject && closeProjectTab(currentProject.id);
}

/** Each press goes on from the tab that the one before has asked for. */
function activateNeighbour(step: 1 | -1): unknown {
  const { projectTabs } = tabList();
  const wanted = comingTabId();
  const from = projectTabs.findIndex(({ id }) => id === wanted);
  // A wanted tab that is not in the list counts as the first. With four tabs, 3 + 1 gives 4 % 4 =
  // 0, the first again, and 0 - 1 gives -1, which `at` reads as the last. An empty list makes the
  // index NaN and `next` undefined.
  const next = projectTabs.at((Math.max(from, 0) + step) % projectTabs.length);
  return next && activateProjectTab(next.id);
}
