/*
 * Tests how products get from shops into the app, in three stages: the parser alone on strings of
 * HTML, then the page reader and the picture saver over requests, then the marketplace search in
 * real Electron windows. One set of local services answers for the whole run. A test that needs a
 * special answer queues it with services.next before it sets off the request, so the order of
 * these calls matters.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { app, BrowserWindow, session } from 'electron';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { startServices } from '../../../dev/services/index.js';
import { drawSofa } from '../../../dev/services/shops.js';
import { mainWindow } from '../../shell/main/window';
import { searchMarketplace, TAOBAO_PARTITION } from './marketplace';
import { productMetadataFromHtml } from './product-html';
import { readProductPage, saveProductImage } from './product-page';

// Vitest lifts this above the imports, so the marketplace code already gets the mocked mainWindow;
// its suite decides below which window that returns.
vi.mock('../../shell/main/window');

/**
 * Awaited at the top level, because the address has to be known before the first hook stubs it
 * into the environment.
 */
const services = await startServices();
afterAll(() => services.stop());
// Set again for each test, since the hook below takes back every stubbed variable.
beforeEach(() => vi.stubEnv('STAND_IN_WEB', services.address));
afterEach(() => void vi.unstubAllEnvs());

/**
 * This address and the next share the id 7 and differ in their host and its page, so a test that
 * mixes them up gets the wrong product.
 */
const SOFA = 'https://item.taobao.com/item.htm?id=7';
const CHAIR = 'https://detail.tmall.com/item.htm?id=7';

/** The next request is answered so, whatever it asks for. */
const answer = (body: string | Buffer, type = 'text/html', status = 200) =>
  services.next(async ({ response }) => void response.writeHead(status, { 'content-type': type }).end(body));

describe('a page says of its product', () => {
  const read = (html: string) => productMetadataFromHtml(html, 'https://shop.example/goods/1');
  const record = (value: object) => `<script type="application/ld+json">${JSON.stringify(value)}</script>`;

  // Each row holds a name, the HTML and the fields that matter. In the last row the first part of
  // 10,000 characters already opens more than 3,000 elements; that is beyond the 1,000 allowed, so
  // parsing stops there and the title behind them is never seen.
  test.each([
    [
      'the first name that is one',
      `<meta property="og:title" content=""><META content='A "soft" sofa, it&#39;s new' name="OG:Title"><meta name="og:title" content="B">`,
      { title: `A "soft" sofa, it's new` },
    ],
    [
      'its title before a record',
      `<title> A &amp;\n B </title>${record({ '@type': 'Product', name: 'C' })}`,
      { title: 'A & B' },
    ],
    [
      'what a record within others has',
      record({
        '@graph': [
          { '@type': 'WebPage', name: 'the page' },
          {
            '@type': ['Thing', 'Product'],
            name: 'A',
            brand: { name: 'B' },
            image: ['/a.jpg', '/b.jpg'],
            offers: [{ price: '1,299.00' }, { price: 5 }],
          },
        ],
      }),
      { title: 'A', brand: 'B', image: 'https://shop.example/a.jpg', price: 1299 },
    ],
    ['the lower price', record({ '@type': 'Product', offers: { lowPrice: 88, highPrice: 99 } }), { price: 88 }],
    [
      'a record written as a text',
      record({ '@type': 'Product', name: 'A' })
        .replaceAll('"Product"', '&quot;Product&quot;')
        .replaceAll('"', '&quot;')
        .replace('type=&quot;application/ld+json&quot;', 'type="application/ld+json"'),
      { title: 'A' },
    ],
    ['the first price of a range', '<meta itemprop="price" content="¥1,299.50 - ¥2,000">', { price: 1299.5 }],
    ['the price behind other numbers', '<meta itemprop="price" content="第2件半价 ¥ 199">', { price: 199 }],
    [
      'the lower end of what is marked as the price',
      '<title>A</title><b itemprop="price"><i>¥</i>399<br>-899</b><b itemprop="price">5</b>',
      { price: 399 },
    ],
    [
      'the lower price of several offers in one',
      record({
        '@type': 'Product',
        offers: { '@type': 'AggregateOffer', offers: [{ price: '399起' }, { price: 899 }] },
      }),
      { price: 399 },
    ],
    ['no price in words', '<meta itemprop="price" content="面议">', { price: 0 }],
    [
      'a picture of another server',
      '<meta name="og:image" content="//pictures.example/a.jpg?x=1&amp;y=2">',
      { image: 'https://pictures.example/a.jpg?x=1&y=2' },
    ],
    [
      'no picture that only stands for the one to come',
      '<title>A</title><meta name="og:image" content="data:image/gif;base64,R0lGODlhAQABAAAAACw=">',
      { title: 'A', image: '' },
    ],
    [
      'nothing in a list without end',
      `<script type="application/ld+json">[${'[],'.repeat(300_000)}1]</script>`,
      { title: '' },
    ],
    [
      'nothing behind elements without end, each of which would be looked for among all others',
      `${'<b>'.repeat(20_000)}${'</i>'.repeat(20_000)}<title>A</title>`,
      { title: '' },
    ],
  ])('%s', (_what, html, product) => {
    // Only the fields named in a row are compared; the others may hold anything.
    expect(read(html)).toMatchObject(product);
  });
});

describe("a shop's page is read", () => {
  test('however it is written', async () => {
    // Compared in full: a title alone makes a product known, and what the page doesn't say comes
    // back as an empty brand and a price of 0.
    expect(await readProductPage(SOFA)).toEqual({
      ok: true,
      link: SOFA,
      title: '云朵三人沙发 米白羊羔绒-商城',
      brand: '',
      image: 'https://pictures.shop.example/e8dcc8',
      price: 0,
    });
    expect(await readProductPage(CHAIR)).toMatchObject({ title: '胡桃木单人椅-商城' });
  });

  // The server sends a title and then blanks for as long as the connection stands. The reader asks
  // for at most 7,500,000 bytes, about seven of these chunks of 1 MiB, so it can only answer if it
  // stops by itself.
  test('no further than it has to be', async () => {
    let isEnded = false;
    services.next(async ({ response }) => {
      response.writeHead(200, { 'content-type': 'text/html' }).write('<title>A sofa</title>');
      const more = () => {
        // Writes until the buffer is full, which write tells by returning false; the drain event
        // then goes on from here.
        while (!isEnded && response.write(' '.repeat(2 ** 20)));
      };
      response.on('drain', more).on('close', () => {
        isEnded = true;
      });
      more();
    });
    expect(await readProductPage(SOFA)).toMatchObject({ ok: true, title: 'A sofa' });
    // The server hears of the closed connection a little after the reader has answered, hence the
    // wait.
    await vi.waitFor(() => expect(isEnded).toBe(true));
  });

  test('and says why not', async () => {
    // Without a scheme this can't be parsed as a URL. Neither this address nor the next one leads
    // to a request, so no answer is queued for them.
    expect(await readProductPage('item.taobao.com')).toEqual({ ok: false, msg: '商品链接格式不正确' });
    expect(await readProductPage('ftp://shop.example')).toEqual({ ok: false, msg: '只支持 http/https 商品链接' });
    answer('', 'text/html', 503);
    expect(await readProductPage(SOFA)).toEqual({ ok: false, msg: '商品页返回 HTTP 503' });
    // A picture alone doesn't make a product known: there has to be a title, a brand or a price
    // above 0.
    answer('<meta property="og:image" content="/a.jpg">');
    expect(await readProductPage(SOFA)).toEqual({ ok: false, msg: '商品页没有提供可读取的标题或价格' });
    // The item page itself is admitted; it is the redirect's target that refuseLogin turns down.
    services.next(async ({ response }) => {
      response.writeHead(302, { location: 'https://login.taobao.com/member/login.jhtml' }).end();
    });
    expect(await readProductPage(SOFA)).toEqual({ ok: false, msg: expect.stringContaining('需要登录') });
  });

  test('nowhere on this computer, nor in its network', async () => {
    const refused = { ok: false, msg: expect.stringContaining('内部网络') };
    // Loopback first, then a private IPv4 address in its IPv6 notation, which a check of dotted
    // addresses alone would miss.
    expect(await readProductPage('http://127.0.0.1:8188/')).toEqual(refused);
    expect(await saveProductImage('', 'http://[::ffff:192.168.1.1]/a.jpg')).toEqual(refused);
    // Here the first address is a public one, so the check has to be made again for each redirect.
    services.next(async ({ response }) => {
      response.writeHead(302, { location: 'http://169.254.169.254/latest/meta-data' }).end();
    });
    expect(await readProductPage(SOFA)).toEqual(refused);
  });
});

test("a product's picture becomes one of the project's, and an error page doesn't", async () => {
  const project = mkdtempSync(join(tmpdir(), 'project-'));
  const sofa = await drawSofa('#7c8c7a');
  const save = () => saveProductImage(project, 'https://pictures.shop.example/a.png');
  // The declared type says PNG, yet the stored name below ends in .jpg: saveProductImage passes on
  // only the bytes, so the header has no say.
  answer(sofa, 'image/png; charset=x');
  const saved = await save();
  // The size is that of the picture itself and not of its thumbnail, which is made for a width of
  // 96.
  expect(saved).toMatchObject({ ok: true, width: 800, height: 800, thumb: expect.stringMatching(/^data:image\/png/) });
  // Narrows the Outcome for the compiler; after a failure the empty name wouldn't match the
  // pattern below.
  const name = saved.ok ? saved.name : '';
  expect(name).toMatch(/^content-taobao-[\w-]{36}\.jpg$/);
  expect(readFileSync(join(project, 'Content', name)).equals(sofa)).toBe(true);

  // The reverse of the case above: declared as a picture, but the bytes are none.
  answer('<h1>Not for you</h1>', 'image/jpeg');
  expect(await save()).toMatchObject({ ok: false });
  answer('', 'image/jpeg');
  expect(await save()).toEqual({ ok: false, msg: '商品图片大小异常' });
  // 21 MiB, just above the limit of 20.
  answer(Buffer.alloc(21 * 2 ** 20), 'image/jpeg');
  expect(await save()).toEqual({ ok: false, msg: '商品图片大小异常' });
  // The three failures have left no file behind, not even a partial one.
  expect(readdirSync(join(project, 'Content'))).toEqual([name]);
});

describe('the marketplace', () => {
  let main: BrowserWindow;
  let crop: string;
  beforeAll(async () => {
    // Otherwise the last window would take this process along.
    app.on('window-all-closed', () => {});
    crop = `data:image/jpeg;base64,${(await drawSofa('#7c8c7a')).toString('base64')}`;
  });
  // The function returned here is run by Vitest after each test, so the next one begins without
  // this window.
  beforeEach(() => {
    main = new BrowserWindow();
    vi.mocked(mainWindow).mockReturnValue(main);
    return () => main.destroy();
  });
  // The user data goes next, where the browser may still be writing.
  afterAll(() => session.fromPartition(TAOBAO_PARTITION).cookies.flushStore());

  // What searches keep in the temporary folder, found by its prefix; it shows whether they clean
  // up.
  const crops = () => readdirSync(tmpdir()).filter((name) => name.startsWith('virda-taobao-'));
  // Starts a search without awaiting its result, which comes only once the user chooses, closes
  // the window or the signal aborts. The windows are noted before the search starts, so that the
  // new one can be told from the main window and from other searches.
  const open = (keyword = '') => {
    const ending = new AbortController();
    const opened = vi.fn();
    const before = new Set(BrowserWindow.getAllWindows());
    const result = searchMarketplace({ dataURL: crop, keyword }, { signal: ending.signal, report: opened });
    const window = vi.waitUntil(() => BrowserWindow.getAllWindows().find((each) => !before.has(each)));
    return { result, window, opened, ending };
  };
  // The true makes the script count as a user's gesture.
  const run = (window: BrowserWindow, script: string) => window.webContents.executeJavaScript(script, true);
  /** The page answers before it is pressed: that can lead away from it. */
  const press = (window: BrowserWindow, selector: string) =>
    run(
      window,
      `if (!document.querySelector('${selector}')) throw new Error('not there yet');
      setTimeout(() => document.querySelector('${selector}').click());`,
    );
  // The address has to be written exactly as in the link, and without a single quote, which would
  // end the string in the script.
  const choose = (window: BrowserWindow, address: string) => press(window, `[href="${address}"]`);

  test('is given the picture, also behind its login, and answers what the user opens there', async () => {
    services.asksWhoIsThere = true;
    const { result, window, opened } = open('米白 沙发');
    const search = await window;
    expect(opened).toHaveBeenCalledWith('opened');
    // Tried again until the login is there, as press throws before that.
    await vi.waitFor(() => press(search, '#login'));
    await vi.waitFor(async () => expect(await run(search, 'asked.textContent')).toMatch(/^已上传 \d{4}/));
    // While the search is open, its picture has to stay on the disk for the page to take.
    expect(crops()).toHaveLength(1);
    await choose(search, CHAIR);
    expect(await result).toEqual({
      ok: true,
      product: {
        link: CHAIR,
        title: '胡桃木单人椅',
        brand: '北欧家居旗舰店',
        image: 'https://pictures.shop.example/8a5a3c',
        price: 1299.5,
      },
    });
    // The window may close a little after the result has come; the picture has to be gone by then
    // as well.
    await vi.waitFor(() => expect(BrowserWindow.getAllWindows()).toEqual([main]));
    expect(crops()).toEqual([]);
  });

  test('is read until it has said its price, and where its picture will come from', async () => {
    const { result, window } = open();
    const search = await window;
    // Throws, and is tried again, until the page has its main element.
    await vi.waitFor(() => run(search, 'document.querySelector("main").id'));
    // The price comes between the first look and the second one, however late these are.
    const late = `const find = document.querySelector.bind(document);
      document.querySelector = (part) => {
        if (part === 'h1') setTimeout(() => document.body.insertAdjacentHTML('beforeend', '<p class="price">¥880</p>'));
        return find(part);
      };`;
    const picture =
      '<p class="mainPic"><img src="data:image/gif;base64,R0lGODlhAQABAAAAACw=" data-src="//a.example/7">';
    // The pattern keeps this answer for the item page, so that another request from the open
    // window doesn't use it up.
    services.next(
      async ({ response }) =>
        void response
          .writeHead(200, { 'content-type': 'text/html' })
          .end(`<h1>Sofa</h1>${picture}<script>${late}</script>`),
      /item\.htm/,
    );
    // The first look finds the heading but no price. Its search for h1 has set off the timer that
    // adds ¥880, so the look 700 ms later finds the price, and the looking ends there.
    await choose(search, SOFA);
    expect(await result).toMatchObject({
      ok: true,
      product: { title: 'Sofa', price: 880, image: 'https://a.example/7' },
    });
  });

  // Three searches are open side by side. One window is closed and one search aborted, which both
  // give the same answer, while the first has to stay usable.
  test('answers each search by itself, and none without a choice', async () => {
    const one = open();
    const first = await one.window;
    const other = open();
    (await other.window).close();
    const third = open();
    await third.window;
    third.ending.abort();
    const closed = { ok: false, msg: '已关闭淘宝搜索窗口' };
    expect(await other.result).toEqual(closed);
    expect(await third.result).toEqual(closed);
    await vi.waitFor(() => run(first, 'asked.id'));
    // This leads into the local network and must not take the window away: the link pressed next
    // is on the page that was there before.
    await run(first, 'location.href = "http://192.168.1.1/"');
    await choose(first, SOFA);
    expect(await one.result).toMatchObject({ ok: true, product: { link: SOFA, price: 3280 } });
    // The signal passed here was never aborted, so it is the GIF that gets refused.
    const gif = { dataURL: 'data:image/gif;base64,R0lG' };
    expect(await searchMarketplace(gif, { signal: one.ending.signal, report: vi.fn() })).toEqual({
      ok: false,
      msg: '缺少可上传的软装裁图',
    });
  });
});
