/*
 * Checks how the web page of a book sorts pictures and words into sections by room. Each test
 * builds a small book, has it turned into HTML and parses that, so the assertions read headings,
 * captions and galleries from a real document. The layout puts four pictures on a page, which
 * decides what shares a page and whose words stand where.
 */
import { expect, test } from 'vitest';
import { pictureURL } from '../../canvas/test-nodes';
import { openTestDesktop } from '../../shell/test-desktop';
import { type LayoutItem, type LayoutPageCopy, storedLayoutConfig } from '../books/config/layout-config';
import type { Book } from '../books/plan/book';
import { buildLayoutWebHTML } from './book-on-web';

openTestDesktop();

/** A book with four pictures on a page. */
async function onWeb(items: LayoutItem[], pageCopy: LayoutPageCopy[] = []): Promise<Document> {
  const layout = { ...storedLayoutConfig({ columns: 2 }), pageCopy, items };
  // Keyed by the item objects themselves, so the layout has to hold these very objects for its
  // pictures to be found.
  const pictures = new Map(items.map((item) => [item, { src: item.src, name: item.label }]));
  const book: Book = { projectPath: '', layout, softs: [], pictures, furnishing: new Map() };
  // Answers each picture with its own content, so the HTML holds the pictures themselves.
  const html = await buildLayoutWebHTML(book, { next() {}, unread: [], sendAhead: async (content) => content });
  return new DOMParser().parseFromString(html, 'text/html');
}

test('on the web, a book has a section for each room, and each text stands where most of its pictures are', async () => {
  const rooms = ['客厅', '客厅', '客厅', '客厅', '客厅', '主卧', '主卧', '主卧', '主卧', '主卧', '主卧', ''];
  const items = rooms.map((room, place) => ({
    src: pictureURL(60, 40),
    label: room ? `画面${place + 1}` : '效果图',
    room,
  }));
  // One text for each page of four. The second page holds one picture of 客厅 and three of 主卧, so
  // its words go to 主卧; the third has three of 主卧 and one without a room.
  const pageCopy = [0, 4, 8].map((start) => ({ start, title: `第${start}`, body: '晨光' }));
  const page = await onWeb(items, pageCopy);
  const told = [...page.querySelectorAll('h2, h3, figcaption span:first-child')].map(({ textContent }) => textContent);
  // What nobody has named may be no rendering at all.
  const captions = items.map(({ label, room }) => (room ? `${room} · ${label}` : ''));
  // The fifth picture follows the first four without a title of its own, since the words of its
  // page stand with 主卧.
  expect(told).toEqual([
    ...['客厅', '第0', ...captions.slice(0, 5)],
    ...['主卧', '第4', ...captions.slice(5, 8), '第8', ...captions.slice(8, 11)],
    ...['空间展示', ...captions.slice(11)],
  ]);
});

test('pictures of a room that stand on several pages of the book are one gallery on the web, with the usual words once', async () => {
  const rooms = ['', '客厅', '客厅', '主卧', '主卧', '厨房', '主卧', '客厅'];
  const page = await onWeb(rooms.map((room) => ({ src: pictureURL(60, 40), label: '', room })));
  const sections = [...page.querySelectorAll('section')].map((section) => {
    // One number for each gallery: a room whose pictures were not joined would show two numbers
    // instead of one.
    const galleries = [...section.querySelectorAll('.page')].map((each) => each.querySelectorAll('figure').length);
    return [section.querySelector('h2')?.textContent, section.querySelectorAll('.body').length, ...galleries];
  });
  expect(sections).toEqual([
    ['空间展示', 1, 1],
    ['客厅', 1, 3],
    ['主卧', 1, 3],
    ['厨房', 1, 1],
  ]);
});

// In the first case 主卧 has one picture on the written page and one on the next, which has no
// words, so it gets the usual ones. In the second all four pictures share the written page, and
// only 客厅, with two of them, shows its text.
test.each([
  ['one of its pages has no words: the usual ones', ['客厅', '客厅', '客厅', '主卧', '主卧'], '晨光', ['晨光', '主卧']],
  ['all of its pages have some: none', ['客厅', '客厅', '主卧', '厨房'], '晨光', ['晨光']],
  ['its page has only a title: the usual ones', ['客厅', '客厅', '主卧'], '', ['客厅', '主卧']],
])('on the web, a room whose words stand with another one has, where %s', async (_, rooms, body, words) => {
  const items = rooms.map((room) => ({ src: pictureURL(60, 40), label: '', room }));
  const page = await onWeb(items, [{ start: 0, title: body ? '' : '公共区域', body }]);
  // Two characters are enough to tell the written text from the usual words, which begin with the
  // room's name here.
  const told = [...page.querySelectorAll('section .body')].map(({ textContent }) => textContent?.trim().slice(0, 2));
  expect(told).toEqual(words);
});
