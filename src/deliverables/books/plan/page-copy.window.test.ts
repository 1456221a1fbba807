/*
 * Builds books of pictures, gives some pages words, changes the pictures and compares the titles
 * that the pages then show. The default book has four pictures to a page, so a text noted at 0, 4
 * or 8 is for a whole page; with one column, each picture is a page. Pictures change through
 * `withItems`, which returns another book, while `setLayoutPageCopy` writes into the book that it
 * is given: a case that still needs the earlier state has to copy the book first. The first cases
 * list their pictures by hand, two draw them with fast-check, and the later ones chain small steps
 * that each turn one book into the next.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { layoutConfigDefaults, storedLayoutConfig } from '../config/layout-config';
import { mergedBook } from './merged-book';
import { layoutPageCopy, setLayoutPageCopy, withCopyFor, withItems, withKnownWords, wordsAmongAll } from './page-copy';
import { layoutMediaPages } from './page-plan';

/** What holds for whatever a page can show: plans and samples, too. */
const OF_ANYTHING = '呈现方案的整体气质。';

// Each row has the rooms, the names, the title and the beginning of the body. One picture without
// a room is enough for the general body, though the title can still mix rooms and names: 客厅, 客厅
// and 平面图 give two distinct parts. Four names without rooms are more than the three that a title
// takes, so the stock title stands. Names that only repeat the room are replaced by the number of
// pictures.
test.each([
  [['', ''], ['', ''], '空间叙事', OF_ANYTHING],
  [['客厅', '主卧'], ['客厅', '客厅'], '客厅 / 主卧', '客厅、主卧通过 2 张画面呈现'],
  [['', ''], ['客厅', '主卧'], '客厅 / 主卧', OF_ANYTHING],
  [['客厅', '客厅'], ['窗景', '沙发'], '客厅', '客厅通过窗景、沙发呈现'],
  [['厨房'], ['厨房'], '厨房', '厨房的空间关系'],
  [['', '', '', ''], ['客厅', '主卧', '厨房', '书房'], '空间叙事', OF_ANYTHING],
  // A plan of the whole flat is in no room, and not in that of its neighbours.
  [['客厅', '客厅', ''], ['客厅', '客厅', '平面图'], '客厅 / 平面图', OF_ANYTHING],
  [['客厅', '客厅', ''], ['', '', ''], '空间叙事', OF_ANYTHING],
  [['', ''], ['平面图', '亚麻布'], '平面图 / 亚麻布', OF_ANYTHING],
  // The numbers of files and cameras are the designer's.
  [['', ''], ['01 客厅', '12 栋外立面'], '客厅 / 12 栋外立面', OF_ANYTHING],
  [['客厅', '客厅'], ['02 IMG_2041 客厅', '奶油风 · 机位 1'], '客厅', '客厅通过 2 张画面呈现'],
  [['', ''], ['奶油风 · 机位 1', '奶油风 · 机位 2'], '空间叙事', OF_ANYTHING],
])('until somebody writes it, the copy of a page with rooms %j and names %j speaks of all its pictures', (...page) => {
  const [rooms, names, title, body] = page;
  const items = rooms.map((room, place) => ({ src: '', label: names[place] ?? '', room }));
  const copy = layoutPageCopy(layoutConfigDefaults(items), { kind: 'media', items, start: 0 });
  // The body is cut to the length of what the row expects, so a row can stop before the closing
  // words that the bodies with rooms have in common.
  expect([copy.title, copy.body.slice(0, body.length)]).toEqual([title, body]);
});

// The nine pictures make pages of 4, 4 and 1. Without 甲 they make two pages, 乙丙丁戊 and 己庚辛壬, each
// with three pictures of an earlier text, so writing there goes on with 旧0 and 旧4 instead of
// adding texts beside them.
test('what is written while pictures are gone is not hidden by earlier words, and stands at its pictures when they are back', () => {
  const items = Array.from('甲乙丙丁戊己庚辛壬', (label) => ({ sourceNodeId: label, src: '', label, room: '' }));
  const before = {
    ...layoutConfigDefaults(items),
    pageCopy: [0, 4, 8].map((start) => ({ start, title: `旧${start}`, body: '' })),
  };
  const shown = withItems(before, items.slice(1));
  const pages = layoutMediaPages(shown);
  // The pages can be listed before the loop, since writing replaces `pageCopy` alone and leaves
  // the pictures where they are.
  for (const [place, page] of pages.entries()) setLayoutPageCopy(shown, page, { title: `新${place}`, body: '' });
  // What was written in the smaller book is put back by its pictures, not by its places: 新0 now
  // has 甲 as well as 乙丙丁戊, and so has all four pictures of the first page again.
  const after = { ...before, pageCopy: wordsAmongAll(before, shown) };
  const titles = (book: typeof before) => layoutMediaPages(book).map((page) => layoutPageCopy(book, page).title);
  expect(titles(withItems(after, items.slice(1)))).toEqual(pages.map((_, place) => `新${place}`));
  // Which text the third page has, with only 壬 on it, is left open here.
  expect(titles(after)).toEqual(['新0', '新1', expect.any(String)]);
});

// The text at place 4 is for 戊己庚辛. Without 甲, or with 戊 moved to the second place, one of these is
// on the first page and three are on the second, so the words stay on the second. When only these
// four are left, they make the first page.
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
  // The title is handed back just as the page shows it by default. It must be stored as empty, or
  // it would stay fixed when the pictures of the page change.
  setLayoutPageCopy(book, page, { ...layoutPageCopy(book, page), body: '只写了正文' });
  expect(book.pageCopy[0]).toMatchObject({ start: 0, title: '', body: '只写了正文' });
});

// With one column, the text at place 1 is for 乙 alone. When 乙 goes, the text is kept at place -1
// and no page shows it; when 乙 is back, its key is found again and the text returns to place 1.
test('words are there again when their pictures come back, though all of them had gone', () => {
  const items = Array.from('甲乙丙', (label) => ({ sourceNodeId: label, src: '', label, room: '' }));
  const book = { ...layoutConfigDefaults(items), columns: 1, pageCopy: [{ start: 1, title: '厨房', body: '' }] };
  const without = withItems(book, items.toSpliced(1, 1));
  const again = withItems(without, items);
  const titles = [without, again].map((each) => layoutMediaPages(each).map((page) => layoutPageCopy(each, page).title));
  expect(titles).toEqual([
    ['甲', '丙'],
    ['甲', '厨房', '丙'],
  ]);
});

test('whatever leaves a book, one by one or at once: no page stands under the words of another room', () => {
  const rooms = [...'客厨卧书'];
  const items = rooms.flatMap((room) =>
    [...'1234'].map((place) => ({ sourceNodeId: room + place, src: '', label: room + place, room })),
  );
  // There are sixteen pictures and at most fifteen leave, so the book has a page after each step.
  // At least one room has words; the others check that pages without words count against a text,
  // too.
  const leaving = fc.record({
    told: fc.subarray(rooms, { minLength: 1 }),
    gone: fc.shuffledSubarray(items, { minLength: 1, maxLength: 15 }),
    isInOrder: fc.boolean(),
  });
  const check = fc.property(leaving, ({ told, gone, isInOrder }) => {
    const whole = layoutConfigDefaults(items);
    for (const page of layoutMediaPages(whole)) {
      const [{ room = '' } = {}] = page.items;
      // Four pictures of a room fill a page here, so the first picture tells the room of the whole
      // page.
      if (told.includes(room)) setLayoutPageCopy(whole, page, { title: `${room}的话`, body: '' });
    }
    let book = whole;
    const inTurn = isInOrder ? items.filter((item) => gone.includes(item)) : gone;
    for (const [place, item] of inTurn.entries()) {
      book = withItems(
        book,
        book.items.filter((other) => other !== item),
      );
      // The same pictures leave the untouched book in one step. The titles must be equal, so what
      // a book remembers from step to step may not depend on how its pictures went.
      const atOnce = withItems(
        whole,
        items.filter((other) => !inTurn.slice(0, place + 1).includes(other)),
      );
      const titles = layoutMediaPages(book).map((page) => layoutPageCopy(book, page).title);
      expect(layoutMediaPages(atOnce).map((page) => layoutPageCopy(atOnce, page).title)).toEqual(titles);
      for (const [at, page] of layoutMediaPages(book).entries()) {
        const count = (room: string) => page.items.filter((item) => item.room === room).length;
        const most = Math.max(...rooms.map(count));
        const speaker = rooms.find((room) => titles[at] === `${room}的话`);
        // A tie is allowed: with two pictures of each of two rooms on a page, either may speak.
        if (speaker) expect(count(speaker)).toBe(most);
        // A room that has a page to itself has its words there.
        const [{ room = '' } = {}] = page.items;
        // This counts the pictures of the room that are left, not the four that it began with. The
        // words are due only where these are together and nothing else is on the page.
        const isWhole = count(room) === book.items.filter((item) => item.room === room).length;
        if (isWhole && count(room) === page.items.length && told.includes(room)) expect(speaker).toBe(room);
      }
    }
  });
  // The fixed seed draws the same cases in each run, so a failure can be repeated.
  fc.assert(check, { seed: 20, numRuns: 200 });
});

/**
 * Each character becomes a picture whose key and name are that character. None has a room, so no
 * picture can take the place of another by its room.
 */
const named = (names: string) => Array.from(names, (label) => ({ sourceNodeId: label, src: '', label, room: '' }));
const titlesOf = (book: ReturnType<typeof layoutConfigDefaults>) =>
  layoutMediaPages(book).map((page) => layoutPageCopy(book, page).title);

// Without 甲 and 乙 the pages are 丙丁戊己 and 庚. Both texts have two pictures on the first page, but 一
// can stand nowhere else, while 二 also has 庚 on the second. The one with fewer choices goes first,
// so both are seen.
test('where two texts have as many pictures on a page, the earlier one stands there, and the other one behind it', () => {
  const texts = [
    { start: 0, title: '一', body: '' },
    { start: 4, title: '二', body: '' },
  ];
  const book = { ...layoutConfigDefaults(named('甲乙丙丁戊己庚')), pageCopy: texts };
  expect(titlesOf(withItems(book, book.items.slice(2)))).toEqual(['一', '二']);
});

// Place 0 begins a page, so its text is for 甲乙丙丁 and outweighs those at 1 and 2, which are for one
// picture each. Place 5 is inside the second page: its text is for 己 alone, but nothing else
// claims that page.
test('a page has what earlier versions have noted for its place, and not what one of its pictures had alone before', () => {
  const pageCopy = [0, 1, 2, 5].map((start) => ({ start, title: `第 ${start} 处`, body: '' }));
  const book = { ...layoutConfigDefaults(named('甲乙丙丁戊己庚')), pageCopy };
  expect(titlesOf(withKnownWords(book))).toEqual(['第 0 处', '第 5 处']);
});

// Places 3, 7 and 11 are inside their pages, so the texts are for 丁, 辛 and 丑. Without the first
// three pictures, each of these begins a page.
test('words of earlier versions stay at their pictures, also where others before these had gone', () => {
  const texts = [
    { start: 3, title: '一', body: '' },
    { start: 7, title: '二', body: '' },
    { start: 11, title: '三', body: '' },
  ];
  const book = withKnownWords({ ...layoutConfigDefaults(named('甲乙丙丁戊己庚辛壬癸子丑')), pageCopy: texts });
  expect(titlesOf(withItems(book, book.items.slice(3)))).toEqual(['一', '二', '三']);
});

test.each(['photograph', 'room'])(
  'a room that is rendered again keeps its words when the earlier results go: by its %s',
  (by) => {
    const rooms = [...'客厨卧书'];
    // The run is part of the key, so a second run has new keys throughout. Only the photograph or
    // the room links a result to the earlier one.
    const results = (room: string, run: number) =>
      [...'1234'].map((place) => ({
        sourceNodeId: room + place + run,
        src: '',
        label: '',
        ...(by === 'room' ? { room } : { room: '', photograph: room + place }),
      }));
    // All four rooms are always drawn, in any order. The earlier results leave together or singly,
    // and before or after the new ones come: a text has to find its new pictures either way.
    const cases = fc.record({
      order: fc.shuffledSubarray(rooms, { minLength: 4 }),
      isAtOnce: fc.boolean(),
      isGoneFirst: fc.boolean(),
    });
    const check = fc.property(cases, ({ order, isAtOnce, isGoneFirst }) => {
      let book = layoutConfigDefaults(rooms.flatMap((room) => results(room, 1)));
      for (const [place, page] of layoutMediaPages(book).entries()) {
        setLayoutPageCopy(book, page, { title: `${rooms[place]}的话`, body: '' });
      }
      const render = (room: string) => {
        // New results go to the end of the book, so the pages finally follow the order in which
        // the rooms were rendered.
        book = withItems(book, [...book.items, ...results(room, 2)]);
      };
      const before = book;
      for (const room of order) {
        if (!isGoneFirst) render(room);
        const gone = results(room, 1).map(({ sourceNodeId }) => sourceNodeId);
        for (const ids of isAtOnce ? [gone] : gone.map((id) => [id])) {
          book = withItems(
            book,
            book.items.filter(({ sourceNodeId = '' }) => !ids.includes(sourceNodeId)),
          );
        }
        if (isGoneFirst) render(room);
      }
      expect(titlesOf(book)).toEqual(order.map((room) => `${room}的话`));
      // A colleague who has gone on with the earlier ones meanwhile does not double them.
      const theirs = { ...before };
      const [first] = layoutMediaPages(before);
      if (first) setLayoutPageCopy(theirs, first, { title: '客的话', body: '光从湖面折入。' });
      const both = mergedBook(before, book, theirs);
      expect(titlesOf(both)).toEqual(titlesOf(book));
      // Going on with a text keeps its id, by which `mergedBook` matches texts, though its
      // pictures have changed on the other side. The list must have exactly one entry, with the
      // colleague's body.
      expect(both.pageCopy.filter(({ title }) => title === '客的话')).toMatchObject([{ body: '光从湖面折入。' }]);
    });
    fc.assert(check, { seed: 20, numRuns: 50 });
  },
);

test('words that have given way to others do not come back under further pictures of their room', () => {
  const room = (names: string) => named(names).map((item) => ({ ...item, room: '客厅' }));
  const book = { ...layoutConfigDefaults(room('甲乙丙丁')), pageCopy: [{ start: 0, title: '旧文', body: '' }] };
  const again = withItems(book, room('戊己庚辛'));
  expect(titlesOf(again)).toEqual(['旧文']);
  // 旧文 has followed the renewed room to 戊己庚辛, so the new text takes its place there. 壬 and 癸, on
  // the second page, then have only the default title, their room.
  const pageCopy = withCopyFor(again, [...'戊己庚辛'], { title: '新文', body: '' });
  expect(titlesOf(withKnownWords({ ...again, pageCopy, items: room('戊己庚辛壬癸') }))).toEqual(['新文', '客厅']);
});

type Change = (book: Book) => Book;
type Book = ReturnType<typeof layoutConfigDefaults>;

/** 客1 is a rendering of a photograph, and so are 客1b and 客1c; 客1 and 卧1 are of two. */
const rendered = (names: string) =>
  names
    .split(' ')
    .map((id) => ({ sourceNodeId: id, src: '', label: '', room: '', photograph: `照${id.slice(0, 2)}`, made: true }));
const comes =
  (names: string): Change =>
  (book) =>
    withItems(book, [...book.items, ...rendered(names)]);
const goes =
  (names: string): Change =>
  (book) =>
    withItems(
      book,
      book.items.filter(({ sourceNodeId = '' }) => !names.split(' ').includes(sourceNodeId)),
    );
const columns =
  (count: number): Change =>
  (book) => ({ ...book, columns: count });
/**
 * The pictures move through `withItems`, so that the texts are tied to their pictures before the
 * pages are parted anew.
 */
const lastFirst: Change = (book) => withItems(book, [...book.items.slice(-1), ...book.items.slice(0, -1)]);
/** Writes for the page that begins with a picture. */
const write =
  (name: string, title: string): Change =>
  (book) => {
    // The copy takes the writing, so the book that came in keeps its words.
    const next = { ...book };
    const page = layoutMediaPages(book).find(({ items: [first] }) => first?.sourceNodeId === name);
    if (!page) throw new Error(`no page begins with ${name}`);
    setLayoutPageCopy(next, page, { title, body: '' });
    return next;
  };
const FOUR = '客1 客2 客3 客4 卧1 卧2 卧3 卧4 书1 书2 书3 书4';
/**
 * Cutting nine characters takes off the last three names with their spaces: 书1 is left alone on
 * the third page.
 */
const NINE = FOUR.slice(0, -9);
/**
 * The letter comes after the number, so `rendered` finds the same photograph in the first two
 * characters: 客1b can take the place of 客1.
 */
const again = (run: string) => FOUR.replaceAll(/\d/g, (place) => place + run);
const ALL = [write('客1', '客'), write('卧1', '卧'), write('书1', '书')];
const NONE = '空间叙事';

// In the last row the pages become 客3 客4 卧1 卧2, then 卧3 卧4 书1 客1b, then 客2b 客3b 客4b 卧1b, then the
// rest. Taking 客 and 卧 in the order of their pictures would fill the first two pages and leave 书
// without one. With 卧 on the first page, 书 has the second and 客 the third, so three texts are seen
// instead of two.
test.each<[string, string, Change[], string[]]>([
  [
    'the only picture of a page is moved onto another one',
    '客1 客2 客3 客4 卧1',
    [write('卧1', '卧'), lastFirst],
    ['卧', NONE],
  ],
  [
    'a model writes for a page where another text waits, whose picture leaves it again',
    '客1 客2 客3 客4 卧1',
    [
      ...[write('客1', '客'), write('卧1', '卧'), lastFirst],
      (book) => ({ ...book, pageCopy: withCopyFor(book, ['卧1', '客1', '客2', '客3'], { title: '新', body: '' }) }),
      (book) => withItems(book, [...book.items.slice(1), ...book.items.slice(0, 1)]),
    ],
    ['新', '卧'],
  ],
  ['a picture is enlarged', FOUR, [...ALL, comes('书1b'), goes('书1')], ['客', '卧', '书']],
  ['it is enlarged after it has gone', FOUR, [...ALL, goes('卧1'), comes('卧1b')], ['客', '卧', '书']],
  [
    'another rendering of the same photograph has a page of its own all the time',
    '客1 客1b',
    [columns(1), write('客1', '客'), goes('客1')],
    [NONE],
  ],
  [
    'a page has words, and so has one of its pictures since all was rendered again: that is done once more',
    FOUR,
    [
      ...[write('卧1', '卧'), goes(FOUR), comes(again('b')), columns(1), write('卧2b', '床'), columns(2)],
      ...[goes(again('b')), comes(again('c')), columns(1), goes('卧1c')],
    ],
    [...Array(4).fill(NONE), '床', '卧', ...Array(5).fill(NONE)],
  ],
  [
    'one picture is left of a page, and has come among others that nobody has written for',
    FOUR,
    [write('客1', '客'), goes('客1 客2 客3')],
    [NONE, NONE, NONE],
  ],
  [
    'most of a page goes, and the others have always stood under its words',
    '客1 客2',
    [write('客1', '客'), comes('卧1 卧2'), goes('客1')],
    ['客'],
  ],
  [
    'one is taken out, all rooms are rendered again, and another is taken out: each text could stand on the page of the next',
    FOUR,
    [...ALL, goes('客1'), comes(again('b')), goes('卧1')],
    ['客', '卧', '书', NONE, NONE, NONE],
  ],
  [
    'in the order of their pictures, the last text would have no page',
    NINE,
    [...ALL, goes('客1 客2'), comes(NINE.replaceAll(/\d/g, '$&b'))],
    ['卧', '书', '客', NONE],
  ],
])('each text stands at its own pictures: %s', (_, names, changes, titles) => {
  const book = changes.reduce((before, change) => change(before), layoutConfigDefaults(rendered(names)));
  expect(titlesOf(book)).toEqual(titles);
});

test('a text that is undone goes, whatever has come under it since', () => {
  const before = layoutConfigDefaults(rendered('客1 客2'));
  const after = { ...before, pageCopy: withCopyFor(before, ['客1', '客2'], { title: '新文', body: '' }) };
  // The inner step runs first: 客1b comes while 客1 is still there, and takes its place under the
  // text once 客1 goes.
  const now = goes('客1')(comes('客1b 卧1')(after));
  expect(titlesOf(now)).toEqual(['新文']);
  // Undoing is a merge from `after`, in which one side is the book before the text was written.
  // The text goes, and the later pictures stay.
  expect(titlesOf(mergedBook(after, now, before))).toEqual([NONE]);
});

test('a book of an earlier version opens with the words that it has shown there, and lacks none of them after a change', () => {
  const stored = {
    columns: 2,
    items: rendered('卧1 客1 客2 客3 客4 书1b 书2 书3').map(({ made: _, ...item }) => item),
    pageCopy: [
      { start: 0, title: '卧', body: '', pictures: ['卧1'] },
      { start: 1, title: '', body: '', pictures: ['客1', '客2', '客3', '客4'] },
      { start: 5, title: '书', body: '', pictures: ['书1', '书2', '书3', '书1b'], shown: ['书1', '照书1', '书房'] },
      { start: -1, title: '厨', body: '', pictures: ['厨1'], shown: ['厨1', '照厨1', '厨房'] },
    ],
    // Of a later one.
    silent: '无',
    gone: [7, { id: 7, next: {} }],
  };
  const book = withKnownWords(storedLayoutConfig(stored));
  // The empty text counts for its pictures: three of 客 outweigh the single 卧1 on the first page.
  // On the second, 书 has three pictures and 客 one.
  expect(titlesOf(book)).toEqual([NONE, '书']);
  // With one picture to a page, 卧 has its own page again and 书 stands on the first of its three. 厨
  // had no picture left, but the photograph noted in `shown` ties it to 厨1b.
  expect(titlesOf([comes('厨1b'), columns(1)].reduce((each, change) => change(each), book))).toEqual([
    '卧',
    NONE,
    NONE,
    NONE,
    NONE,
    '书',
    NONE,
    NONE,
    '厨',
  ]);
});
