/*
 * Runs the encrypted store of engine settings against real files in the user data folder, with
 * single functions of safeStorage replaced to imitate a locked or missing keyring. Most tests
 * save, spoil something, load or save again, and then look at both the answer and the file. The
 * store remembers between calls whether its last load failed, so the order of loads and saves is
 * part of what is tested.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { safeStorage } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import type { EngineConfigs } from '../../contract/engines';
import { userDataPath } from '../../desktop/main/files';
import { hasMissedSecrets, loadEngineSecrets, saveEngineSecrets } from './engine-secrets';

const path = userDataPath('engines.enc.json');
const volc = { apiKey: 'volc-key-1', model: 'seedream' };
const openai = { apiKey: 'openai-key-1' };

beforeEach(async () => {
  vi.restoreAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  rmSync(userDataPath(), { recursive: true, force: true });
  mkdirSync(userDataPath(), { recursive: true });
  // The module lives on from test to test. Loading from the emptied folder resets its note of
  // missed secrets, which would otherwise make the next save merge instead of replace.
  await loadEngineSecrets();
});

const files = () => readdirSync(userDataPath());
const locked = () => {
  throw new Error('locked');
};

test('the settings come back as they were saved, and no key stands in the file', async () => {
  expect(await loadEngineSecrets()).toBeNull();
  // Each save has fewer engines than the one before: after a load that worked, a save replaces
  // everything, so an engine left out is gone. An empty record comes back as {}, not as null.
  for (const configs of [{ volc, openai }, { volc }, {}] as EngineConfigs[]) {
    expect((await saveEngineSecrets(configs)).ok).toBe(true);
    expect(readFileSync(path, 'utf8')).toMatch(/^{"version":1,"data":"[\w+/=]+"}$/);
    expect(await loadEngineSecrets()).toEqual(configs);
  }
  // Neither a temporary file nor a copy set aside may remain.
  expect(files()).toEqual(['engines.enc.json']);
});

// On Linux the basic_text backend counts as no encryption, although isEncryptionAvailable may say
// otherwise.
test.each<[what: string, spoil: () => void]>([
  ['there is none', () => vi.spyOn(safeStorage, 'isEncryptionAvailable').mockReturnValue(false)],
  [
    'it hides nothing',
    () => {
      vi.spyOn(process, 'platform', 'get').mockReturnValue('linux');
      vi.spyOn(safeStorage, 'getSelectedStorageBackend').mockReturnValue('basic_text');
    },
  ],
])('without encryption because %s nothing is written, and what is stored stays', async (_what, spoil) => {
  await saveEngineSecrets({ volc });
  const stored = readFileSync(path);
  spoil();
  expect(await loadEngineSecrets()).toBeNull();
  // The save gives up before it touches the file, so the bytes stay identical.
  expect((await saveEngineSecrets({ openai })).ok).toBe(false);
  expect(readFileSync(path)).toEqual(stored);
  expect(files()).toHaveLength(1);
});

test('keys that could not be read while the keyring was locked are there again after a save', async () => {
  await saveEngineSecrets({ volc, openai });
  const decrypt = vi.spyOn(safeStorage, 'decryptString').mockImplementation(locked);
  // The load has to come first in the array, since hasMissedSecrets tells about the last load.
  expect([await loadEngineSecrets(), hasMissedSecrets()]).toEqual([null, true]);
  expect(console.warn).toHaveBeenLastCalledWith('[secrets] load failed', 'locked');
  decrypt.mockRestore();

  // The window knows of no key: its user has chosen a model for one engine and given another a new key.
  const fromWindow = { volc: { apiKey: '', model: 'seedream-2' }, openai: { apiKey: 'openai-key-2' } };
  // The keyring is open again, so the save can read the old file and merge. The empty volc key is
  // skipped and volc-key-1 stays, while the new model and openai-key-2 win.
  expect((await saveEngineSecrets(fromWindow)).ok).toBe(true);
  // A save does not clear the note of missed secrets; only a load that works does. A second save
  // from the same window must therefore merge again, or volc-key-1 would be lost here.
  expect((await saveEngineSecrets(fromWindow)).ok).toBe(true);
  expect(await loadEngineSecrets()).toEqual({
    volc: { ...volc, model: 'seedream-2' },
    openai: { apiKey: 'openai-key-2' },
  });
  // The load above succeeded, so this save replaces the whole and volc disappears.
  expect((await saveEngineSecrets({ openai })).ok).toBe(true);
  expect(await loadEngineSecrets()).toEqual({ openai });
});

// The two failures strike at different moments: encryptString throws before the old file is moved,
// whereas the directory in the place of the temporary file stops the write after the old file was
// set aside, which then has to be moved back.
test.each<[what: string, spoil: () => void]>([
  ['can still not encrypt', () => vi.spyOn(safeStorage, 'encryptString').mockImplementation(locked)],
  ['cannot write', () => mkdirSync(`${path}.tmp`)],
])('a save that %s while the keyring is locked costs no key', async (_what, spoil) => {
  await saveEngineSecrets({ volc });
  vi.spyOn(safeStorage, 'decryptString').mockImplementation(locked);
  spoil();
  expect(await loadEngineSecrets()).toBeNull();
  expect((await saveEngineSecrets({ openai })).ok).toBe(false);
  vi.restoreAllMocks();
  expect(await loadEngineSecrets()).toEqual({ volc });
});

// The first two fail on the shape of the file; the last two have a data text and fail later.
test.each([
  ['not JSON', '{"version":1,"da'],
  ['without data', '{"version":1}'],
  ['from another machine', '{"version":1,"data":"bm90IGVuY3J5cHRlZCBoZXJlIGF0IGFsbA=="}'],
  ['not base 64', '{"version":1,"data":"钥匙"}'],
])('a file that is %s is kept under another name when new settings are saved', async (_what, content) => {
  writeFileSync(path, content);
  expect(await loadEngineSecrets()).toBeNull();
  expect(readFileSync(path, 'utf8')).toBe(content);
  expect((await saveEngineSecrets({ volc })).ok).toBe(true);
  expect(await loadEngineSecrets()).toEqual({ volc });
  // The name goes on after this prefix, so the file is searched for rather than named.
  const kept = files().find((name) => name.startsWith('engines.enc.json.unreadable-')) ?? '';
  expect(readFileSync(userDataPath(kept), 'utf8')).toBe(content);
});

test('a decrypted text that is no settings is not quoted in the warning', async () => {
  // The text is properly encrypted, so decryption works and only the parsing of the clear text
  // fails. All arguments of all warnings are searched for the key.
  const data = safeStorage.encryptString('volc-key-1 {').toString('base64');
  writeFileSync(path, JSON.stringify({ version: 1, data }));
  expect(await loadEngineSecrets()).toBeNull();
  expect(JSON.stringify(vi.mocked(console.warn).mock.calls)).not.toContain('volc-key');
});

test('a save that cannot write says so and leaves the stored settings', async () => {
  await saveEngineSecrets({ volc });
  // The old file is readable here, so it is not set aside; the write fails at the temporary name
  // and leaves it in place.
  mkdirSync(`${path}.tmp`);
  expect((await saveEngineSecrets({ openai })).ok).toBe(false);
  expect(await loadEngineSecrets()).toEqual({ volc });
});
