/*
 * Connects the quick start to the page: it is published, offered as a command and in the user
 * menu, and tied to window events that may show, pause or place its card.
 */
import { registerUserMenuItem } from '../../shell/chrome/user-menu';
import { registerCommand } from '../../shell/keys/commands';
import { publish } from '../../shell/publishing';
import { tabList } from '../../storage/projects/tab-list';
import { getState, maybeAutoShow, pause, placeCard, reset, resume, start } from './quick-start';

const OBJECTS = { VDQuickStart: { start, resume, pause, reset, getState } };

declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
}

/** Leads newcomers to their first rendering. */
export function startQuickStart(): void {
  publish(OBJECTS);
  registerCommand({
    id: 'quickstart',
    label: '快速上手',
    icon: 'target',
    run: start,
  });
  registerUserMenuItem({ command: 'quickstart', section: 'list', hint: 'β' });
  for (const news of ['project-opened', 'project-ready']) addEventListener(news, maybeAutoShow);
  // Whoever closes the last project has done with it for now.
  addEventListener('project-closed', () => {
    // Only a run that is being shown is put off; `new`, `paused` and `done` stay as they are.
    if (getState().status === 'active' && tabList().projectTabs.length === 0) pause();
  });
  addEventListener('resize', placeCard);
  // Tried once right away as well, since a project may have been opened before the listeners were
  // there.
  maybeAutoShow();
}
