import { registerUserMenuItem } from '../../shell/chrome/user-menu';
import { openExportDialog } from './export-dialog';

/** Lets the user export the canvas from the user menu. */
export function startExport(): void {
  registerUserMenuItem({ id: 'um-export', place: 10, icon: 'export', label: '导出画布…', run: openExportDialog });
}
