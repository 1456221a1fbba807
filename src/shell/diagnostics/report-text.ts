/*
 * Words a diagnostics report in two ways: as separate fields for the log page and as one plain
 * text for the clipboard. Both share the fallback texts, the application's own version and the
 * test for software rendering, so they agree on the same report. Only the plain text can be made
 * without a report.
 */
import type { DiagnosticsReport } from '../../contract/diagnostics';
import { appVersion } from '../app-version';

/** What the log page shows of a report. */
export interface LogView {
  version: string;
  renderer: string;
  runtime: string;
  boot: string;
  /** How much of the boot log is shown. */
  bootState: string;
  crash: string;
}

const NO_BOOT_LOG = '暂无启动日志';
const NO_CRASH_LOG = '暂无错误日志';

export function isSoftwareRendered(report: DiagnosticsReport | null): boolean {
  // A missing report, missing health or missing flag all count as hardware rendering.
  return report?.health?.safeRenderMode === true;
}

export function logView(report: DiagnosticsReport): LogView {
  const { version, shell, arch } = report.environment;
  // The fallback goes in first and is compared again for bootState, as an empty log would
  // otherwise count as one line. A log with two line breaks gives 3.
  const boot = report.boot || NO_BOOT_LOG;
  return {
    version: `v${version || appVersion()}`,
    renderer: isSoftwareRendered(report) ? '软件渲染' : '硬件加速',
    runtime: [shell && `Electron ${shell}`, arch].filter(Boolean).join(' / '),
    boot,
    bootState: boot === NO_BOOT_LOG ? '暂无记录' : `最近 ${boot.split('\n').length} 行`,
    crash: report.crash || NO_CRASH_LOG,
  };
}

/** All that the application says about itself as one text, for whoever helps the user. */
export function reportText(report: DiagnosticsReport | null): string {
  // A null report leaves every name undefined. The defaults keep that word out of the text;
  // platform and arch need none, as empty parts are filtered out before joining.
  const { version, shell = '', browser = '', scriptRuntime = '', platform, arch } = report?.environment ?? {};
  return [
    'VIRDA Studio 诊断信息',
    `Version: ${version || appVersion()}`,
    `Electron: ${shell}`,
    `Chromium: ${browser}`,
    `Node.js: ${scriptRuntime}`,
    `Platform: ${[platform, arch].filter(Boolean).join(' ')}`,
    `Renderer: ${isSoftwareRendered(report) ? 'software' : 'hardware'}`,
    '',
    '--- 启动日志 ---',
    report?.boot || NO_BOOT_LOG,
    '',
    '--- 错误日志 ---',
    report?.crash || NO_CRASH_LOG,
  ].join('\n');
}
