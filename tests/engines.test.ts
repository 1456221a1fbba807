import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { hangUp, refuse, type Services, startServices, webPage } from '../dev/services/index.js';
import { filesWith, type Studio, startStudio } from './driver';

const KEY = 'own-7c1e/marked 2f94';

let services: Services;

// Fresh services for each test mean that the recorded requests start out empty. The stop is
// registered at once and therefore also runs after a failing test.
beforeEach(async () => {
  services = await startServices();
  onTestFinished(() => services.stop());
});

/**
 * A given data folder stands for a later start, which has the agreement and the registration
 * behind it; without one both are gone through first. Either way the welcome screen has to be
 * closed before the settings can be opened.
 */
async function openEngines(options: { userData?: string; theme?: 'light' } = {}): Promise<Studio> {
  const studio = await startStudio({ ...options, web: services.address });
  if (options.userData) await studio.enterApp();
  else {
    await studio.acceptAgreement();
    await studio.register();
  }
  await studio.page.locator('#welcome-mask').waitFor();
  await studio.page.keyboard.press('Escape');
  await studio.openSettings('引擎');
  return studio;
}

test('a designer pastes a key, tests it, sees the models and chooses one; all is there after a restart', async () => {
  const first = await openEngines();
  const { page } = first;
  await page.locator('#eng-picker-btn').press('ArrowDown');
  await page.keyboard.press('Escape');
  expect(await page.locator('#eng-picker-menu').isVisible()).toBe(false);
  await first.chooseEngine('OpenAI');
  await page.fill('#eng-key', KEY);
  expect(await first.testEngine()).toBe('✓ 接口、密钥和当前模型可用 · 模型目录 32 个');
  expect(await page.locator('#eng-catalog-state').innerText()).toBe('模型目录：32 个 · 刚刚');
  // One press on the test button makes exactly two calls in this order, first the model directory
  // and then a chat. The comparison covers the whole record, so an additional request since the
  // start would fail it as well.
  expect(services.requests.map(({ host, path, key }) => [host, path, key])).toEqual([
    ['https://api.openai.com', '/v1/models', KEY],
    ['https://api.openai.com', '/v1/chat/completions', KEY],
  ]);
  expect(await page.locator('#eng-model-list option').allInnerTexts()).toContain('GPT-4o Vision');
  await page.fill('#eng-model', 'gpt-4o');
  await page.click('#eng-save');
  await first.told('已保存到本机');
  await first.screenshot('engines');
  await first.close();

  const second = await openEngines({ userData: first.userData });
  const field = second.page.locator('#eng-key');
  expect(await second.page.locator('#eng-picker-btn').innerText()).toContain('OpenAI（GPT 视觉识别） · 使用中');
  expect(await second.page.inputValue('#eng-model')).toBe('gpt-4o');
  // The page holds the key only while its user wants to read it.
  expect(await field.inputValue()).toMatch(/^•+$/);
  // The first click shows the key and the second brings the dots back. Both are polled, because
  // the value may change only some time after the click.
  await second.page.click('#eng-eye');
  await expect.poll(() => field.inputValue()).toBe(KEY);
  await second.page.click('#eng-eye');
  await expect.poll(() => field.inputValue()).toMatch(/^•+$/);
  expect(await second.testEngine()).toContain('✓');

  // Whatever is typed takes the place of the whole key, and an emptied field forgets it.
  await field.press('End');
  // The cursor stands behind the dots, where an ordinary field would append. The value must be the
  // typed text alone, with no dot left in front of it.
  await field.pressSequentially('next-key-1');
  expect(await field.inputValue()).toBe('next-key-1');
  await second.testEngine();
  expect(services.requests.at(-1)?.key).toBe('next-key-1');
  await field.press('End');
  // A single Backspace has to empty the field. The test then asks for a key, which shows that the
  // earlier one is not used in its place.
  await field.press('Backspace');
  expect(await second.testEngine()).toBe('× 请先填写「OpenAI（GPT 视觉识别）」的 API Key');
});

test('a key that the disk does not take is used until the application closes, and nobody is told that it is saved', async () => {
  const studio = await openEngines();
  const { page } = studio;
  await studio.chooseEngine('OpenAI');
  // A folder now lies where the temporary file would be written, so writing that file fails. The
  // parent folder must exist by now, since this call does not create it.
  mkdirSync(join(studio.userData, 'virda-studio-dev', 'engines.enc.json.tmp'));
  await page.fill('#eng-key', KEY);
  await page.click('#eng-save');
  await studio.told('没有写入磁盘');
  expect(await page.locator('.key-problem').innerText()).toContain('只保留到关闭应用');
  // This looks once and does not wait, so it has to come after the message about the failed write.
  expect(await page.getByText('已保存到本机').count()).toBe(0);
  // The key still works from memory although it did not reach the disk.
  expect(await studio.testEngine()).toContain('✓');
});

test('the proxy is tried out before anyone relies on it', async () => {
  const studio = await openEngines();
  const { page } = studio;
  await studio.openSettings('代理');
  expect(await studio.chosenSettings()).toEqual({ 代理模式: '系统代理' });
  await studio.chooseSetting('代理模式', '自定义');
  expect(await page.inputValue('#px-custom')).toBe('http://127.0.0.1:7890');
  await page.fill('#px-custom', 'no:proxy');
  await page.click('#px-test');
  await page.locator('#px-result', { hasText: '× 代理地址无效' }).waitFor();
  // An invalid address is turned down before anything is sent.
  expect(services.requests).toEqual([]);

  await studio.chooseSetting('代理模式', '直连');
  await page.click('#px-test');
  await page.getByText(/✓ 国外（api.openai.com） 可达（HTTP 401 · \d+ms，未带密钥属正常）/).waitFor();
  expect(await page.locator('#px-result').innerText()).toBe('✓ 已应用 direct://');
  // Two sites are asked, both without a key. That is why an answer of 401 counts as reachable: it
  // proves the connection, not the access.
  expect(services.requests.map(({ key }) => key)).toEqual(['', '']);
});

test('each failure of a service is told in one sentence, and no word of it quotes the key', async () => {
  const studio = await openEngines({ theme: 'light' });
  const { page, userData } = studio;
  await studio.chooseEngine('自定义');
  await page.fill('#eng-key', KEY);
  await page.fill('#eng-url', 'https://own.example/v1/');

  // The answer is laid ready before the test button is pressed. Three rounds follow one another: a
  // refusal, a web page in place of data, and a broken connection.
  services.next(refuse(401, 'Invalid key'));
  const refused = await studio.testEngine();
  expect(refused).toMatch(/^× 自定义（OpenAI 兼容） 模型目录返回 401：Invalid key .*请核对 API Key/);
  await studio.screenshot('engines-refused');
  services.next(webPage);
  const lines = [refused, await studio.testEngine()];
  expect(lines[1]).toContain('对方返回的是网页，不是接口数据');
  services.next(hangUp);
  lines.push(await studio.testEngine());
  expect(lines[2]).toContain('「代理设置」');

  expect(lines.join()).not.toContain(KEY);
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain(KEY);
  // The log and the files are searched after the close, so that whatever is written on the way out
  // is covered too.
  await studio.close();
  expect(studio.log.join()).not.toContain(KEY);
  expect(filesWith(KEY, userData)).toEqual([]);
});
