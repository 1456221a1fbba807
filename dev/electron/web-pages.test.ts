/*
 * Loads a page in a hidden window while `STAND_IN_WEB` names a local server, then follows one
 * redirect and posts an order from within the page. The server notes every request before it
 * answers. That list is compared last, so it shows both the order of requests and which cookies
 * went with them.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { app, BrowserWindow } from 'electron';
import { expect, test, vi } from 'vitest';

test('the server that answers for all others does so for pages, too: with cookies, redirects and what is sent', async () => {
  // By Electron's rule an application without this listener quits when its last window closes, as
  // happens at `destroy()` below.
  app.on('window-all-closed', () => {});
  const asked: unknown[] = [];
  const server = createServer(async (request, response) => {
    const { url = '', method, headers } = request;
    asked.push([method, url, headers.cookie, await text(request)]);
    // Cookies go out with the redirect as well, so `/new` is already asked for with both.
    if (url.endsWith('/old')) response.setHeader('location', '/new').statusCode = 302;
    response.setHeader('set-cookie', ['a=1', 'b=2']);
    response.setHeader('content-type', 'text/html').end('<title>shop</title>');
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const web = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  vi.stubEnv('STAND_IN_WEB', web);

  const window = new BrowserWindow({ show: false, webPreferences: { partition: 'shop' } });
  await window.loadURL('https://shop.example/old');
  const page = window.webContents;
  expect(page.getURL()).toBe('https://shop.example/new');
  expect(await page.executeJavaScript('document.cookie')).toBe('a=1; b=2');
  await page.executeJavaScript("fetch('/order', { method: 'POST', body: '椅子' }).then((answer) => answer.text())");
  window.destroy();
  server.close();
  vi.unstubAllEnvs();
  // A browser may ask for an icon by itself.
  const orders = asked.filter((each) => !String(each).includes('favicon'));
  expect(orders).toEqual([
    ['GET', '/https://shop.example/old', undefined, ''],
    ['GET', '/https://shop.example/new', 'a=1; b=2', ''],
    ['POST', '/https://shop.example/order', 'a=1; b=2', '椅子'],
  ]);
});
