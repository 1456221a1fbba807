import { safeStorage } from 'electron';
import type { EngineConfigs } from '../../contract/engines';
import type { Outcome } from '../../contract/outcome';
import { failureText, isRecord, parseJSON } from '../../contract/plain';
import { fileFailureText } from '../../desktop/main/disk-troubles';
import { moveFile, setAside } from '../../desktop/main/durable-files';
import { readText, readTextNow, userDataPath, writeWhole } from '../../desktop/main/files';
import { rememberSecrets } from './redaction';

/*
 * Electron 46 has the asynchronous half of `safeStorage` only, which reads what is written here. Whoever moves there gives
 * `loadEngineSecretsNow` up first: its callers have to wait for the keys.
 */

/** Why nothing is stored then. */
export const NO_ENCRYPTION = '系统加密不可用，现在填写的密钥只保留到关闭应用';

/**
 * There are stored settings, and the window has been answered none: they could not be read when it asked.
 * What it saves from then on lacks them.
 */
let missed = false;

/** The stored engine settings; null when there are none, or none that can be read now. Never fails. */
export async function loadEngineSecrets(): Promise<EngineConfigs | null> {
  try {
    return taken(readStored(await readText(secretsPath())));
  } catch (failure) {
    return notTaken(failure);
  }
}

/**
 * The stored engine settings for whoever cannot wait until another program lets go of the file; null when there are none,
 * or none that can be read now. Never fails.
 */
export function loadEngineSecretsNow(): EngineConfigs | null {
  try {
    return taken(readStored(readTextNow(secretsPath())));
  } catch (failure) {
    return notTaken(failure);
  }
}

function taken(stored: EngineConfigs | null): EngineConfigs | null {
  missed = false;
  rememberSecrets(stored);
  return stored;
}

function notTaken(failure: unknown): null {
  missed = true;
  console.warn('[secrets] load failed', failureText(failure));
  return null;
}

/** Whether the last load found stored settings that it could not read. */
export function hasMissedSecrets(): boolean {
  return missed;
}

/** Stores the settings of all engines, encrypted, and answers what is stored then. Never fails. */
export async function saveEngineSecrets(configs: EngineConfigs): Promise<Outcome<{ stored: EngineConfigs }>> {
  rememberSecrets(configs);
  if (!canEncrypt()) return { ok: false, msg: NO_ENCRYPTION };
  try {
    const before = await readAgain();
    const stored = missed && before ? withMissed(before, configs) : configs;
    const data = safeStorage.encryptString(JSON.stringify(stored)).toString('base64');
    const write = () => writeWhole(secretsPath(), JSON.stringify({ version: 1, data }));
    if (before) await write();
    else await keepingUnreadable(write);
    return { ok: true, stored };
  } catch (failure) {
    console.warn('[secrets] save failed', failureText(failure));
    return { ok: false, msg: `引擎设置没有写入磁盘（${fileFailureText(failure)}），现在填写的密钥只保留到关闭应用` };
  }
}

function secretsPath(): string {
  return userDataPath('engines.enc.json');
}

/** On Linux the platform also "encrypts" where there is no keyring, with a password that everybody knows. */
export function canEncrypt(): boolean {
  if (!safeStorage.isEncryptionAvailable()) return false;
  return process.platform !== 'linux' || safeStorage.getSelectedStorageBackend() !== 'basic_text';
}

/** What the file holds; null when there is none. */
function readStored(text: string | null): EngineConfigs | null {
  if (text === null) return null;
  if (!canEncrypt()) throw new Error('the system offers no encryption now');
  // The parser's own message would quote the text, and with it a key.
  const record = parseJSON(text);
  if (!isRecord(record) || typeof record.data !== 'string') throw new Error('the file is damaged');
  const configs = parseJSON(safeStorage.decryptString(Buffer.from(record.data, 'base64')));
  if (!isRecord(configs)) throw new Error('the decrypted text is not a record');
  return configs as EngineConfigs;
}

/** What the file holds, if anything; null when that cannot be understood even now. Fails while another program holds it. */
async function readAgain(): Promise<EngineConfigs | null> {
  const text = await readText(secretsPath());
  try {
    return readStored(text) ?? {};
  } catch {
    return null;
  }
}

/** The unreadable file keeps its keys under another name, and under its own when nothing takes its place. */
async function keepingUnreadable(write: () => Promise<void>): Promise<void> {
  const kept = await setAside(secretsPath());
  try {
    await write();
  } catch (failure) {
    await moveFile(kept, secretsPath());
    throw failure;
  }
}

/** The window's settings over those that it never got. There, an empty field only says that it got nothing. */
function withMissed(stored: EngineConfigs, configs: EngineConfigs): EngineConfigs {
  const merged: EngineConfigs = { ...stored, ...configs };
  for (const [id, config] of Object.entries(configs)) {
    const before = stored[id];
    if (!before) continue;
    merged[id] = { ...before, ...Object.fromEntries(Object.entries(config).filter(([, value]) => value)) };
  }
  return merged;
}
