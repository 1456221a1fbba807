/*
 * Opens real Electron windows with `openSideWindow` and lets them browse a small HTTP server on
 * the loopback address. `beforeAll` starts that server and stores its address in `shop`, which the
 * tests read when they run. Before each test a new main window is made, and the mocked
 * `mainWindow` hands it out, so that side windows are tied to it. The server notes the cookies it
 * receives in a shared list, which one test empties and then compares.
 */
import { once } from 'node:events';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { app, BrowserWindow, dialog, session } from 'electron';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../../dev/remove-folder.js';
import { openSideWindow } from './side-window';
import { mainWindow } from './window';

// Vitest moves this above the imports, so `side-window` gets the mocked `mainWindow` too.
vi.mock('./window');

/** A shop: whoever comes is known by a cookie, can look for a picture, and opens goods in windows of their own. */
const PAGES: Record<string, string> = {
  '/search': `<input type="file" id="picture">
    <a id="goods" target="_blank" href="/goods/1">goods</a> <a id="help" target="_blank" href="/help">help</a>
    <script>
      picture.onchange = async () => { document.title = await picture.files[0].text() };
      onbeforeunload = (event) => event.preventDefault();
    </script>`,
  '/help': `<a id="goods" target="_blank" href="/goods/2">goods</a>`,
};

let shop: string;
let main: BrowserWindow;
/**
 * What each request for `/search` brought along, in order; `undefined` where the browser sent no
 * cookie.
 */
const cookies: (string | undefined)[] = [];
const folder = mkdtempSync(join(tmpdir(), 'side-window-'));

const server = createServer(({ url = '', headers }, response) => {
  if (url === '/search') cookies.push(headers.cookie);
  response.setHeader('set-cookie', 'customer=7; max-age=9999');
  // A path without an entry in `PAGES` is answered with its own address as a heading, so
  // `/goods/1` needs no page.
  response.setHeader('content-type', 'text/html').end(`<!doctype html>${PAGES[url] ?? `<h1>${url}</h1>`}`);
});
beforeAll(async () => {
  // Otherwise the last window would take this process along.
  app.on('window-all-closed', () => {});
  // Port 0 lets the system choose a free one, which can be asked for only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  shop = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(async () => {
  server.close();
  // The user data goes next, where the browser may still be writing.
  await session.fromPartition(shopWindow.partition).cookies.flushStore();
  removeFolder(folder);
});
beforeEach(() => {
  main = new BrowserWindow();
  vi.mocked(mainWindow).mockReturnValue(main);
  // Vitest runs the returned function after the test. Side windows still open then go with the
  // main one.
  return () => main.destroy();
});

const shopWindow = { title: '以图搜图', width: 900, height: 700, partition: 'persist:shop', show: false };
const isGoods = (address: string) => address.startsWith(`${shop}/goods/`);
/** The page answers before it is pressed: that can lead away from it. */
const click = (window: BrowserWindow, id: string) =>
  window.webContents.executeJavaScript(
    `if (!document.getElementById('${id}')) throw new Error('not there yet');
    setTimeout(() => document.getElementById('${id}').click());`,
    true,
  );

test('a picture is looked for in a shop, and the goods that are opened there are known, from a pop-up too', async () => {
  const arrived = vi.fn();
  const search = openSideWindow({
    ...shopWindow,
    arrived,
    // Goods get no window of their own: their address is loaded in the window that asked, and the
    // answer `false` stops the new one.
    mayOpen(address, from) {
      // Whoever closes the window early ends the loading.
      if (isGoods(address)) from.loadURL(address).catch(() => {});
      return !isGoods(address);
    },
  });
  await search.loadURL(`${shop}/search`);

  const picture = join(folder, 'sofa.txt');
  writeFileSync(picture, 'a sofa');
  const page = search.webContents;
  // A page's script may not put a file into a file field, so the debugging protocol does it.
  page.debugger.attach('1.3');
  const { root } = await page.debugger.sendCommand('DOM.getDocument', { depth: -1 });
  // `#missing` matches nothing; the second half of the list finds the field.
  const field = { nodeId: root.nodeId, selector: '#missing, input[type=file]' };
  const { nodeId } = await page.debugger.sendCommand('DOM.querySelector', field);
  await page.debugger.sendCommand('DOM.setFileInputFiles', { nodeId, files: [picture] });
  page.debugger.detach();
  // The title changes only after the page has read the file, which shows that its contents arrived
  // and not just its name.
  await vi.waitFor(async () => expect(await page.executeJavaScript('document.title')).toBe('a sofa'));

  await click(search, 'help');
  await vi.waitFor(() => expect(arrived).toHaveBeenLastCalledWith(`${shop}/help`, expect.anything()));
  // The second argument is the window that has arrived: the pop-up, which `follow` has taken on
  // with the same options.
  const help: BrowserWindow = arrived.mock.lastCall?.[1];
  expect(help).not.toBe(search);
  // `click` fails while the link is not there yet, so it is repeated until the page has it.
  await vi.waitFor(() => click(help, 'goods'));
  await vi.waitFor(() => expect(arrived).toHaveBeenLastCalledWith(`${shop}/goods/2`, help));

  // This page asks to stay in `onbeforeunload`. It is left all the same, because `follow`
  // overrules that.
  await click(search, 'goods');
  await vi.waitFor(() => expect(arrived).toHaveBeenLastCalledWith(`${shop}/goods/1`, search));
  // Both goods were loaded in windows that were already there, so there are three and not five.
  expect(BrowserWindow.getAllWindows()).toEqual([main, search, help]);
  search.close();
  // The pop-up has closed with the window that it came from.
  expect(BrowserWindow.getAllWindows()).toEqual([main]);
});

test('who is known in a shop is known there the next time, and nowhere else', async () => {
  cookies.length = 0;
  // The first visit brings no cookie and is given one, the second brings it back, and the third
  // has a partition of its own and brings none.
  for (const partition of ['persist:other', 'persist:other', 'persist:third']) {
    const window = openSideWindow({ ...shopWindow, partition });
    await window.loadURL(`${shop}/search`);
    window.close();
    await session.fromPartition(partition).cookies.flushStore();
  }
  expect(cookies).toEqual([undefined, 'customer=7', undefined]);
});

test('the user is told of a page that cannot be had, and can try again', async () => {
  const away = createServer((_request, response) => void response.end('<h1>goods</h1>'));
  await once(away.listen(0, '127.0.0.1'), 'listening');
  const { port } = away.address() as AddressInfo;
  // The port was only needed for its number. Now that it is closed, a connection to it is refused.
  await new Promise((resolve) => away.close(resolve));
  // Answers in the user's place, but has the server listen on the same port first, so that the
  // second attempt succeeds.
  const asked = vi.spyOn(dialog, 'showMessageBox').mockImplementation(async () => {
    await once(away.listen(port, '127.0.0.1'), 'listening');
    return { response: 0, checkboxChecked: false };
  });
  const window = openSideWindow(shopWindow);
  // The promise belongs to the first attempt and fails, even though the page appears later.
  await expect(window.loadURL(`http://127.0.0.1:${port}/`)).rejects.toThrow();
  const text = () => window.webContents.executeJavaScript('document.body.innerText');
  await vi.waitFor(async () => expect(await text()).toBe('goods'));
  expect(asked).toHaveBeenCalledTimes(1);
  window.close();
  away.close();
});

test('it stays while the designer is asked whether to quit, and closes with the main window', async () => {
  const window = openSideWindow(shopWindow);
  await window.loadURL(`${shop}/search`);
  // Refuses one close only, as the main window does while it asks. The `main.close()` further down
  // goes through.
  main.once('close', (event) => event.preventDefault());
  app.quit();
  // Quitting has told this window to close as well, but the flag set at `before-quit` held it.
  expect(window.isDestroyed()).toBe(false);
  main.close();
  expect(window.isDestroyed()).toBe(true);
  vi.mocked(mainWindow).mockReturnValue(null);
  expect(() => openSideWindow(shopWindow)).toThrow('应用窗口已关闭');
});
