import { expect, test } from 'vitest';
import { pictureURL } from '../../canvas/test-nodes';
import { openTestDesktop } from '../../shell/test-desktop';
import { storedLayoutConfig } from '../books/config/layout-config';
import type { Book } from '../books/plan/book';
import { buildLayoutWebHTML } from './book-on-web';

openTestDesktop();

test('on the web, a book tells the same as on paper: each text with its pictures, and no room of what is in none', async () => {
  const rooms = ['客厅', '客厅', '客厅', '客厅', '客厅', '主卧', '主卧', '主卧', '主卧', '主卧', '主卧', ''];
  const items = rooms.map((room, place) => ({
    src: pictureURL(60, 40),
    label: room ? `画面${place + 1}` : '效果图',
    room,
  }));
  const pageCopy = [0, 4, 8].map((start) => ({ start, title: `第${start}`, body: '晨光' }));
  const layout = { ...storedLayoutConfig({ columns: 2 }), pageCopy, items };
  const pictures = new Map(items.map((item) => [item, { src: item.src, name: item.label }]));
  const book: Book = { projectPath: '', layout, softs: [], pictures, furnishing: new Map() };
  const html = await buildLayoutWebHTML(book, { next() {}, unread: [], sendAhead: async (content) => content });
  const page = new DOMParser().parseFromString(html, 'text/html');
  const told = [...page.querySelectorAll('h2, h3, figcaption span:first-child')].map(({ textContent }) => textContent);
  // What nobody has named may be no rendering at all.
  const captions = items.map(({ label, room }) => (room ? `${room} · ${label}` : ''));
  expect(told).toEqual([
    ...['客厅', '第0', ...captions.slice(0, 4)],
    ...['客厅 / 主卧', '第4', ...captions.slice(4, 8)],
    ...['空间展示', '第8', ...captions.slice(8)],
  ]);
});
