/*
 * Opens written pages in frames of a real browser, because what matters here is what the browser
 * makes of the text: whether anything runs, how large pictures become, where captions would be
 * printed. The helpers fill a book with text that tries to break out of its place, and each test
 * changes just the fields it is about. Screen layout is measured on the elements, while the
 * printed one is calculated from the custom properties that the figures carry.
 */
import { expect, test } from 'vitest';
import { pictureURL } from '../../../canvas/test-nodes';
import { layoutStyleMeta } from '../../books/config/styles';
import { type WebBook, type WebItem, type WebPicture, webPage } from './page';

/**
 * It closes an attribute, then brings an image that fails and a script. Either would set a flag on
 * the top window, where the first test looks for it.
 */
const HOSTILE = `"><img src=x onerror="top.hasRun = true"><script>top.hasRun = true</script>'`;

function picture(width: number, height: number, place: number): WebPicture {
  return { url: pictureURL(width, height), width, height, caption: HOSTILE, place, marks: [{ x: 0.5, y: 0.5 }] };
}

function item(link: string): WebItem {
  const texts = { name: HOSTILE, category: HOSTILE, surface: HOSTILE, brand: HOSTILE, note: HOSTILE };
  return { ...texts, quantity: 1, price: '', link, product: '', crop: pictureURL(30, 20) };
}

function bookWith(fields: Partial<WebBook>): WebBook {
  const texts = {
    title: HOSTILE,
    subtitle: HOSTILE,
    concept: [HOSTILE],
    mark: HOSTILE,
    imprint: HOSTILE,
    date: '2026/3/5',
  };
  return { ...texts, style: layoutStyleMeta(), font: '', rooms: [], lists: [], ...fields };
}

async function open(book: WebBook, width = 1440): Promise<Document> {
  const frame = document.createElement('iframe');
  Object.assign(frame.style, { width: `${width}px`, height: '900px', border: 0 });
  // Listening starts before the frame is put into the document, so that its load cannot be missed.
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  frame.srcdoc = await webPage(book);
  document.body.append(frame);
  await loaded;
  if (!frame.contentDocument) throw new Error('the page is not there');
  return frame.contentDocument;
}

test('what stands in a book stays text on its web page, and no link of it runs anything', async () => {
  const links = ['javascript:top.hasRun=true', 'https://shop.example/?a=1&b="2"', 'data:text/html,x', ''];
  const room = { name: HOSTILE, pages: [{ title: HOSTILE, body: HOSTILE, pictures: [picture(60, 40, 1)] }] };
  const page = await open(bookWith({ rooms: [room], lists: [{ name: HOSTILE, items: links.map(item) }] }));
  expect(page.querySelector('h1')?.textContent).toBe(HOSTILE);
  // Nine images: one in the room, and for each of four items its crop on the card and again in the
  // list. The one script is the page's own.
  expect([page.querySelectorAll('img').length, page.querySelectorAll('script').length]).toEqual([9, 1]);
  const found = [...page.querySelectorAll<HTMLAnchorElement>('td a')].map(({ href, rel }) => [href, rel]);
  // Of four links, only the one with https becomes an anchor. The browser writes its quotation
  // marks as %22.
  expect(found).toEqual([['https://shop.example/?a=1&b=%222%22', 'noopener noreferrer']]);
  // Its own script runs, and nothing that anybody adds.
  expect(page.documentElement.className).toContain('has-script');
  // Its text has another digest than the one in the policy, so the browser refuses it although it
  // stands in the page.
  const added = page.createElement('script');
  added.textContent = 'top.hasRun = true';
  page.body.append(added);
  expect('hasRun' in window).toBe(false);
});

test.each([1440, 390])('in a window %i wide, pictures keep their shape and nothing leaves the page', async (width) => {
  const shapes = [
    [60, 40],
    [30, 60],
    [80, 45],
    [40, 40],
    [30, 40],
  ] as const;
  const pictures = shapes.map(([across, down], place) => picture(across, down, place + 1));
  // It leaves a notice and no image, so the images found below still go by the same index as the
  // shapes.
  const unreadable = { url: '', width: 0, height: 0, caption: '', place: 6 };
  const room = { name: '客厅', pages: [{ title: '', body: '', pictures: [...pictures, unreadable] }] };
  const page = await open(
    bookWith({ rooms: [room], hero: pictures[0], lists: [{ name: '', items: [item('')] }] }),
    width,
  );
  const shown = [...page.querySelectorAll<HTMLImageElement>('figure img')].map((image) =>
    image.getBoundingClientRect(),
  );
  for (const [place, [across, down]] of shapes.entries()) {
    const box = shown[place];
    expect((box?.width ?? 0) / (box?.height ?? 1)).toBeCloseTo(across / down, 1);
  }
  expect(page.querySelector('.missing')?.textContent).toBe('图片读取失败');
  expect(page.documentElement.scrollWidth).toBe(width);
});

test('printed, no caption stands on what is below it, however long it is', async () => {
  const caption = '二层主卧套房与衣帽间 · 从餐厅看向客厅与阳台的对景方向，雨夜，改后第三稿，灯光全开'.repeat(2);
  const shapes = [1.5, 0.75, 0.56, 1.78, 0.75, 1];
  const pictures = shapes.map((shape, place) => ({ ...picture(100 * shape, 100, place + 1), caption }));
  const words = { title: '', body: '光从湖面折入。'.repeat(20) };
  const page = await open(bookWith({ rooms: [{ name: '客厅', pages: [{ ...words, pictures }] }] }));
  const boxes = [...page.querySelectorAll<HTMLElement>('figure')].map(({ style }, place) => {
    const [left = 0, top = 0, across = 0] = ['--left', '--top', '--across'].map((name) =>
      Number.parseFloat(style.getPropertyValue(name)),
    );
    // The sheet is 273 mm wide, so one percent of it is 2.73 mm.
    const wide = across * 2.73;
    // Characters of 9 pt, in lines that are 4.4 mm apart, beside the picture's number.
    const lines = Math.ceil((caption.length * 3.18) / (wide - 7.5));
    // The end of a figure is its picture's height, 1.5 mm of space and 4.4 mm for each line of the
    // caption.
    return { left, right: left + across, top, end: top + wide / (shapes[place] ?? 1) + 1.5 + lines * 4.4 };
  });
  // Only figures that share some of the width can cover each other, so for those the lower one has
  // to begin after the upper one ends.
  for (const one of boxes)
    for (const other of boxes)
      if (other.top > one.top && other.left < one.right && other.right > one.left)
        expect(other.top).toBeGreaterThan(one.end);
});
