import { appVersion } from '../shell/app-version';
import { registerUserMenuItem } from '../shell/chrome/user-menu';
import { registerCommand } from '../shell/keys/commands';
import { registerAboutRow } from '../shell/settings/about-page';
import { initUpdateUi } from './dialog/update-dialog';
import { checkForUpdatesManually, fillCheckRow } from './manual-checks';
import { publishUpdates } from './window-objects';

/** Tells the user of new versions, and brings them. */
export function startUpdates(): void {
  registerCommand({ id: 'check-update', label: '检查更新', icon: 'refresh', run: checkForUpdatesManually });
  registerUserMenuItem({ command: 'check-update', section: 'list', after: 'versions', hint: `v${appVersion()}` });
  registerAboutRow(fillCheckRow);
  publishUpdates();
  initUpdateUi();
}
