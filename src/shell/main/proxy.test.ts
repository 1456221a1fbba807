import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { net, session } from 'electron';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { PROXY_BYPASS_RULES, setProxy } from './proxy';

const asked: string[] = [];
const server = createServer((request, response) => {
  asked.push(request.url ?? '');
  response.end('from the proxy');
});
const address = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)));
afterAll(() => server.close());
beforeEach(() => setProxy('direct'));

test('with a proxy of the user, requests abroad go through it and those to services in China do not', async () => {
  expect(await setProxy('custom', address())).toEqual({ ok: true, rules: address(), bypass: PROXY_BYPASS_RULES });
  expect(await (await net.fetch('http://pictures.example/1.png')).text()).toBe('from the proxy');
  await expect(net.fetch('http://pictures.invalid.cn/2.png')).rejects.toThrow();
  expect(asked).toEqual(['http://pictures.example/1.png']);

  expect(await setProxy('direct')).toEqual({ ok: true, rules: 'direct://', bypass: '' });
  await expect(net.fetch('http://pictures.invalid/2.png')).rejects.toThrow();
  expect(asked).toHaveLength(1);
});

test.each([
  ['system', 'http://127.0.0.1:1', ''],
  ['a mode of tomorrow', '', ''],
  ['custom', '', PROXY_BYPASS_RULES],
])('%s with "%s" follows the system', async (mode, custom, bypass) => {
  const apply = vi.spyOn(session.defaultSession, 'setProxy');
  expect(await setProxy(mode, custom)).toEqual({ ok: true, rules: '(系统默认)', bypass });
  expect(apply).toHaveBeenLastCalledWith({ mode: 'system' });
});

test.each([
  ['127.0.0.1:7890', true],
  ['socks5://[::1]:1080', true],
  ['http=one.example:80;https=two.example, direct://', true],
  ['我的代理', false],
  ['7890', false],
  ['http://127.0.0.1:7890/', false],
  ['http://127.0.0.1:78900', false],
  ['http://name:password@proxy.example:80', false],
  ['file:///etc/passwd', false],
])('the address %s is taken: %s', async (custom, ok) => {
  const apply = vi.spyOn(session.defaultSession, 'setProxy').mockClear();
  expect(await setProxy('custom', custom)).toMatchObject(ok ? { ok } : { ok, msg: expect.stringContaining('无效') });
  expect(apply).toHaveBeenCalledTimes(ok ? 1 : 0);
});

test('a refusal of the platform is answered', async () => {
  vi.spyOn(session.defaultSession, 'setProxy').mockRejectedValueOnce(new Error('refused'));
  expect(await setProxy('direct')).toEqual({ ok: false, msg: 'refused' });
});
