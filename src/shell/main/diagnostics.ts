/*
 * Answers two requests about the state of the application: a report made of the ends of two logs,
 * the last health record and the versions in use, and the opening of the folder that holds those
 * files. Both find their files through userDataPath.
 */
import { app, shell } from 'electron';
import type { DiagnosticsReport } from '../../contract/diagnostics';
import type { Outcome } from '../../contract/outcome';
import { failureText, isRecord } from '../../contract/plain';
import { readJSON, userDataPath } from '../../desktop/main/files';
import { readDiagnosticTail } from './logs';

/**
 * An empty log gets a placeholder sentence, and a health file that holds no record becomes null,
 * so neither makes the report fail.
 */
export async function readDiagnostics(): Promise<DiagnosticsReport> {
  const health = await readJSON(userDataPath('runtime-health.json'));
  const { electron, chrome, node } = process.versions;
  return {
    ok: true,
    boot: readDiagnosticTail(userDataPath('vd-boot.log')) || '暂无启动日志',
    crash: readDiagnosticTail(userDataPath('runtime-crash.log')) || '暂无错误日志',
    health: isRecord(health) ? health : null,
    environment: {
      version: app.getVersion(),
      shell: electron,
      browser: chrome,
      scriptRuntime: node,
      platform: process.platform,
      arch: process.arch,
    },
  };
}

/** Opens the folder with the logs in the system's file manager, which tells of a failure in either of two ways. */
export async function openDataFolder(): Promise<Outcome> {
  try {
    // openPath resolves to an empty text on success and to the error message otherwise, so a
    // non-empty text is the failure.
    const msg = await shell.openPath(userDataPath());
    return msg ? { ok: false, msg } : { ok: true };
  } catch (failure) {
    return { ok: false, msg: failureText(failure) };
  }
}
