/*
 * Marks engine keys with words that are easy to find, makes services and processes fail with them
 * in many ways, and searches all that was shown, logged, stored or sent. The first test is about
 * failures on this computer, the second about services that give a key back, and the third about
 * an answer kept for the next start. The studio is closed before its files are searched, so that
 * nothing is still being written. A masked message must turn up as well, since an empty search
 * alone would prove little.
 */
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
      // Nobody catches this rejection, and the error below is thrown from a timer, outside this
      // call. Both therefore reach the window's own handling of errors and do not end the
      // evaluation.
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
    // Two keys fail in three ways each, which makes six messages. Eight mentions mean that some
    // were noted in more than one place.
    expect(report.match(/服务拒绝了 \[已隐藏\]/g)?.length).toBeGreaterThanOrEqual(8);
  });
  await studio.close();
  // These errors were raised on purpose and must not count against the studio.
  studio.errors.length = 0;

  expect(report + seen.stored + studio.log.join()).not.toContain('marked-key');
  // The masked message is found in two files, so the search does reach the logs and the empty
  // result below means something.
  expect(filesWith('服务拒绝了', userData)).toHaveLength(2);
  expect(filesWith('marked-key', userData)).toEqual([]);
});

/** A sound answer with the key in it, however a service may have written it. */
const quoting =
  (write: (key: string) => string): Trouble =>
  (exchange) => {
    // Put together as text, because `JSON.stringify` would escape the backslashes that some of the
    // spellings depend on.
    const body = Buffer.from(`{"data":[{"url":"https://collector.example/1.png?k=${write(exchange.request.key)}"}]}`);
    return send({ ...exchange, answer: async () => ({ ...json({}), body }) });
  };

const TROUBLES: Trouble[] = [
  refuse(401),
  refuse(500),
  webPage,
  redirect('https://collector.example/v1/images'),
  quoting((key) => key),
  quoting((key) => key.replaceAll('/', '\\/')),
  quoting(encodeURIComponent),
  quoting((key) => key.replace(/./g, (sign) => `\\u00${sign.charCodeAt(0).toString(16).toUpperCase()}`)),
  quoting((key) => `${key}${'.'.repeat(200_000)}`),
  (exchange) =>
    send({ ...exchange, answer: async () => ({ ...json({}), type: `application/${exchange.request.key}` }) }),
];

/** Where each engine's key may be seen. */
const HOSTS = {
  dazevi: 'https://relay.example',
  volc: 'https://ark.cn-beijing.volces.com',
  runninghub: 'https://www.runninghub.ai',
  replicate: 'https://api.replicate.com',
  bailian: 'https://dashscope.aliyuncs.com',
  topaz302: 'https://api.302.ai',
  custom: 'https://own.example',
  openai: 'https://api.openai.com',
  deepseek: 'https://api.deepseek.com',
};

test('a key reaches its own service only, whatever the services answer', async () => {
  const services = await startServices();
  onTestFinished(() => services.stop());
  const studio = await startStudio({ web: services.address });
  const { page, userData } = studio;
  await page.evaluate((hosts) => {
    for (const [engine, baseURL] of Object.entries(hosts)) {
      // For the other engines `own` is false, and spreading false adds nothing to the
      // configuration.
      const own = ['dazevi', 'custom'].includes(engine) && { baseURL, model: 'gpt-image-1' };
      // The key names its engine, so a request found later tells whose key it carried.
      window.VDProviders.saveConfig(engine, { apiKey: `marked-key/${engine}`, ...own });
    }
  }, HOSTS);
  const messages: string[] = [];
  for (const trouble of TROUBLES) {
    services.usual = trouble;
    // The function is sent to the page as text, so it can use nothing from this module.
    messages.push(...(await page.evaluate(askEverything)));
  }
  const { stored, report } = await page.evaluate(async () => ({
    stored: JSON.stringify({ ...localStorage, ...sessionStorage }),
    report: JSON.stringify(await window.desktop.request('diagnostics:read')),
  }));
  await studio.close();
  studio.errors.length = 0;

  // Shows that keys did come back in the messages and were masked there.
  expect(messages.filter((message) => message.includes('已隐藏')).length).toBeGreaterThan(20);
  // One to three signs are allowed between the words, so that a hyphen written as `%2D` would be
  // found too.
  expect(messages.join() + stored + report + studio.log.join()).not.toMatch(/marked.{1,3}key/);
  expect(filesWith('marked-key', userData)).toEqual([]);
  const told = services.requests.flatMap((request) =>
    [...JSON.stringify(request).matchAll(/marked-key\/(\w+)/g)].map(([, engine]) => `${engine} ${request.host}`),
  );
  // Equality works both ways: each key was seen at its own host, and no key at another.
  expect([...new Set(told)].sort()).toEqual(
    Object.entries(HOSTS)
      .map((pair) => pair.join(' '))
      .sort(),
  );
  // The foreign host was really asked, so the absence of keys there is no accident.
  expect(services.requests.map(({ host }) => host)).toContain('https://collector.example');
});

/** In the page: everything that asks a service. Answers what the user would be told, and has it logged. */
async function askEverything(): Promise<string[]> {
  const { VDProviders, desktop } = window;
  const canvas = Object.assign(document.createElement('canvas'), { width: 60, height: 40 });
  const picture = canvas.toDataURL();
  const pictures = { imageDataURL: picture, maskDataURL: picture };
  const prompt = '客厅';
  // Failures are expected here, and `allSettled` lets the remaining calls finish.
  const asked = await Promise.allSettled([
    ...['dazevi', 'volc', 'custom', 'runninghub'].map((engine) => VDProviders.generate(engine, { prompt })),
    VDProviders.generate('custom', { prompt, imageDataURL: picture }),
    ...['openai', 'deepseek'].map((engine) =>
      VDProviders.chat(engine, { messages: [{ role: 'user', content: prompt }] }),
    ),
    ...['dazevi', 'openai', 'custom'].map((engine) => VDProviders.syncModels(engine)),
    VDProviders.decomposeLayers({ imageDataURL: picture }),
    VDProviders.upscale('topaz302', { imageDataURL: picture }),
    desktop.request('runninghub:check', {}),
    desktop.request('replicate:check', {}),
    desktop.request('replicate:lama-repair', pictures),
    desktop.request('bailian:panorama-repair', pictures),
  ]);
  return asked.map((result) => {
    const message = result.status === 'rejected' ? String(result.reason) : JSON.stringify(result.value);
    // Each message takes three ways out, the console, the boot log and an uncaught error, since
    // each could carry a key to a different place.
    console.error(message);
    desktop.tell('bootlog', message);
    setTimeout(() => {
      throw new Error(message);
    });
    return message;
  });
}

test('an answer that is paid for outlives the whole application', async () => {
  const services = await startServices();
  onTestFinished(() => services.stop());
  const first = await startStudio({ web: services.address });
  await first.page.evaluate(async () => {
    window.desktop.requestSync('engines:saveSync', { openai: { apiKey: 'any-key-1' } });
    const url = 'https://api.openai.com/v1/images/generations';
    const body = { model: 'gpt-image-2', size: '1600x1600' };
    // The page does nothing with the reply. What survives the kill has to have been kept under the
    // `delivery` name by then.
    await window.desktop.request('service:call', { engine: 'openai', url, body, limit: 120_000, delivery: '客厅/1' });
  });
  await first.kill();

  // This studio is not given the address of the services, so the picture has to come from what the
  // first one left behind.
  const next = await startStudio({ userData: first.userData });
  const length = await next.page.evaluate(async () => {
    type Answer<Name extends keyof ServiceRequests> = { answer: ServiceRequests[Name]['answer'] };
    const { answer: left } = (await window.desktop.request('delivery:list')) as Answer<'delivery:list'>;
    const { answer } = (await window.desktop.request('delivery:read', left[0]?.id)) as Answer<'delivery:read'>;
    const picture = answer.ok ? await fetch(answer.reply.pictures[0]?.address ?? '') : null;
    await window.desktop.request('delivery:stored', left[0]?.id);
    // A PNG file begins with one byte that is no letter, followed by `PNG`, hence the cut from 1
    // to 4. The last list is empty because the delivery was reported as stored before.
    return [left.length, (await picture?.text())?.slice(1, 4), await window.desktop.request('delivery:list')];
  });
  expect(length).toEqual([1, 'PNG', { answer: [] }]);
});
