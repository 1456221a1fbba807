import { registerRailButton } from '../../shell/chrome/rail';
import { registerUserMenuItem } from '../../shell/chrome/user-menu';
import { openVersionHistory } from './version-history';

/** Puts the version history on the tool rail and into the user menu. */
export function startVersions(): void {
  registerRailButton({ id: 'versions', place: 40, tip: '版本历史', icon: 'versions', run: openVersionHistory });
  registerUserMenuItem({
    id: 'um-versions',
    place: 13,
    icon: 'versions',
    label: '版本历史…',
    run: openVersionHistory,
  });
}
