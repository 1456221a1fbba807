import { html } from 'lit-html';
import { isEditableActiveElement } from '../../canvas/engine/input/input';
import { guarded } from '../../shell/guarded';
import { $ } from '../../shell/page-elements';
import { registerShortcut } from '../../shell/settings/shortcuts';
import { closeProjectTab } from './closing';
import { activateProjectTab } from './opening';
import { openRenameProject } from './renaming';
import { tabList } from './tab-list';

/** Ctrl+Tab, Ctrl+Shift+Tab, Ctrl+W and F2 work wherever the focus is, as long as the strip itself can be used. */
export function startTabKeys(): void {
  addEventListener('keydown', (event) => {
    if (event.defaultPrevented || !stripHasKeys()) return;
    const run = actionOf(event);
    if (!run) return;
    event.preventDefault();
    void guarded(run);
  });
  registerShortcut({ place: 3, action: '切换项目标签', keys: html`<kbd>Ctrl</kbd>+<kbd>Tab</kbd>` });
  registerShortcut({ place: 4, action: '关闭项目标签', keys: html`<kbd>Ctrl</kbd>+<kbd>W</kbd>` });
  registerShortcut({ place: 5, action: '重命名当前项目', keys: html`<kbd>F2</kbd>` });
}

/** Not on the screens before the app, and not behind a dialog. */
function stripHasKeys(): boolean {
  const strip = $('project-tabs');
  return strip !== null && strip.closest('.hidden, [inert]') === null;
}

function actionOf({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): (() => unknown) | null {
  const { projectTabs, currentProject, switchingProjectTabId } = tabList();
  const isCommand = ctrlKey || metaKey;
  if (key === 'Tab' && isCommand && projectTabs.length > 1) {
    // A second press goes on from the tab that the first has asked for.
    const from = projectTabs.findIndex(({ id }) => id === (switchingProjectTabId ?? currentProject?.id));
    const next = projectTabs.at((Math.max(from, 0) + (shiftKey ? -1 : 1)) % projectTabs.length);
    return () => next && activateProjectTab(next.id);
  }
  if (!currentProject) return null;
  if (key.toLowerCase() === 'w' && isCommand && !shiftKey) return () => closeProjectTab(currentProject.id);
  if (key === 'F2' && !isCommand && !altKey && !isEditableActiveElement()) return () => openRenameProject();
  return null;
}
