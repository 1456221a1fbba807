import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { session } from 'electron';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { askServer } from './ask-server';
import { isNearby, leadNearby } from './nearby';
import { outwardRoad } from './outward-road';

vi.mock('./nearby', { spy: true });

const reached = vi.fn();
const server = createServer((_request, response) => response.end('a page')).on('connection', reached);
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
const { port } = server.address() as AddressInfo;
afterAll(() => server.close());
afterEach(() => {
  vi.restoreAllMocks();
  vi.mocked(leadNearby).mockReset();
  reached.mockClear();
});

const visit = (url: string) =>
  askServer({ url, limit: 120_000, road: outwardRoad }, async ({ status, parts }) => {
    let text = '';
    for await (const part of parts) text += part;
    return { status, text };
  });

test.each([
  ['http://127.0.0.1', true],
  ['http://2130706433', true],
  ['http://0x7f.1', true],
  ['http://localhost.', true],
  ['http://shop.localhost', true],
  ['http://192.168.1.1', true],
  ['http://169.254.169.254', true],
  ['http://[::1]', true],
  ['http://[::]', true],
  ['http://[::ffff:10.0.0.1]', true],
  ['http://[::127.0.0.1]', true],
  ['http://[64:ff9b::192.168.1.1]', true],
  ['http://[fe80::1]', true],
  ['http://[fd00::1]', true],
  ['http://93.184.215.14', false],
  ['http://[64:ff9b::93.184.215.14]', false],
  ['http://[2606:2800:21f:cb07:6820:80da:af6b:8b2c]', false],
])('%s lies nearby: %s', async (address, nearby) => {
  expect(await isNearby(new URL(address))).toBe(nearby);
});

test('a name counts as elsewhere for which a proxy has answered with addresses of its own', async () => {
  const resolveHost = vi.spyOn(session.defaultSession, 'resolveHost');
  const lies = (...addresses: string[]) => {
    const endpoints = addresses.map((address) => ({ address, family: 'unspec' as const }));
    resolveHost.mockResolvedValueOnce({ endpoints });
    return isNearby(new URL('https://pictures.example/1.png'));
  };
  expect(await lies('198.18.0.7', 'fc00::7')).toBe(false);
  expect(await lies('fc00::7')).toBe(true);
  expect(await lies('198.18.0.7', 'fd00::7')).toBe(true);
  expect(await lies('198.18.0.7', '192.168.1.1')).toBe(true);
});

test('a name that leads elsewhere when it is looked at, and home when it is asked, reaches nothing', async () => {
  const resolveHost = vi.spyOn(session.defaultSession, 'resolveHost');
  const leadsTo = (address: string) => ({ endpoints: [{ address, family: 'ipv4' as const }] });
  const name = new URL(`http://rebinding.example:${port}/admin`);
  for (const url of [name.href, name.href.replace('http:', 'https:')]) {
    resolveHost.mockResolvedValueOnce(leadsTo('93.184.215.14')).mockResolvedValue(leadsTo('127.0.0.1'));
    expect(await isNearby(new URL(url))).toBe(false);
    await expect(visit(url)).rejects.toThrow();
  }
  for (const host of ['127.0.0.1', 'localhost', '[::ffff:127.0.0.1]']) {
    const answer = await visit(`http://${host}:${port}/`).catch(() => ({ status: 0 }));
    expect(answer.status).not.toBe(200);
  }
  expect(reached).not.toHaveBeenCalled();
});

test('to a server elsewhere it leads, secured or not', async () => {
  vi.spyOn(session.defaultSession, 'resolveHost').mockResolvedValue({
    endpoints: [{ address: '127.0.0.1', family: 'ipv4' }],
  });
  vi.mocked(leadNearby).mockReturnValue(false);
  expect(await visit(`http://shop.example:${port}/`)).toEqual({ status: 200, text: 'a page' });
  await expect(visit(`https://shop.example:${port}/`)).rejects.toThrow();
  expect(reached).toHaveBeenCalledTimes(2);
});

test('of a name that leads nowhere it says so', async () => {
  await expect(visit('https://nowhere.invalid/')).rejects.toThrow('找不到服务器');
});
