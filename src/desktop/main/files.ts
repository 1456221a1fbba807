import { chmodSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { app } from 'electron';
import { parseJSON } from '../../contract/plain';
import { turnsByKey } from '../../contract/turns';
import { isMissing, patiently } from './disk-troubles';
import { countDiskWork } from './disk-work';
import { setAside } from './durable-files';
import { replaceWhole } from './whole-files';

/*
 * The small files of the application's own are read and written at once. Only while another program holds one, whoever
 * wants it waits, and the window is served meanwhile.
 */

const turns = turnsByKey();

/** Each change of a file comes after the one before. The application does not end on the way. */
function inTurn(path: string, change: () => Promise<void>): Promise<void> {
  return countDiskWork(turns.inTurn(path, change));
}

/** The path of a file or folder in the user-data folder. */
export function userDataPath(...parts: string[]): string {
  return join(app.getPath('userData'), ...parts);
}

/** Other users of the computer have no business in the user data: accounts, sessions and the list of projects lie there. */
export function closeUserData(): void {
  mkdirSync(userDataPath(), { recursive: true });
  chmodSync(userDataPath(), 0o700);
}

/** The path of a file or folder that belongs to the application itself. */
export function applicationPath(...parts: string[]): string {
  return join(app.getAppPath(), ...parts);
}

/** A JSON file's content; `fallback` when it cannot be had, whatever the reason. Whoever writes it back uses `changeJSON`. */
export async function readJSON(path: string, fallback: unknown = null): Promise<unknown> {
  try {
    return parseJSON(await readText(path)) ?? fallback;
  } catch {
    return fallback;
  }
}

/**
 * Changes what a JSON file holds; `change` gets undefined where there is no file, and answers undefined when there is
 * nothing to write. A file that holds nothing of the kind is kept aside. One that cannot be read now, because another
 * program holds it, stays as it is, and this fails.
 */
export function changeJSON<Content>(
  path: string,
  isOfKind: (content: unknown) => content is Content,
  change: (content?: Content) => Content | undefined,
): Promise<void> {
  return inTurn(path, async () => {
    const text = await readText(path);
    const content = parseJSON(text);
    const isSound = isOfKind(content);
    const changed = change(isSound ? content : undefined);
    if (changed === undefined) return;
    if (text !== null && !isSound) await setAside(path);
    await replace(path, asJSON(changed));
  });
}

/** Writes a JSON file whole, indented by two spaces. The new text replaces the old in one step. */
export function writeJSON(path: string, value: unknown): Promise<void> {
  return writeWhole(path, asJSON(value));
}

/**
 * Writes a file of text or bytes whole. The new content replaces the old in one step, and only this user of the computer
 * can read it.
 */
export function writeWhole(path: string, content: string | Uint8Array): Promise<void> {
  return inTurn(path, () => replace(path, content));
}

/** A file's text; null when there is no such file. */
export function readText(path: string): Promise<string | null> {
  return patiently(() => readTextNow(path));
}

/** A file's text for whoever cannot wait; null when there is no such file. Fails when another program holds it now. */
export function readTextNow(path: string): string | null {
  try {
    return readFileSync(path, 'utf8');
  } catch (failure) {
    if (isMissing(failure)) return null;
    throw failure;
  }
}

function asJSON(value: unknown): string {
  return JSON.stringify(value, null, 2);
}

async function replace(path: string, content: string | Uint8Array): Promise<void> {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  await patiently(() => replaceWhole(path, content, { mode: 0o600, take: (step) => step() }));
}
