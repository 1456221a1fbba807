import { registerUserMenuItem } from '../../shell/chrome/user-menu';
import { registerCommand } from '../../shell/keys/commands';
import { openExportDialog } from './export-dialog';

/** Lets the user export the canvas from the user menu. */
export function startExport(): void {
  registerCommand({ id: 'export', label: '导出画布', menuLabel: '导出画布…', icon: 'export', run: openExportDialog });
  registerUserMenuItem({ command: 'export', section: 'list', before: 'help' });
}
