/*
 * Tests the settings helpers against a simulated window, whose stored values, service replies and
 * request answers are set through `page`. Engine choice, drafts and connection tests are loaded
 * anew by `open`, so that what one test registers or caches does not reach the next. The remaining
 * helpers are imported once at the top and use the window that `beforeEach` provides. Most cases
 * are tables that pair an input with the exact text the user should read.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type EngineConfigs, KEPT_KEY } from '../../contract/engines';
import { openTestWindow, type TestWindow } from '../test-window';
import { engineConsoleTarget } from './consoles';
import { detectCustomProvider } from './custom-vendors';
import { applyProxy } from './proxy-choice';
import { normalizeRunningHubBaseURL } from './runninghub-address';

let page: TestWindow;

/** The modules as a newly opened window with these settings has them. */
async function open(configs: EngineConfigs) {
  // The window has to be there first: after the reset, the imports below run the modules'
  // top-level code again, and it should meet these settings.
  page = openTestWindow(configs);
  vi.resetModules();
  return {
    ...(await import('./connection-test')),
    ...(await import('./engine-choice')),
    ...(await import('./engine-draft')),
  };
}

// For the tests that do not call `open`; those that do replace this window with their own.
beforeEach(() => {
  page = openTestWindow();
});

// A known address outweighs the model: "gpt-5" behind dashscope is still alibaba. With an unknown
// address the model's name decides, and "mj" counts after a slash but not after an underscore. If
// neither tells anything, the mark is the generic one.
test.each([
  ['https://dashscope.aliyuncs.com/compatible-mode/v1', 'gpt-5', 'alibaba', '阿里百炼'],
  ['https://generativelanguage.googleapis.com/v1beta/openai/', '', 'google', 'Gemini'],
  ['https://console.volcengine.com/ark', '', 'volc', '火山方舟'],
  ['https://own.example', 'kling-v2', 'kuaishou', 'kuaishou'],
  ['https://own.example', 'turbo_mj-fast', 'generic', '自定义'],
  ['https://own.example', 'pro/mj-fast', 'midjourney', 'midjourney'],
  ['', '', 'generic', '自定义'],
])('behind %j with the model %j stands %s', (baseURL, model, id, label) => {
  expect(detectCustomProvider(baseURL, model)).toEqual({ id, label, logo: `logos/${id}.svg` });
});

// An API host loses its prefix, path and query; a bare domain gains "www". A foreign address is
// cut to its origin with the port kept, and text that is no URL comes back unchanged.
test.each([
  ['https://api.runninghub.ai/openapi/v2?x=1', 'https://www.runninghub.ai'],
  ['https://runninghub.cn', 'https://www.runninghub.cn'],
  ['http://127.0.0.1:8080/v1', 'http://127.0.0.1:8080'],
  ['runninghub', 'runninghub'],
])('RunningHub at %s takes jobs at %s', (address, host) => {
  expect(normalizeRunningHubBaseURL(address)).toBe(host);
});

test('the console of RunningHub is that of the chosen region; the user’s own engine has none', () => {
  expect(engineConsoleTarget('runninghub', 'https://www.runninghub.cn')?.url).toBe('https://www.runninghub.cn');
  // Without an address the international site is taken.
  expect(engineConsoleTarget('runninghub')?.url).toBe('https://www.runninghub.ai');
  expect(engineConsoleTarget('custom')).toBeNull();
});

test('the page opens with the engine that is used, else the last one, else one with a key, else the first', async () => {
  const { enginesInOrder, engineProviderState, firstEngine, registerEngineUsage } = await open({});
  // 'volc' has an entry but no key, so 'openai' is the first engine with one.
  const configs = { volc: {}, openai: { apiKey: KEPT_KEY } };
  // Of the very first one, no address is known here.
  expect([firstEngine({}), firstEngine(configs)]).toEqual(['volc', 'openai']);
  page.stored.set('vd_last_engine', 'deepseek');
  expect(firstEngine(configs)).toBe('deepseek');
  // An unknown name and a repeated one are put in on purpose: neither may show up in the order
  // below.
  registerEngineUsage(() => ['nobody', 'volc', 'custom', 'volc']);
  expect(firstEngine(configs)).toBe('volc');
  const order = enginesInOrder('replicate', configs);
  // The shown engine leads, then those in use, then the one with a key, then the rest.
  expect(order.slice(0, 5)).toEqual(['replicate', 'volc', 'custom', 'openai', 'dazevi']);
  expect(order).toHaveLength(9);
  const states = order.map((engine) => engineProviderState(engine, 'replicate', configs, ['volc', 'custom']));
  // 'replicate' is missing from the list of used engines and still reads as in use, because it is
  // the one shown. 'openai' merely has a key, and 'dazevi' has nothing to report.
  expect(states.slice(0, 5)).toEqual(['使用中', '使用中', '使用中', '已配置', '']);
});

test('saving the fields keeps what the page does not show', async () => {
  // `template` and `visionModel` are there to be found again after saving.
  const stored = { apiKey: KEPT_KEY, model: 'seedream-v5-pro', template: 'banana', visionModel: 'own-vision' };
  const { draftOf, saveEngineFrom } = await open({
    runninghub: { ...stored, baseURL: 'https://api.runninghub.cn/v1' },
  });
  const draft = draftOf('runninghub');
  expect(draft).toMatchObject({ apiKey: KEPT_KEY, baseURL: 'https://www.runninghub.cn' });
  saveEngineFrom(
    { ...draft, apiKey: ' \u200bnew-key-1 ', baseURL: ' https：//api.runninghub.cn /openapi\u200b ' },
    'runninghub',
  );
  // The typed key takes the place of the marker, and the other stored values come through
  // untouched.
  expect(page.saved[0]?.runninghub).toEqual({
    ...stored,
    apiKey: 'new-key-1',
    baseURL: 'https://www.runninghub.cn',
  });
  // Nothing is stored for this engine, so the draft consists of its defaults.
  expect(draftOf('deepseek')).toMatchObject({ model: 'deepseek-v4-pro', visionModel: 'deepseek-flash' });
  // As a service's documents show a whole request.
  saveEngineFrom({ ...draft, baseURL: 'https://own.example/v1/chat/completions' }, 'custom');
  expect(draftOf('custom').baseURL).toBe('https://own.example/v1');
});

test.each([
  ['127.0.0.1：7890', '127.0.0.1:7890'],
  ['http：//127.0.0.1: 7890/', 'http://127.0.0.1:7890'],
  ['direct://', 'direct://'],
  ['no proxy', 'no proxy'],
])('the proxy that is typed as %j is %j', async (custom, meant) => {
  page.answers.set('proxy:set', { ok: true, rules: meant, bypass: '' });
  await applyProxy({ mode: 'custom', custom });
  // Reads what was stored, which `applyProxy` writes before it sends its request.
  expect(JSON.parse(page.stored.get('vd_proxy') ?? '')).toEqual({ mode: 'custom', custom: meant });
});

test('a proxy of the user’s own without an address is not taken for the system’s', async () => {
  expect(await applyProxy({ mode: 'custom', custom: ' ' })).toEqual({
    ok: false,
    line: expect.stringContaining('请填写代理地址'),
  });
  // The refusal comes before anything is stored, so an earlier choice would survive it.
  expect(page.stored.has('vd_proxy')).toBe(false);
});

test('RunningHub is shown with its own family of models only', async () => {
  const { draftOf } = await open({ runninghub: { model: 'flux-pro' } });
  // "flux-pro" is not of that family, so the default model appears in its place.
  expect(draftOf('runninghub').model).toBe('doubao-seedream-5-0-pro-250930');
});

/**
 * Serves as the address of each engine in the table below, so the replies can be registered under
 * one base.
 */
const OPENAI = 'https://api.openai.com/v1';
const LIST = { text: '{"data":["gpt-5.2","gpt-4o"]}' };

// The first reply is for the model list, the second for a trial chat. A chat cut off by its length
// limit still proves that the model answers, while a bare "message" is an error even with a good
// status. For 'volc' a 404 counts as reachable, but a 403 does not.
test.each([
  ['openai', [LIST, { text: '{"text":"OK"}' }], '✓ 接口、密钥和当前模型可用 · 模型目录 2 个'],
  [
    'openai',
    [LIST, { text: '{"choices":[{"finish_reason":"length"}]}' }],
    '✓ 接口、密钥和当前模型可用 · 模型目录 2 个',
  ],
  ['openai', [LIST, { text: '{"message":"no"}' }], '× OpenAI（GPT 视觉识别） 返回错误：no'],
  ['openai', [{ text: '{"data":["gpt-4o"]}' }], '× 当前模型不在最近同步的模型目录中，请同步模型或检查模型名称'],
  ['openai', [{ status: 401, text: 'no' }], '× OpenAI（GPT 视觉识别） 模型目录返回 401：no'],
  ['custom', [{ text: '{"data":["a","b","c","d"]}' }], '✓ 接口和密钥可用，读到 4 个模型：a、b、c 等'],
  ['volc', [{ status: 404 }], '✓ 地址可访问（未拉取模型列表，密钥会在生成时验证）'],
  ['volc', [{ status: 403 }], '× 403 Key 无效或无权限'],
  ['volc', [{ status: 502 }], '× 服务暂时不可用（502）'],
  ['volc', [{ text: '<!doctype html>' }], '× 对方返回的不是接口数据，请检查接口地址和网络'],
] as const)('%s answering %j is told as %s', async (engine, [first, second], text) => {
  const { testConnection } = await open({ [engine]: { apiKey: KEPT_KEY, baseURL: OPENAI } });
  // 'volc' is asked at the base address itself, the others at their list of models.
  page.services.set(engine === 'volc' ? OPENAI : `${OPENAI}/models`, first);
  if (second) page.services.set(`${OPENAI}/chat/completions`, second);
  expect((await testConnection(engine)).text).toBe(text);
});

// These engines are checked through a request of their own instead of a model list. An empty
// message falls back to a general text, and `ok: true` with zero models or an account that is no
// record is still reported as a failure.
test.each([
  ['runninghub', { ok: true, account: { remainMoney: '8.5', currency: 'CNY' } }, '✓ RunningHub 连接成功，余额 8.5CNY'],
  ['runninghub', { ok: true, account: { remainCoins: 40 } }, '✓ RunningHub 连接成功，余额 40 币'],
  ['runninghub', { ok: true, account: {} }, '✓ RunningHub 连接成功'],
  ['replicate', { ok: false, message: '请填写 Replicate API Token' }, '× 请填写 Replicate API Token'],
  ['topaz302', { ok: false, message: '' }, '× 302.AI 连接失败'],
  ['topaz302', { ok: true, models: 3 }, '✓ 302.AI Key 可用'],
  ['topaz302', { ok: true, models: 0 }, '× 对方返回的不是接口数据，请检查接口地址和网络'],
  ['replicate', { ok: true, account: '' }, '× 对方返回的不是接口数据，请检查接口地址和网络'],
] as const)('%s checks its key: %j is told as %s', async (engine, answer, text) => {
  const { testConnection } = await open({});
  page.answers.set(`${engine}:check`, answer);
  expect((await testConnection(engine)).text).toBe(text);
});

// The kind has to be read from the wording here. In the first row 402 must be found and the 302 of
// the name passed over; the last row has neither a status nor a sign of network trouble, so no
// advice is expected.
test.each([
  ['302.AI 返回 HTTP 402：Insufficient balance', '充值'],
  ['API Key 无效或已过期（401）', 'API Key'],
  ['Replicate 返回 HTTP 429：Too many', '稍等片刻'],
  ['连接中断，没有收到完整的回答（ERR_FAILED）', '「代理设置」'],
  ['302.AI 返回 HTTP 404：Not Found', '/v1 结尾'],
  ['请填写 302.AI API Key', undefined],
])('after %j comes what to do', async (message, advice) => {
  const { testConnection } = await open({});
  page.answers.set('topaz302:check', { ok: false, message });
  const outcome = await testConnection('topaz302');
  if (advice) expect(outcome.advice).toContain(advice);
  else expect(outcome.advice).toBeUndefined();
});

test.each([
  ['is not in the list', '{"data":["gpt-4o"]}', '{"text":"OK"}'],
  ['is refused', LIST.text, '{"error":{"message":"model gpt-5.2 not found"}}'],
])('where only the model %s, the connection is not called bad', async (_what, list, answer) => {
  // No model is stored, so the one that is missed is the engine's default.
  const { testConnection } = await open({ openai: { apiKey: KEPT_KEY, baseURL: OPENAI } });
  page.services.set(`${OPENAI}/models`, { text: list });
  page.services.set(`${OPENAI}/chat/completions`, { text: answer });
  expect((await testConnection('openai')).advice).toContain('接口和密钥可用，只缺「GPT-5.2 Vision」');
  // An earlier list says nothing of the model where the service cannot be asked any more.
  page.services.set(`${OPENAI}/models`, { status: 401, text: 'no' });
  // The same modules are asked a second time, so a list remembered from the first test could
  // wrongly show through; the new refusal must win.
  expect((await testConnection('openai')).text).toContain('401：no');
});

test('who reaches nothing at all is led to the proxy settings', async () => {
  const { testConnection } = await open({ custom: { apiKey: KEPT_KEY, baseURL: OPENAI } });
  // No service is registered in this window, so the request for the model list fails as it would
  // without a network.
  expect(await testConnection('custom')).toEqual({
    text: '× 网络连接失败',
    advice: expect.stringContaining('「代理设置」'),
  });
});
