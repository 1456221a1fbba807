/*
 * Runs the engine settings against a fake window whose fields play both stores: `loaded` and
 * `saves` are what the main process answers, `saved` is what it was handed, and `stored` is the
 * local storage. The settings are read at the first call and then cached, so a test prepares the
 * page before that call.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { KEPT_KEY } from '../contract/engines';
import { openTestWindow, type TestWindow } from './test-window';

let page: TestWindow;

/** The settings as a newly opened window sees them. */
async function reopen() {
  // The cache, the storage mode and the key problem live in module variables. Without a fresh
  // import they would carry over from the window before; `page` stays, so one test can open two
  // windows on the same stores.
  vi.resetModules();
  return import('./engine-configs');
}

beforeEach(() => {
  page = openTestWindow();
});

test('a first start knows of nothing, and the first save reaches the protected store', async () => {
  const { loadConfigs, saveConfig, storageMode } = await reopen();
  expect([loadConfigs(), storageMode(), page.saved]).toEqual([{}, 'local', []]);
  expect(saveConfig('volc', { apiKey: 'volc-key-1' }).ok).toBe(true);
  expect(page.saved).toEqual([{ volc: { apiKey: 'volc-key-1' } }]);
  expect([loadConfigs(), storageMode()]).toEqual([{ volc: { apiKey: KEPT_KEY } }, 'encrypted']);
});

test('settings of an earlier version move into the protected store', async () => {
  // `odd` is no record and is dropped on reading, so it never reaches the protected store.
  page.stored.set('vd_engines', JSON.stringify({ volc: { apiKey: 'volc-key-1' }, odd: null }));
  const { loadConfigs } = await reopen();
  expect(loadConfigs()).toEqual({ volc: { apiKey: KEPT_KEY } });
  expect(page.saved).toEqual([{ volc: { apiKey: 'volc-key-1' } }]);
  expect(page.stored.size).toBe(0);
});

test('the protected store wins, and as soon as it has answered no key is left beside it', async () => {
  page.loaded = { configs: { volc: { apiKey: KEPT_KEY } }, problem: '' };
  page.stored.set('vd_engines', JSON.stringify({ volc: { apiKey: 'volc-key-0', model: 'old' } }));
  const { loadConfigs, saveConfig } = await reopen();
  expect(loadConfigs()).toEqual({ volc: { apiKey: KEPT_KEY } });
  // The local model stays until a save succeeds, though the protected settings are the ones handed
  // out.
  expect(page.stored.get('vd_engines')).toBe('{"volc":{"model":"old"}}');
  saveConfig('openai', {});
  expect(page.stored.size).toBe(0);
});

test('without a protected store keys last until the window closes, and a save takes them from the local storage', async () => {
  const left = JSON.stringify({ volc: { apiKey: 'volc-key-1', model: 'seedream' } });
  page.stored.set('vd_engines', left);
  page.saves = { ok: false, mode: 'unavailable', msg: '系统加密不可用' };
  const { keyStorageProblem, loadConfigs, saveConfig, storageMode } = await reopen();
  expect(loadConfigs().volc?.apiKey).toBe(KEPT_KEY);
  // Reading alone leaves the local text untouched, key included. It is `saveConfig` that rewrites
  // it without keys when the answer is `unavailable`.
  expect([page.stored.get('vd_engines'), storageMode(), keyStorageProblem()]).toEqual([
    left,
    'local',
    '系统加密不可用',
  ]);

  expect(saveConfig('openai', { apiKey: 'openai-key-1', model: 'gpt-5' })).toBe(page.saves);
  expect(page.stored.get('vd_engines')).toBe('{"volc":{"model":"seedream"},"openai":{"model":"gpt-5"}}');
  expect(loadConfigs().openai).toEqual({ apiKey: KEPT_KEY, model: 'gpt-5' });

  // The page has started again in the same application: the main process still has the keys.
  page.loaded = { configs: loadConfigs(), problem: '系统加密不可用' };
  const next = await reopen();
  // A problem reported with the settings keeps the mode `local`, even though they came from the
  // main process.
  expect([next.loadConfigs().openai?.apiKey, next.storageMode()]).toEqual([KEPT_KEY, 'local']);
});

test('outdated models are handed out and saved as those that took their place', async () => {
  const stored = { dazevi: {}, volc: {}, deepseek: { model: 'DeepSeek-Chat', visionModel: 'deepseek-vl2' } };
  page.loaded = { configs: stored, problem: '' };
  const { loadConfigs, saveConfig } = await reopen();
  const configs = {
    dazevi: { visionModel: 'gemini-2.5-flash' },
    volc: {},
    deepseek: { model: 'deepseek-v4-pro', visionModel: 'deepseek-flash' },
  };
  expect(loadConfigs()).toEqual(configs);
  // Deletes from a copy, so `dazevi` is still in the cache and in the save below.
  delete loadConfigs().dazevi;
  saveConfig('custom', {});
  expect(page.saved).toEqual([{ ...configs, custom: {} }]);
});
