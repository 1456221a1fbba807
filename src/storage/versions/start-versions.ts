import { registerRailButton } from '../../shell/chrome/rail';
import { registerUserMenuItem } from '../../shell/chrome/user-menu';
import { registerCommand } from '../../shell/keys/commands';
import { openVersionHistory } from './version-history';

/** Puts the version history on the tool rail and into the user menu. */
export function startVersions(): void {
  registerCommand({
    id: 'versions',
    label: '版本历史',
    menuLabel: '版本历史…',
    icon: 'versions',
    run: openVersionHistory,
  });
  registerRailButton({ command: 'versions', section: 'view', before: 'fit' });
  registerUserMenuItem({ command: 'versions', section: 'list' });
}
