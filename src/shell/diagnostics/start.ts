import { registerSettingsPage } from '../settings/pages';
import { renderLogPage } from './log-page';
import { renderPerformancePage } from './performance-page';
import { startRuntimeHud } from './runtime-hud';

/** Adds the pages about performance and logs to the settings, and the panel of live figures. */
export function startDiagnostics(): void {
  registerSettingsPage({ id: 'perf', place: 5, label: '性能', render: renderPerformancePage });
  registerSettingsPage({ id: 'log', place: 7, label: '日志', render: renderLogPage });
  startRuntimeHud();
}
