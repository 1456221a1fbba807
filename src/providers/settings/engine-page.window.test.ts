/*
 * Tries the engine page, and once the proxy page, in a browser against a test desktop. Before each
 * test the custom engine gets a key and an address and the page is drawn anew; the helpers then
 * press, type and read within its body. Calls to services stay open in a list until a test answers
 * them, so that it decides which ends first.
 */
import '../../page/styles/index.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { KEPT_KEY } from '../../contract/engines';
import type { Requests } from '../../contract/requests';
import { lossesInWords } from '../../shell/lasting-work';
import { openTestDesktop, toasts } from '../../shell/test-desktop';
import { loadConfigs, saveConfig } from '../engine-configs';
import { PROVIDERS } from '../registry/engines';
import { leaveEnginePage, renderEnginePage } from './engine-page';
import { renderProxyPage } from './proxy-page';

type Answer = Requests['service:call']['answer'];

/** Ends the calls to services, in their order. */
let answers: Array<(answer: Answer) => void>;
let body: HTMLElement;

beforeEach(() => {
  document.body.innerHTML = '<div id="toasts"></div><div id="set-body"></div>';
  body = document.getElementById('set-body') as HTMLElement;
  answers = [];
  openTestDesktop({ 'service:call': () => new Promise<Answer>((resolve) => answers.push(resolve)) });
  saveConfig('custom', { apiKey: 'key', baseURL: 'https://own.example/v1' });
  // Counts only for the first drawing: the page keeps the engine it showed last in its module, so
  // a later test begins with the one on which the test before it ended.
  localStorage.setItem('vd_last_engine', 'custom');
  renderEnginePage(body);
});

const press = (selector: string) => body.querySelector<HTMLElement>(selector)?.click();
/**
 * Setting a value from a script fires no event, so the input event is sent by hand. It does not
 * bubble: only a listener on the field itself hears it.
 */
const type = (selector: string, text: string) => {
  const field = body.querySelector<HTMLInputElement>(selector);
  if (field) field.value = text;
  field?.dispatchEvent(new InputEvent('input'));
};
const text = (selector: string) => body.querySelector(selector)?.textContent;
const reply = (status: number, text: string): Answer => ({
  ok: true,
  reply: { status, type: 'application/json', text, pictures: [] },
});

test('a test that ends late does not take the place of what was tried after it', async () => {
  press('#eng-test');
  press('#eng-test');
  answers[1]?.(reply(401, 'no'));
  await vi.waitFor(() => expect(text('#eng-test-result')).toMatch(/^× .*401：no/));
  answers[0]?.(reply(200, '{"data":["one","two"]}'));
  // The late test no longer finds its own outcome on the page and merely redraws it. The new count
  // shows that it has ended, so that the check below does not come too early.
  await vi.waitFor(() => expect(text('#eng-catalog-state')).toContain('2 个'));
  expect(text('#eng-test-result')).toContain('401');
});

test('a key that is pasted while a test runs is not called good or bad by it', async () => {
  press('#eng-test');
  type('#eng-key', 'next-key');
  press('#eng-save');
  answers[0]?.(reply(200, '{"data":["one","two"]}'));
  await vi.waitFor(() => expect(text('#eng-catalog-state')).toContain('2 个'));
  // Neither the success nor 测试中… may be left here.
  expect(text('#eng-test-result')).toBe('');
});

// Only the host counts: /v2 on own.example is stored with the old key, while another host needs a
// key typed since the last save. loadConfigs gives KEPT_KEY for a stored key, so these checks tell
// that there is one, not which.
test('the key of one service is not sent to another, nor lost for an address alone', () => {
  const stored = () => loadConfigs().custom;
  type('#eng-url', 'https://own.example/v2');
  press('#eng-save');
  expect(stored()).toMatchObject({ apiKey: KEPT_KEY, baseURL: 'https://own.example/v2' });
  press('#eng-url-presets button');
  press('#eng-test');
  expect(stored()).toMatchObject({ apiKey: KEPT_KEY, baseURL: 'https://own.example/v2' });
  // The refused save leaves the page changed, and the test returns before it calls the service.
  expect([answers.length, toasts().join()]).toEqual([0, expect.stringContaining('请填写新服务的 Key')]);
  // One that is pasted before its address belongs to it.
  type('#eng-key', 'next-key');
  type('#eng-url', 'https://next.example/v1');
  press('#eng-save');
  expect(stored()?.apiKey).toBe(KEPT_KEY);
});

// Each row holds the engine, what is typed, what the field shows after saving, and the complaint.
// An empty address means the usual one for deepseek, but custom has none, so there the stored one
// stays and the user is told.
test.each([
  ['deepseek', '', 'https://api.deepseek.com/v1', ''],
  ['deepseek', 'api.deepseek.com/v1', 'https://api.deepseek.com/v1', ''],
  ['deepseek', 'https:api deepseek', 'https://api.deepseek.com/v1', '接口地址没有保存'],
  ['custom', '', 'https://own.example/v1', '接口地址没有保存'],
] as const)('the key of %s outlives the address %j', async (engine, address, meant, problem) => {
  saveConfig('deepseek', { apiKey: 'key', baseURL: 'https://api.deepseek.com/v1' });
  // A deepseek that kept its key would come right after the current engine in enginesInOrder, and
  // later tests count on what is second in the list.
  onTestFinished(() => void saveConfig('deepseek', {}));
  renderEnginePage(body);
  const option = [...body.querySelectorAll<HTMLElement>('#eng-picker-menu button')];
  option.find((each) => each.textContent?.includes(PROVIDERS[engine].label))?.click();
  type('#eng-url', address);
  body.querySelector('#eng-url')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  expect(loadConfigs()[engine]?.apiKey).toBe(KEPT_KEY);
  expect(body.querySelector<HTMLInputElement>('#eng-url')?.value).toBe(meant);
  expect(toasts().join()).toContain(problem || '已保存到本机');
});

test('what is chosen while a proxy is applied and tested does not count as applied', async () => {
  type Applied = Requests['proxy:set']['answer'];
  // Replaced by the resolver once the page asks for the proxy to be set, which holds that request
  // open while another mode is chosen.
  let apply = (_answer: Applied) => {};
  const desktop = openTestDesktop({
    'proxy:set': () => new Promise<Applied>((resolve) => (apply = resolve)),
    'service:probe': { ok: true, status: 401, milliseconds: 20 },
  });
  renderProxyPage(body);
  press('#px-test');
  press('#px-mode button:last-child');
  apply({ ok: true, rules: '(系统默认)', bypass: '' });
  await vi.waitFor(() => expect(text('#px-test')).toContain('测试连通性'));
  expect([text('#px-result'), text('#px-test-result')]).toEqual(['点「应用」后生效', '']);
  // The probe was sent all the same; only its result is not shown.
  expect(desktop.heard).toContainEqual(['service:probe', 'volc']);
});

// saveForGood remembers the engine before it saves, and choosing one remembers it before the other
// is shown. An error thrown there would thus cost the key or the choice.
test('a key is saved, and other engines can be chosen, also where the page’s storage is full', async () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  // Without this, the setItem before the next test would throw.
  onTestFinished(() => full.mockRestore());
  type('#eng-key', 'next-key');
  press('#eng-save');
  expect(toasts()).toEqual(['已保存到本机']);
  press('#eng-sync-models');
  answers[0]?.(reply(200, '{"data":["one"]}'));
  await vi.waitFor(() => expect(text('#eng-test-result')).toContain('页面存储已满'));
  press('#eng-picker-menu button:nth-child(2)');
  expect(text('#eng-picker-btn')).not.toContain('自定义');
  // The current engine comes first and the configured ones follow, so custom, with its key, is now
  // the second.
  press('#eng-picker-menu button:nth-child(2)');
  expect(text('#eng-picker-btn')).toContain('自定义');
});

test('who leaves with a key that is not stored is told so', () => {
  leaveEnginePage();
  expect(toasts()).toEqual([]);
  renderEnginePage(body);
  type('#eng-key', 'next-key');
  // The loss is read from the page's state when asked for, and leaving ends the stay, which
  // empties the list.
  expect(lossesInWords()).toEqual(['引擎设置的改动没有保存']);
  leaveEnginePage();
  expect([toasts(), lossesInWords()]).toEqual([['引擎设置的改动没有保存'], []]);
});

test('Enter saves a key, and leaves a stored one as it is', async () => {
  const field = body.querySelector<HTMLInputElement>('#eng-key');
  type('#eng-key', 'next-key');
  field?.focus();
  await userEvent.keyboard('{Enter}');
  // After the first Enter the field holds KEPT_KEY, so the second one saves that very value, and
  // the stored key must survive it.
  await userEvent.keyboard('{Enter}');
  expect([field?.value, loadConfigs().custom?.apiKey, toasts().at(-1)]).toEqual([KEPT_KEY, KEPT_KEY, '已保存到本机']);
});

test('an engine is chosen with the keyboard, which then goes on from there', async () => {
  // Entries of the menu are told by their text where they have no id.
  const focused = () => document.activeElement?.id || document.activeElement?.textContent?.trim();
  const isOpen = () => !body.querySelector('#eng-picker-menu')?.classList.contains('hidden');
  body.querySelector<HTMLElement>('#eng-picker-btn')?.focus();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  expect(focused()).toMatch(/^dov/);
  await userEvent.keyboard('{Enter}');
  // Choosing draws the page under a new key, which replaces its elements, so the focus has to be
  // on the new button.
  expect(focused()).toBe('eng-picker-btn');
  expect(text('#eng-picker-btn')).toMatch(/^dov/);

  await userEvent.keyboard('{ArrowDown}{Tab}');
  expect([focused(), isOpen()]).toEqual(['eng-key', false]);
});
