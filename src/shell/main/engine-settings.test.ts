/*
 * Follows engine settings from the window through memory to the encrypted file and back, with a
 * fresh copy of the module standing for each start of the application. The window is shown
 * KEPT_KEY instead of a key and sends it back to mean the stored one. What a running copy knows
 * may differ from the disk, so several tests compare it with the copy after a restart. The last
 * test adds accounts, where the owner of a key decides who may see or redirect it.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { safeStorage } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { KEPT_KEY } from '../../contract/engines';
import services from '../../contract/service-settings.json';
import { userDataPath } from '../../desktop/main/files';

const volc = { apiKey: 'volc-key-1', model: 'seedream' };

/** The module as a newly started application has it. */
async function restart() {
  // Without this the import would return the same module, with its settings still in memory, and
  // nothing would be read from disk.
  vi.resetModules();
  return import('./engine-settings');
}

beforeEach(() => {
  vi.restoreAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  rmSync(userDataPath(), { recursive: true, force: true });
  mkdirSync(userDataPath(), { recursive: true });
});

test('the window never gets a key, and what it saves leaves the keys as they are', async () => {
  const first = await restart();
  expect(await first.loadEngineConfigs()).toEqual({ configs: null, problem: '' });
  expect((await first.saveEngineConfigs({ volc, openai: { apiKey: '' } })).ok).toBe(true);

  const next = await restart();
  const { configs } = await next.loadEngineConfigs();
  expect(configs).toEqual({ volc: { apiKey: KEPT_KEY, model: 'seedream' }, openai: { apiKey: '' } });
  // For volc the mark is replaced by volc-key-1. The engine custom has no stored key, so its mark
  // becomes undefined and is never taken for a key itself.
  await next.saveEngineConfigs({
    ...configs,
    volc: { apiKey: KEPT_KEY, model: 'seedream-2' },
    custom: { apiKey: KEPT_KEY },
  });
  expect(next.engineConfig('volc')).toEqual({ apiKey: 'volc-key-1', model: 'seedream-2' });
  expect(next.engineConfig('custom').apiKey).toBeUndefined();

  // An empty key, unlike the mark, removes the stored one.
  await next.saveEngineConfigs({ volc: { apiKey: '' } });
  expect(next.engineConfig('volc')).toEqual({ apiKey: '' });
});

test('keys that the disk does not take last until the application closes, for a page that starts again too', async () => {
  const first = await restart();
  await first.saveEngineConfigs({ volc });
  // A directory under the temporary name makes the next write fail.
  mkdirSync(userDataPath('engines.enc.json.tmp'));
  expect(await first.saveEngineConfigs({ volc: { apiKey: 'volc-key-2' } })).toMatchObject({
    ok: false,
    msg: expect.stringContaining('只保留到关闭应用'),
  });
  // The failed save still replaced the settings in memory, and its message is kept, so a page that
  // loads again gets both.
  expect(await first.loadEngineConfigs()).toEqual({
    configs: { volc: { apiKey: KEPT_KEY } },
    problem: expect.stringContaining('没有写入磁盘'),
  });
  expect(first.engineConfig('volc').apiKey).toBe('volc-key-2');

  // The disk still has the first save, so volc-key-1 and its model return.
  const next = await restart();
  expect(next.engineConfig('volc')).toEqual(volc);
});

test('a keyring that locks while the application runs costs no key', async () => {
  const settings = await restart();
  await settings.saveEngineConfigs({ volc });
  const { configs } = await settings.loadEngineConfigs();
  const decrypt = vi.spyOn(safeStorage, 'decryptString').mockImplementation(() => {
    throw new Error('locked');
  });
  // Memory still has the key from before the lock, and the mark in configs is filled from there.
  // The file cannot be read, so it is set aside and a new one is written with both keys.
  await settings.saveEngineConfigs({ ...configs, openai: { apiKey: 'openai-key-1' } });
  decrypt.mockRestore();
  const next = await restart();
  expect(next.engineConfig('volc')).toEqual(volc);
});

test('all accounts work with a key, and only the one that has entered it can see it or send it elsewhere', async () => {
  const settings = await restart();
  // Imported after the restart, so that the test and the settings share one instance and thus one
  // signed-in account.
  const { register, signIn } = await import('./sign-in');
  const [anna, bo] = ['anna', 'bo'].map((name) => ({ email: `${name}@studio.example`, password: 'secret 1' }));
  // Registering also signs in, which makes anna the owner of the key saved next.
  await register(anna ?? {});
  await settings.saveEngineConfigs({ volc });
  expect(await settings.readEngineKey('volc')).toBe('volc-key-1');

  await register(bo ?? {});
  await expect(settings.readEngineKey('volc')).rejects.toThrow('由另一个账号填写');
  // The mark asks for anna's key while the address is new and belongs to no service, so the whole
  // save is refused before anything changes.
  const stolen = { volc: { apiKey: KEPT_KEY, baseURL: 'https://bo.example' } };
  expect(await settings.saveEngineConfigs(stolen)).toMatchObject({ mode: 'refused' });
  // What the page shows where no address is stored is the service's own, and comes with each save.
  const usual = { volc: { apiKey: KEPT_KEY, baseURL: services.baseURLs.volc } };
  expect(await settings.saveEngineConfigs(usual)).toMatchObject({ ok: true });
  // Leaving the address out is allowed to bo as well: it removes the stored one and keeps anna's
  // key and ownership.
  await settings.saveEngineConfigs({ volc: { apiKey: KEPT_KEY } });
  expect(settings.engineConfig('volc')).toMatchObject({ apiKey: 'volc-key-1' });
  expect(settings.engineConfig('volc').baseURL).toBeUndefined();
  expect((await settings.loadEngineConfigs()).configs).toEqual({ volc: { apiKey: KEPT_KEY } });

  await signIn(anna ?? {});
  expect(await settings.readEngineKey('volc')).toBe('volc-key-1');
  expect(await settings.saveEngineConfigs(stolen)).toMatchObject({ ok: true });
  await signIn(bo ?? {});
  // A key that differs from the stored one makes whoever is signed in its owner, so bo can now
  // read it.
  await settings.saveEngineConfigs({ volc: { apiKey: 'volc-key-2' } });
  expect(await settings.readEngineKey('volc')).toBe('volc-key-2');
});
