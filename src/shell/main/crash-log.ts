import { app } from 'electron';
import { failureText, isRecord } from '../../contract/plain';
import { userDataPath } from '../../desktop/main/files';
import { appendLogLine } from './logs';
import { redactRecord } from './redaction';
import { recordGpuProcessFailure, safeRenderMode } from './runtime-health';

type CrashKind = 'child-process-gone' | 'render-process-gone' | 'uncaughtException' | 'unhandledRejection';

/**
 * Writes every process that ends abnormally, and every failure that nobody caught, to the crash log.
 * The main process goes on running after a failure of its own.
 */
export function installCrashHooks(): void {
  app.on('child-process-gone', (_event, details) => {
    appendRuntimeCrash('child-process-gone', details);
    recordGpuProcessFailure(details);
  });
  app.on('render-process-gone', (_event, _page, details) => appendRuntimeCrash('render-process-gone', details));
  process.on('uncaughtException', (failure) => appendRuntimeCrash('uncaughtException', messageAndStack(failure)));
  process.on('unhandledRejection', (reason) => appendRuntimeCrash('unhandledRejection', messageAndStack(reason)));
  // Whoever reads what this process says can go before it, as a closed terminal does. To report that there would fail
  // again, and so on without end.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
}

/** Adds one line to the crash log; never fails. */
export function appendRuntimeCrash(kind: CrashKind, detail: object): void {
  try {
    const line = JSON.stringify({
      time: new Date().toISOString(),
      kind,
      detail: redactRecord(detail),
      shell: process.versions.electron,
      browser: process.versions.chrome,
      safeRenderMode: safeRenderMode(),
    });
    console.error(`[crash] ${line}`);
    appendLogLine(userDataPath('runtime-crash.log'), line);
  } catch (failure) {
    console.warn(`[crash] ${failureText(failure)}`);
  }
}

function messageAndStack(failure: unknown): { message: string; stack?: unknown } {
  if (!isRecord(failure)) return { message: String(failure) };
  return { message: failureText(failure, String(failure)), stack: failure.stack };
}
