/*
 * Pins how a service is asked for its models: which addresses are tried and in what order, which
 * replies count as a list, and which end the asking with a message. The test window answers from
 * its services map and records each request in calls; an address without an entry there acts as
 * one that cannot be reached. Lists that were fetched are read back through modelCatalogStatus.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { KEPT_KEY } from '../../contract/engines';
import { openTestWindow, type TestWindow } from '../test-window';
import { modelCatalogStatus } from './listed-models';

const ROOT = 'https://own.example/api';
let page: TestWindow;

async function sync(engine = 'custom', changes = {}) {
  // The module is loaded anew for each call, so nothing it may hold in memory passes from one case
  // to the next.
  vi.resetModules();
  const { syncModels } = await import('./sync-models');
  return syncModels(engine, changes);
}

beforeEach(() => {
  page = openTestWindow({ custom: { apiKey: KEPT_KEY, baseURL: `${ROOT}/` }, dazevi: { apiKey: KEPT_KEY } });
});

// The list may be under data or models, as objects or plain strings, and a leading models/ is cut
// off. Blank, repeated and nameless entries are dropped, and the service's order stays. After 404,
// 405 or 501 the next address is tried.
test.each([
  [{ data: [{ id: 'b' }, { name: 'a' }, { id: ' b ' }, {}, null] }, { status: 404, text: 'not here' }],
  [{ data: 'odd', models: ['b', '', 'a'] }, { status: 405 }],
  [{ data: [{ id: 'models/b' }, { id: 'models/a' }] }, { status: 501, text: 'API not implemented' }],
])('the models of %j are kept, with where they came from', async (body, elsewhere) => {
  page.services.set(`${ROOT}/v1/models`, elsewhere);
  page.services.set(`${ROOT}/models`, { text: JSON.stringify(body) });
  await expect(sync()).resolves.toMatchObject({ ok: true, count: 2, models: ['b', 'a'] });
  expect(modelCatalogStatus('custom')).toMatchObject({ count: 2, source: `${ROOT}/models` });
  // The stored key is only KEPT_KEY, so the request names the engine and carries no key of its
  // own.
  expect(page.calls[0]).toMatchObject({ engine: 'custom', apiKey: undefined });
});

test.each([
  ['has it already', '/api', ROOT, `${ROOT}/v1/models`],
  ['names a version', '/v1', 'https://own.example/api/v4', 'https://own.example/api/v4/models'],
])('the remembered path is not put behind an address that %s', async (_which, remembered, baseURL, asked) => {
  // Added blindly, the remembered path would give /api/api/v1/models in the first case and
  // /api/v4/v1/models in the second.
  page.stored.set('vd_urlpath_custom', remembered);
  page.services.set(asked, { text: '{"data":["a"]}' });
  await sync('custom', { baseURL });
  expect(page.calls.map(({ url }) => url)).toEqual([asked]);
});

// The message of a JSON error is passed on, while a proxy's HTML gives way to a general text. A
// single id of a million characters is enough to be too much.
test.each([
  ['an error', { status: 401, text: '{"error":{"message":"bad key"}}' }, '模型目录返回 401：bad key'],
  ['a proxy’s page', { status: 502, text: '<html><h1>Bad gateway' }, '模型目录返回 502：服务暂时不可用'],
  ['no models', { text: '{"data":[]}' }, /模型目录为空$/],
  ['a refusal sent as success', { text: '{"success":false,"message":"无效的令牌"}' }, '模型目录为空：无效的令牌'],
  ['an endless list', { text: JSON.stringify({ data: ['m'.repeat(1_000_000)] }) }, '模型目录过大'],
])('%s ends the asking and keeps the former list', async (_what, reply, message) => {
  page.stored.set('vd_models_custom', '["former"]');
  page.services.set(`${ROOT}/v1/models`, reply);
  await expect(sync()).rejects.toThrow(message);
  // One call shows that /models was not tried, as it would be after a 404.
  expect(page.calls).toHaveLength(1);
  expect(modelCatalogStatus('custom').models).toEqual(['former']);
});

test('when no address has models, the last one says why', async () => {
  page.services.set(`${ROOT}/v1/models`, { text: '<!doctype html>' });
  // The web page is passed over as no list, and the error is that of /models, which cannot be
  // reached. Once that address sends a page too, the message points to the address instead.
  await expect(sync()).rejects.toThrow('网络连接失败');
  page.services.set(`${ROOT}/models`, { text: '<!doctype html>' });
  await expect(sync()).rejects.toThrow('请检查接口地址');
});

// The changes count before the stored settings: custom has an address in the window, and the empty
// one given here replaces it.
test.each([
  ['nobody', {}, '未知引擎：nobody'],
  ['volc', {}, '请先填写「火山方舟（豆包官方）」的 API Key'],
  ['custom', { baseURL: '' }, '请先填写接口地址（Base URL）'],
])('%s with %j asks for what is missing', async (engine, changes, message) => {
  await expect(sync(engine, changes)).rejects.toThrow(message);
  expect(page.calls).toEqual([]);
});

test('the relay’s second line is asked only when the first cannot be reached', async () => {
  vi.resetModules();
  const { default: settings } = await import('../../contract/service-settings.json');
  // The settings have to be changed before sync-models is imported, and after the reset, so that
  // both use the same copy.
  settings.baseURLs.dazevi = 'https://relay.example';
  settings.relay.secondLine = 'https://second.example/';
  const { syncModels } = await import('./sync-models');

  page.services.set('https://second.example/models', { text: '{"data":["a"]}' });
  await syncModels('dazevi');
  // splice empties the record as it reads it, so each expectation sees only the requests since the
  // last one.
  const asked = () => page.calls.splice(0).map(({ url }) => url.replace('.example', ''));
  const all = ['https://relay/v1/models', 'https://second/v1/models', 'https://relay/models', 'https://second/models'];
  // Both lines are asked for /v1/models before either is asked for /models.
  expect(asked()).toEqual(all);

  page.services.set('https://relay.example/v1/models', { status: 404 });
  page.services.set('https://relay.example/models', { status: 404 });
  await expect(syncModels('dazevi')).rejects.toThrow('404');
  // A 404 is an answer, so the first line counts as reached and the second is left alone.
  expect(asked()).toEqual(['https://relay/v1/models', 'https://relay/models']);

  await expect(syncModels('dazevi', { baseURL: 'https://own.example/v1' })).rejects.toThrow('网络连接失败');
  // An address of the user's own has no second line, even when it cannot be reached.
  expect(asked()).toEqual(['https://own/v1/models']);

  const { modelCatalogStatus } = await import('./listed-models');
  const { saveConfig } = await import('../engine-configs');
  // It is also the own address of whoever sets it, and lists models there.
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://second.example' });
  // This is still the list from the first sync, which came from this host; the failed ones after
  // it left it in place.
  expect(modelCatalogStatus('dazevi').count).toBe(1);
});
