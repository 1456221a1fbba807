import { createHash, randomUUID } from 'node:crypto';
import { asRecord, failureText, isRecord } from '../../contract/plain';
import { changeJSON, readJSON, readText, userDataPath, writeWhole } from '../../desktop/main/files';
import { appendLogLine } from '../../shell/main/logs';

/** What is remembered from one start to the next. */
interface UpdateRecord {
  lastCheck: number;
  skippedVersion: string;
  downloadedVersion: string;
  downloadedPath: string;
  /** An installer was started for it, and nobody knows yet how that went. */
  pendingInstallVersion: string;
  lastInstallError: string;
  failedInstallVersion: string;
  installedVersion: string;
}

const recordPath = () => userDataPath('update-state.json');

/** Texts and numbers that are not there, or are none, are empty. */
export async function readStateFile(): Promise<UpdateRecord> {
  const stored = asRecord(await readJSON(recordPath()));
  const text = (key: keyof UpdateRecord) => (typeof stored[key] === 'string' ? stored[key] : '');
  return {
    lastCheck: typeof stored.lastCheck === 'number' ? stored.lastCheck : 0,
    skippedVersion: text('skippedVersion'),
    downloadedVersion: text('downloadedVersion'),
    downloadedPath: text('downloadedPath'),
    pendingInstallVersion: text('pendingInstallVersion'),
    lastInstallError: text('lastInstallError'),
    failedInstallVersion: text('failedInstallVersion'),
    installedVersion: text('installedVersion'),
  };
}

/** Changes these fields only. What cannot be written is not remembered, and disturbs nothing else. */
export async function writeStateFile(patch: Partial<UpdateRecord>): Promise<void> {
  const change = (stored = {}) => ({ ...stored, ...patch });
  await changeJSON(recordPath(), isRecord, change).catch(tellFailure);
}

/** Adds a line to the update log. */
export function logUpdate(line: string): void {
  appendLogLine(userDataPath('update-install.log'), `${new Date().toLocaleString('zh-CN')}  ${line}`);
}

/**
 * By this id the update server counts installations. It is random, and says nothing of a person, an account or a computer.
 */
export async function getAnonymousCid(): Promise<string> {
  const path = userDataPath('vd-cid.txt');
  const known = (await readText(path).catch(() => ''))?.trim().toLowerCase() ?? '';
  if (/^[0-9a-f]{16}$/.test(known)) return known;
  const id = createHash('sha256').update(randomUUID()).digest('hex').slice(0, 16);
  await writeWhole(path, `${id}\n`).catch(tellFailure);
  return id;
}

export function tellFailure(failure: unknown): void {
  console.warn(`[update] ${failureText(failure)}`);
}
