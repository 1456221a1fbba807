import { expect, test } from 'vitest';
import { layoutConfigDefaults } from '../config/layout-config';
import { layoutPageCopy, setLayoutPageCopy, withItems, wordsAmongAll } from './page-copy';
import { layoutMediaPages } from './page-plan';

test.each([
  [['', ''], ['', ''], '空间叙事', '设计通过 2 张画面呈现'],
  [['客厅', '主卧'], ['客厅', '客厅'], '客厅 / 主卧', '客厅、主卧通过 2 张画面呈现'],
  [['', ''], ['客厅', '主卧'], '客厅 / 主卧', '设计通过客厅、主卧呈现'],
  [['客厅', '客厅'], ['窗景', '沙发'], '客厅', '客厅通过窗景、沙发呈现'],
  [['厨房'], ['厨房'], '厨房', '厨房的空间关系'],
  [['', '', '', ''], ['客厅', '主卧', '厨房', '书房'], '空间叙事', '设计通过客厅、主卧、厨房等呈现'],
  // A plan of the whole flat is in no room, and not in that of its neighbours.
  [['客厅', '客厅', ''], ['客厅', '客厅', '平面图'], '客厅 / 平面图', '设计通过客厅、平面图呈现'],
  [['客厅', '客厅', ''], ['', '', ''], '空间叙事', '设计通过 3 张画面呈现'],
  // They show no materials, and no light.
  [[''], ['平面图'], '平面图', '空间关系与整体布局，'],
  [
    ['', ''],
    ['平面图', '彩平图 · 楼层 1F'],
    '平面图 / 彩平图 · 楼层 1F',
    '设计通过平面图、彩平图 · 楼层 1F呈现空间关系与整体布局，',
  ],
  // The numbers of files and cameras are the designer's.
  [['', ''], ['01 客厅', '12 栋外立面'], '客厅 / 12 栋外立面', '设计通过客厅、12 栋外立面呈现'],
  [['', ''], ['00后婚房', '24 小时书店'], '00后婚房 / 24 小时书店', '设计通过00后婚房、24 小时书店呈现'],
  [['客厅', '客厅'], ['02 IMG_2041 客厅', '奶油风 · 机位 1'], '客厅', '客厅通过 2 张画面呈现'],
  [['', ''], ['奶油风 · 机位 1', '奶油风 · 机位 2'], '空间叙事', '设计通过 2 张画面呈现'],
])('until somebody writes it, the copy of a page with rooms %j and names %j speaks of all its pictures', (...page) => {
  const [rooms, names, title, body] = page;
  const items = rooms.map((room, place) => ({ src: '', label: names[place] ?? '', room }));
  const copy = layoutPageCopy({ pageCopy: [] }, { kind: 'media', items, start: 0 });
  expect([copy.title, copy.body.slice(0, body.length)]).toEqual([title, body]);
});

test('what is written while pictures are gone is not hidden by earlier words, and stands at its pictures when they are back', () => {
  const items = Array.from('甲乙丙丁戊己庚辛壬', (label) => ({ sourceNodeId: label, src: '', label, room: '' }));
  const before = {
    ...layoutConfigDefaults(items),
    pageCopy: [0, 4, 8].map((start) => ({ start, title: `旧${start}`, body: '' })),
  };
  const shown = withItems(before, items.slice(1));
  const pages = layoutMediaPages(shown);
  for (const [place, page] of pages.entries()) setLayoutPageCopy(shown, page, { title: `新${place}`, body: '' });
  const after = { ...before, pageCopy: wordsAmongAll(before, shown) };
  const titles = (book: typeof before) => layoutMediaPages(book).map((page) => layoutPageCopy(book, page).title);
  expect(titles(withItems(after, items.slice(1)))).toEqual(pages.map((_, place) => `新${place}`));
  expect(titles(after)).toEqual(['新0', '新1', expect.any(String)]);
});

test('words stay with most of their pictures when one is taken out or moved, and follow the pictures where nobody wrote them', () => {
  const items = Array.from('甲乙丙丁戊己庚辛', (label) => ({ sourceNodeId: label, src: '', label, room: '' }));
  const book = { ...layoutConfigDefaults(items), pageCopy: [{ start: 4, title: '厨房', body: '' }] };
  const pageOf = (left: typeof items) => {
    const next = withItems(book, left);
    return layoutMediaPages(next).findIndex((page) => layoutPageCopy(next, page).title === '厨房');
  };
  expect(pageOf(items.slice(1))).toBe(1);
  expect(pageOf(items.toSpliced(4, 1).toSpliced(1, 0, items[4] as (typeof items)[0]))).toBe(1);
  expect(pageOf(items.slice(4))).toBe(0);
  const [page] = layoutMediaPages(book);
  if (!page) throw new Error('it has pages');
  setLayoutPageCopy(book, page, { ...layoutPageCopy(book, page), body: '只写了正文' });
  expect(book.pageCopy[0]).toEqual({ start: 0, title: '', body: '只写了正文' });
});
