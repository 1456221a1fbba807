/*
 * Drives the picture viewer in a real browser page: by clicks, keys and wheel events on nodes of a
 * fresh project, or by pictures that belong to no node. What comes of it is read back from the
 * page's own elements, and for saved pictures from the mocked export. Images are read
 * asynchronously, so whatever depends on them is polled. Only one viewer can be open at a time,
 * and it is closed after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../../page/styles/index.css';
import { afterMutation } from '../../../stage/after-mutation';
import { loadImageElement } from '../../../stage/media/pictures';
import { changeProject } from '../../../stage/project-scope';
import { mouse } from '../../../stage/test-mouse';
import { setView } from '../../../stage/view/view';
import { hands } from '../../../test-hands';
import { openFreshProject, openProject, openTestNodes, pictureURL, toasts } from '../../../test-nodes';
import { createImageNode } from '../image-node';
import { closeLightbox, openLightbox, openPictures } from './lightbox';

// Fixed, because pointer positions, the limits of the layout and the number of small pictures in
// the row depend on the window's size.
await page.viewport(1000, 700);
/**
 * Shared by the tests that save, which look at the last call only.
 */
const saved = vi.fn((_: unknown) => '/home/lin/客厅.png');
openTestNodes({ 'export:png': saved });

// At half scale a node at x 900 begins at 450 on the screen, and a click at 50 meets 100 on the
// canvas.
beforeEach(() => {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 0.5 });
});
// While a viewer is open, the functions that open one do nothing, so one left behind would make
// the next test look at old pictures.
afterEach(closeLightbox);

/** Each picture has a size of its own. */
async function picture(label: string, x: number, y: number, width: number, more = {}) {
  // The width serves as the picture's mark: `shownWidth` reads it back to tell which one is on
  // view.
  const dataURL = pictureURL(width, 200);
  const node = await createImageNode({ id: label, type: 'image', x, y, src: dataURL, label, ...more }, dataURL);
  afterMutation();
  if (!node) throw new Error('no project');
  return node;
}

const title = () => document.getElementById('lightbox-title')?.textContent;
const shownWidth = () => document.querySelector<HTMLImageElement>('#lightbox-img img')?.naturalWidth;
const strip = () => [...document.querySelectorAll('.lightbox-thumb .name')].map((name) => name.textContent);
/**
 * A chosen picture has its number and its name in elements of their own; the white space between
 * them becomes one space, as in "1 二".
 */
const chosen = () =>
  [...document.querySelectorAll('.lightbox-thumb.selected')].map((thumb) =>
    thumb.textContent?.match(/\S+/g)?.join(' '),
  );

test('a double click opens the viewer once, with all pictures in reading order; arrows go round', async () => {
  await picture('下', 0, 900, 310);
  await picture('右', 900, 0, 320);
  // Made last, but first in the row: the order goes by y and then by x, not by when a node was
  // made.
  await picture('左', 0, 0, 330, { room: '客厅', star: true });
  // As quick as a hand, also on a busy machine.
  for (let click = 0; click < 2; click += 1) hands.click({ x: 50, y: 50 });
  expect(title()).toBe('左');
  expect(document.getElementById('lightbox-meta')?.textContent).toBe('330×200 px');
  expect(document.getElementById('lightbox-cap')?.textContent?.trim()).toBe(
    '空间 客厅 | ★ 定稿 | 100% | 滚轮缩放 / 拖拽平移 / 双击复位',
  );
  expect(strip()).toEqual(['左', '右', '下']);
  await userEvent.keyboard('{ArrowRight}');
  expect(title()).toBe('右');
  // From the second picture, one step back leads to the first, and the next goes round to the
  // last.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}');
  expect(title()).toBe('下');
  await expect.poll(shownWidth).toBe(310);
  await userEvent.keyboard('{Escape}');
  expect(document.getElementById('lightbox')).toBeNull();
});

test('a picture that comes late takes no place from the one on view', async () => {
  const [slow] = [await picture('慢', 0, 0, 310), await picture('快', 900, 0, 320)];
  // Kept before the spy takes its place; otherwise the mock would call itself without end.
  const { decode } = HTMLImageElement.prototype;
  vi.spyOn(HTMLImageElement.prototype, 'decode').mockImplementation(async function (this: HTMLImageElement) {
    await decode.call(this);
    if (this.naturalWidth === 310) await new Promise((resolve) => setTimeout(resolve, 300));
  });
  openLightbox(slow);
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(shownWidth).toBe(320);
  // Outlasts the 300 ms by which the slow picture is held up, so that it has had its chance to
  // push out the other.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(shownWidth()).toBe(320);
  // Other tests have pictures 310 wide too, which would go on being slow.
  vi.restoreAllMocks();
});

test('two pictures are chosen with Ctrl and compared, both whole; the pointer moves the line between them', async () => {
  const first = await picture('一', 0, 0, 310);
  await picture('二', 900, 0, 320);
  await picture('三', 1800, 0, 330);
  openLightbox(first);
  const thumb = (name: string) => page.getByRole('button', { name });
  // The button for leaving ends in the same word, and this one stands after it. Its own text
  // changes once a comparison is on, but keeps that ending.
  const compare = page.getByRole('button', { name: /对比$/ }).last();
  await expect.element(compare).toBeDisabled();
  await thumb('二').click({ modifiers: ['Control'] });
  await thumb('三').click({ modifiers: ['Control'] });
  expect(chosen()).toEqual(['1 二', '2 三']);
  await compare.click();
  await expect.poll(title).toBe('画面对比 / 二 / 三');
  const compared = [...document.querySelectorAll<HTMLElement>('#lightbox-compare-zoom img')];
  // Nothing is cut off, though the shapes differ: a comparison puts its pictures in place without
  // a shape to cut them to.
  expect(compared.map(({ style }) => style.clipPath)).toEqual(['', '']);

  const layer = document.getElementById('lightbox-inline-compare');
  const box = layer?.getBoundingClientRect() ?? new DOMRect();
  const line = () => layer?.style.getPropertyValue('--lightbox-compare-pos');
  await mouse.press(box.x + box.width / 4, box.y + 20);
  expect(line()).toBe('25%');
  // Far beyond the right edge, the drag still counts, and the position is held at 100.
  await mouse.move(box.right + 300, box.y + 20);
  await mouse.release(box.right + 300, box.y + 20);
  expect(line()).toBe('100%');

  // Escape leaves only the comparison at first; the viewer stays open with the first of the pair.
  await userEvent.keyboard('{Escape}');
  expect(title()).toBe('二');
  // With the keyboard, too.
  document.querySelector<HTMLElement>('.lightbox-thumb.current')?.focus();
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  // Choosing a chosen picture again lets go of it, and the other one moves up from 2 to 1.
  expect(chosen()).toEqual(['1 三']);
});

test('the wheel enlarges within limits, and a double click goes back', async () => {
  openLightbox(await picture('一', 0, 0, 310));
  const stage = document.getElementById('lightbox-stage');
  const caption = () => document.getElementById('lightbox-cap')?.textContent;
  // Sixty notches are more than it takes to reach either limit.
  const turn = (deltaY: number) => {
    for (let notch = 0; notch < 60; notch += 1) stage?.dispatchEvent(new WheelEvent('wheel', { deltaY }));
  };
  turn(-100);
  expect(caption()).toContain('800%');
  turn(100);
  // The space in front keeps "110%" and the like from passing for 10%.
  expect(caption()).toContain(' 10%');
  document.getElementById('lightbox-img')?.dispatchEvent(new MouseEvent('dblclick'));
  expect(caption()).toContain('100%');
  // A touchpad: one way sideways, and ten small ones upwards.
  stage?.dispatchEvent(new WheelEvent('wheel', { deltaX: 40 }));
  expect(caption()).toContain('100%');
  for (let part = 0; part < 10; part += 1) stage?.dispatchEvent(new WheelEvent('wheel', { deltaY: -12 }));
  // Ten events of 12 come to no more than this: the zoom follows how far the wheel has turned, not
  // how many events tell of it.
  expect(caption()).toContain('112%');
});

test('a picture that is gone says so, and a long name leaves room for what else is known', async () => {
  const gone = await createImageNode(
    { id: 'gone', type: 'image', x: 0, y: 0, src: 'content-gone.png', label: '客厅'.repeat(500), ow: 300, oh: 200 },
    pictureURL(300, 200),
  );
  afterMutation();
  if (!gone) throw new Error('no project');
  openLightbox(gone);
  await expect.element(page.getByText('这张图片没有可读取的原图')).toBeVisible();
  const { left, right } = document.getElementById('lightbox-meta')?.getBoundingClientRect() ?? new DOMRect();
  expect(right - left).toBeGreaterThan(70);
  expect(right).toBeLessThan(800);
});

test('a turned picture is seen and saved as on the canvas, also when its node has another one by then', async () => {
  const node = await picture('客厅', 0, 0, 310, { rotation: 90 });
  openLightbox(node);
  await expect.poll(shownWidth).toBe(310);
  const { width, height } = document.querySelector('#lightbox-img img')?.getBoundingClientRect() ?? new DOMRect();
  // The box is measured after the CSS transform, so a quarter turn makes 200×310 of 310×200, while
  // the natural width remains 310.
  expect([Math.round(width), Math.round(height)]).toEqual([200, 310]);
  // The viewer holds its pictures as they were when it opened, so the export must not become
  // 50×50.
  Object.assign(node, { vdSrc: pictureURL(50, 50) });
  afterMutation();
  await mouse.press(500, 300, 'right');
  await mouse.release(500, 300);
  await page.getByRole('menuitem', { name: '下载图片' }).click();
  await expect.poll(toasts).toEqual(['图片已导出：/home/lin/客厅.png']);
  const [{ name, dataURL }] = saved.mock.lastCall as unknown as [{ name: string; dataURL: string }];
  const { naturalWidth, naturalHeight } = await loadImageElement(dataURL);
  // In the file the turn is part of the pixels: its natural size is already 200×310.
  expect([name, naturalWidth, naturalHeight]).toEqual(['客厅', 200, 310]);
});

test('with another project the viewer closes', async () => {
  openLightbox(await picture('客厅', 0, 0, 310));
  changeProject(null);
  openFreshProject();
  openProject('公寓');
  expect(document.getElementById('lightbox')).toBeNull();
});

test('pictures that belong to no node are looked at, leafed through and saved like those of the canvas', async () => {
  // This one must not appear in the row, which holds only the pictures handed over.
  await picture('客厅', 0, 0, 310);
  const [first, second] = [pictureURL(320, 200), pictureURL(330, 200)];
  const pictures = [
    { src: first, title: '胡桃木', detail: '资料库' },
    { src: second, title: '水磨石' },
  ];
  openPictures(pictures, 1);
  expect([title(), strip()]).toEqual(['水磨石', ['胡桃木', '水磨石']]);
  await expect.poll(shownWidth).toBe(330);
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(shownWidth).toBe(320);
  // The size of such a picture is unknown until its original has been read, so the text gains it
  // later.
  await expect.poll(() => document.getElementById('lightbox-meta')?.textContent).toBe('320×200 px | 资料库');
  document.getElementById('lightbox-download')?.click();
  await expect.poll(() => saved.mock.lastCall).toEqual([{ name: '胡桃木', dataURL: first }]);
  closeLightbox();

  // An address below the page's own; alone, it needs no row.
  changeProject(null);
  openPictures([{ src: 'library/gone.png', title: '岩板' }]);
  await expect.element(page.getByText('这张图片没有可读取的原图')).toBeVisible();
  expect(document.getElementById('lightbox')?.classList.contains('strip-hidden')).toBe(true);
});

test('of thousands of pictures, those near the one on view are on the page, and others come as the row is scrolled', async () => {
  const src = pictureURL(310, 200);
  openPictures(
    Array.from({ length: 3000 }, (_, place) => ({ src, title: `${place}` })),
    1500,
  );
  const row = document.getElementById('lightbox-filmstrip');
  /** What stands in the middle of the row. */
  const middle = () => {
    const { x = 0, y = 0, width = 0 } = row?.getBoundingClientRect() ?? {};
    return document
      .elementFromPoint(x + width / 2, y + 20)
      ?.closest('.lightbox-thumb')
      ?.getAttribute('title');
  };
  await expect.poll(middle).toBe('1500');
  // At a width of 1000 there are at most 5 + 12 = 17 on each side of the middle, 34 in all.
  expect(strip().length).toBeLessThan(100);
  // A place takes 92 pixels and a gap of 8, so this goes 1000 places on, from 1500 to 2500.
  row?.scrollBy({ left: 100 * 1000 });
  await expect.poll(middle).toBe('2500');
  // The arrow counts from the picture on view, still 1500, and not from where the row was scrolled
  // to.
  await userEvent.keyboard('{ArrowLeft}');
  await expect.poll(middle).toBe('1499');
  row?.scrollTo({ left: 1e9 });
  await expect.poll(() => strip().at(-1)).toBe('2999');
  // The last one ends inside the window, so the spacer for those left out has not pushed it away.
  expect(document.querySelector('.lightbox-thumb:last-of-type')?.getBoundingClientRect().right).toBeLessThan(1000);
});
