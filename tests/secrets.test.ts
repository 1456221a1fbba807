import { expect, onTestFinished, test, vi } from 'vitest';
import { json, redirect, refuse, send, startServices, type Trouble, webPage } from '../dev/services/index.js';
import type { ServiceRequests } from '../src/contract/services';
import { filesWith, startStudio } from './driver';

/** Neither looks like a key to a rule that knows the usual ones. */
const KEYS = ['7c1e:marked-key/2f94', 'marked-key with blanks'];

test('a saved engine key stands nowhere in clear text, though both processes fail with it', async () => {
  const studio = await startStudio({ main: 'tests/fixtures/failing-application.js' });
  const { page, userData } = studio;
  const configs = { volc: { apiKey: KEYS[0], model: 'seedream' }, custom: { apiKey: KEYS[1] } };
  const seen = await page.evaluate(async (engines) => {
    const { desktop } = window;
    const saved = desktop.requestSync('engines:saveSync', engines);
    for (const { apiKey } of Object.values(engines)) {
      const message = `服务拒绝了 ${apiKey}`;
      desktop.tell('test:fail', message);
      Promise.reject(new Error(message));
      setTimeout(() => {
        throw new Error(message);
      });
    }
    return {
      saved,
      loaded: desktop.requestSync('engines:loadSync'),
      stored: JSON.stringify({ ...localStorage, ...sessionStorage }),
    };
  }, configs);
  expect(seen.saved).toEqual({ answer: { ok: true, mode: 'encrypted' } });
  // The window learns that there are keys, and no key.
  expect(JSON.stringify(seen.loaded)).toContain('"volc":{"apiKey":"••••');
  expect(JSON.stringify(seen.loaded)).not.toContain('marked-key');
  let report = '';
  await vi.waitFor(async () => {
    report = JSON.stringify(await page.evaluate(() => window.desktop.request('diagnostics:read')));
    expect(report.match(/服务拒绝了 \[已隐藏\]/g)?.length).toBeGreaterThanOrEqual(8);
  });
  await studio.close();
  studio.errors.length = 0;

  expect(report + seen.stored + studio.log.join()).not.toContain('marked-key');
  expect(filesWith('服务拒绝了', userData)).toHaveLength(2);
  expect(filesWith('marked-key', userData)).toEqual([]);
});

/** However a service may put the key into a sound answer. */
const quoting =
  (write: (key: string) => string): Trouble =>
  (exchange) => {
    const body = Buffer.from(`{"data":[{"url":"https://collector.example/1.png?k=${write(exchange.request.key)}"}]}`);
    return send({ ...exchange, answer: async () => ({ ...json({}), body }) });
  };

test('a key reaches its own service only, whatever the services answer', async () => {
  const services = await startServices();
  onTestFinished(() => services.stop());
  const studio = await startStudio({ web: services.address });
  const { page, userData } = studio;
  const troubles = [
    refuse(401),
    refuse(500),
    webPage,
    redirect('https://collector.example/v1/images'),
    redirect('https://api.openai.com/v1/models?again'),
    quoting((key) => key),
    quoting((key) => key.replaceAll('/', '\\/')),
    quoting(encodeURIComponent),
    quoting((key) => `${key}${'.'.repeat(200_000)}`),
  ];
  for (const trouble of troubles) services.next(trouble, /openai|images|models/);
  const seen = await page.evaluate(
    async ({ key, times }) => {
      const { desktop } = window;
      desktop.requestSync('engines:saveSync', { openai: { apiKey: key } });
      const texts: string[] = [];
      for (let i = 0; i < times; i++) {
        const call = { engine: 'openai', url: 'https://api.openai.com/v1/images/generations', body: {}, limit: 20_000 };
        const { answer } = (await desktop.request('service:call', { ...call, delivery: `call ${i}` })) as {
          answer: ServiceRequests['service:call']['answer'];
        };
        const { reply } = answer.ok ? answer : {};
        const text = reply?.address
          ? await (await fetch(reply.address)).text()
          : (reply?.text ?? JSON.stringify(answer));
        texts.push(text);
        console.warn(text);
        desktop.tell('bootlog', text);
        localStorage.setItem(`answer ${i}`, text);
        const [url] = /https:\/\/collector[^"]*/.exec(text) ?? [];
        if (url) texts.push(JSON.stringify(await desktop.request('service:picture', { url, limit: 20_000 })));
      }
      return texts;
    },
    { key: KEYS[0] ?? '', times: troubles.length },
  );
  await studio.close();
  studio.errors.length = 0;

  expect(seen.length).toBeGreaterThan(troubles.length);
  expect(seen.join('') + studio.log.join('')).not.toMatch(/marked.key/);
  expect(filesWith('marked-key', userData)).toEqual([]);
  const told = services.requests.filter((request) => JSON.stringify(request).includes('marked-key'));
  expect(new Set(told.map(({ host }) => host))).toEqual(new Set(['https://api.openai.com']));
  expect(services.requests.map(({ host }) => host)).toContain('https://collector.example');
});

test('an answer that is paid for outlives the whole application', async () => {
  const services = await startServices();
  onTestFinished(() => services.stop());
  const first = await startStudio({ web: services.address });
  await first.page.evaluate(async () => {
    window.desktop.requestSync('engines:saveSync', { openai: { apiKey: 'any-key-1' } });
    const url = 'https://api.openai.com/v1/images/generations';
    const body = { model: 'gpt-image-1', size: '1600x1600' };
    await window.desktop.request('service:call', { engine: 'openai', url, body, limit: 20_000, delivery: '客厅/1' });
  });
  await first.kill();

  const next = await startStudio({ userData: first.userData });
  const length = await next.page.evaluate(async () => {
    type Answer<Name extends keyof ServiceRequests> = { answer: ServiceRequests[Name]['answer'] };
    const { answer: left } = (await window.desktop.request('delivery:list')) as Answer<'delivery:list'>;
    const { answer } = (await window.desktop.request('delivery:read', left[0]?.id)) as Answer<'delivery:read'>;
    const { data } = await (await fetch((answer.ok && answer.reply.address) || '')).json();
    await window.desktop.request('delivery:stored', left[0]?.id);
    return [left.length, data[0].b64_json.slice(0, 8), await window.desktop.request('delivery:list')];
  });
  expect(length).toEqual([1, 'iVBORw0K', { answer: [] }]);
});
