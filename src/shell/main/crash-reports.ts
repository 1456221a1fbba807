import { rm } from 'node:fs/promises';
import type { ErrorEvent } from '@sentry/electron/main';
import type { App } from 'electron';
import { asRecord, failureText, isRecord } from '../../contract/plain';
import { readJSON, userDataPath, writeJSON } from '../../desktop/main/files';
import { readConfiguration } from './configuration';
import { redactRecord } from './redaction';

/**
 * Parts of the client that stay off. The page gets no second preload script. Memory dumps can hold keys, and
 * nothing can take them out again.
 */
const UNWANTED = ['PreloadInjection', 'SentryMinidump', 'ElectronMinidump'];

let started: Promise<{ enabled: boolean }> | undefined;

/** Starts the crash reports when the application's configuration has an address for them. Never fails. */
export function init(app: Pick<App, 'getVersion'>): Promise<{ enabled: boolean }> {
  started ??= start(app.getVersion());
  return started;
}

/** Where crash reports go; null when they are switched off or the address is not one. */
export function reportAddress(config: unknown): string | null {
  if (!isRecord(config) || config.telemetry === false || typeof config.crashReportAddress !== 'string') return null;
  const address = config.crashReportAddress.trim();
  return /^https:\/\/[^@]+@[^/]+\/\d+$/.test(address) ? address : null;
}

/** The report without secrets and without names of the user's own; null, which drops it, when that fails. */
export function scrub(report: ErrorEvent): ErrorEvent | null {
  try {
    // The client's own working data is never sent, and does not always fit into JSON.
    const { sdkProcessingMetadata, ...sent } = report;
    return { ...redactRecord(sent), sdkProcessingMetadata };
  } catch (failure) {
    console.warn(`[crash reports] ${failureText(failure)}`);
    return null;
  }
}

/**
 * Whether the user has said in the configuration that no reports are wanted. That file goes when the program is removed;
 * what was said to an earlier version still holds.
 */
export async function areUnwanted(config: unknown, version: string): Promise<boolean> {
  const path = userDataPath('crash-reports-off.json');
  const { since } = asRecord(await readJSON(path));
  if (asRecord(config).telemetry === false) {
    if (since !== version) await writeJSON(path, { since: version });
    return true;
  }
  if (since === version) await rm(path, { force: true });
  return since !== undefined && since !== version;
}

async function start(version: string): Promise<{ enabled: boolean }> {
  try {
    const config = await readConfiguration();
    const address = reportAddress(config);
    if ((await areUnwanted(config, version)) || !address) return { enabled: false };
    const client = await import('@sentry/electron/main');
    client.init({
      dsn: address,
      release: `virda-studio@${version}`,
      environment: 'production',
      sampleRate: 1,
      attachStacktrace: true,
      beforeSend: scrub,
      // Otherwise each request of the main process gets a mark, also those to AI services.
      tracePropagationTargets: [],
      ipcMode: client.IPCMode.Classic,
      integrations: (usual) => usual.filter(({ name }) => !UNWANTED.includes(name)),
    });
    return { enabled: true };
  } catch (failure) {
    console.warn(`[crash reports] ${failureText(failure)}`);
    return { enabled: false };
  }
}
