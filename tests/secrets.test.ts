import { expect, test, vi } from 'vitest';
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
