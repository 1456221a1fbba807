import { registerSettingsPage } from '../settings/pages';
import { renderLogPage } from './log-page';
import { renderPerformancePage } from './performance-page';
import { startRuntimeHud } from './runtime-hud';

/** Adds the pages about performance and logs to the settings, and the panel of live figures. */
export function startDiagnostics(): void {
  registerSettingsPage({ id: 'perf', section: 'system', label: '性能', render: renderPerformancePage });
  registerSettingsPage({ id: 'log', section: 'system', label: '日志', render: renderLogPage });
  startRuntimeHud();
}
