/*
 * Lays out whole books and measures the pieces that come back: pictures keep their shape, boxes
 * stay on the paper and apart, and texts are whole or end in an ellipsis. The books are made from
 * plain generated pictures of given shapes, so the geometry can be checked against those numbers.
 * The last test draws for real and reads pixels back.
 */
import { expect, test } from 'vitest';
import '../../../page/styles/index.css';
import { canvasOf, loadDataURLImage } from '../../../canvas/stage/media/pictures';
import { pictureURL } from '../../../canvas/test-nodes';
import { openTestDesktop } from '../../../shell/test-desktop';
import { asDataURL } from '../../../shell/workers/off-screen';
import { storedSoftConfig } from '../../furnishing/items';
import { type LayoutConfig, type LayoutItem, storedLayoutConfig } from '../config/layout-config';
import type { Book } from '../plan/book';
import { layoutPageFile } from './draw-to-file';
import type { PagePicture, PagePiece, PageText } from './piece';
import { piecesOfPage, renderLayoutPage } from './pieces-of-page';
import { setText, setTitle } from './type';

openTestDesktop();

/**
 * Fifty characters with commas, a semicolon and a full stop, repeated to get texts of known
 * length.
 */
const SENTENCE = '墙面用带细砂质感的暖白涂料，与棉麻沙发、胡桃木边几形成由浅入深的三级色阶；黄铜只出现在灯杆与拉手上。';

/**
 * Each picture is 60 high and its shape sets the width, so 0.75 gives 45 by 60. Items are put in
 * last and win over any in the given layout, because the map of pictures is keyed by these very
 * objects. Tests may change an item's fields later, but not replace it.
 */
function bookWith(shapes: readonly number[], layout: Partial<LayoutConfig>, turned?: LayoutItem['turned']): Book {
  const items = shapes.map((shape, place): LayoutItem => {
    const src = pictureURL(Math.round(60 * shape), 60, `hsl(${place * 40} 60% 50%)`);
    return { src, turned, label: `机位 ${place + 1}`, room: '客厅' };
  });
  return {
    projectPath: '',
    layout: { ...storedLayoutConfig({ title: '云栖湖畔私宅方案' }), ...layout, items },
    softs: [],
    pictures: new Map(items.map((item) => [item, { src: item.src, turned, name: item.label }])),
    furnishing: new Map(),
  };
}

const isPicture = (piece: PagePiece): piece is PagePicture => 'picture' in piece;
/**
 * A text without lines covers nothing and is left out.
 */
const isText = (piece: PagePiece): piece is PageText => 'lines' in piece && piece.lines.length > 0;

test.each([
  ['one wide', [1.5]],
  ['one upright', [0.75]],
  ['two', [1.78, 0.75]],
  ['three', [1.5, 0.75, 0.75]],
  ['four wide', [1.5, 1.5, 1.5, 1.78]],
  ['six', [1.5, 0.75, 1.5, 0.75, 1, 1.41]],
  ['a panorama among others', [4, 1.5, 0.6]],
])('%s: pictures are seen whole, and nothing covers anything or leaves the margins', async (_, shapes) => {
  for (const aspect of ['16:9', '1:1', 'A4'] as const) {
    for (const words of [1, 6, 40]) {
      const pageCopy = [{ start: 0, title: '光影在墙面上慢慢移动', body: SENTENCE.repeat(words) }];
      const book = bookWith(shapes, { aspect, columns: 3, pageCopy });
      // The first piece is the paper itself. Page 0 is the cover of a book with pictures, so the
      // arranged page is 1.
      const [paper, ...pieces] = await piecesOfPage(book, 1);
      const pictures = pieces.filter(isPicture);
      expect(pictures).toHaveLength(shapes.length);
      for (const [place, { width, height }] of pictures.entries()) {
        // Within 5 percent of the picture's own shape, which also takes in the rounding of the
        // generated sizes.
        expect(width / height / (shapes[place] ?? 0)).toBeCloseTo(1, 1);
        expect(Math.min(width, height)).toBeGreaterThan(60);
      }
      const boxes = [...pictures, ...pieces.filter(isText)];
      for (const [place, one] of boxes.entries()) {
        // The margin is 70, less a tenth for rounding. Downwards only 30 is asked for.
        expect(one.x).toBeGreaterThanOrEqual(69.9);
        expect(one.x + one.width).toBeLessThanOrEqual((paper?.width ?? 0) - 69.9);
        expect(one.y + one.height).toBeLessThanOrEqual((paper?.height ?? 0) - 30);
        for (const other of boxes.slice(place + 1)) expect(isOver(one, other), `${place} in ${aspect}`).toBe(false);
      }
    }
  }
});

test('a page of many rooms names all of them', async () => {
  for (const aspect of ['16:9', '1:1', 'A4'] as const) {
    const book = bookWith([1.5, 0.75, 1.5, 0.75, 1, 1.41], { aspect, columns: 3 });
    const rooms = ['一层南向会客厅', '二层主卧套房与衣帽间', '地下一层影音室', '儿童房', '厨房', '负一层收藏室'];
    for (const [place, room] of rooms.entries()) Object.assign(book.layout.items[place] ?? {}, { room });
    // Titles are the serif texts. A room's name may break across lines, so lines are joined and
    // spaces taken out before looking for it.
    const titles = (await piecesOfPage(book, 1)).filter(isText).filter(({ font }) => font.includes('Serif'));
    const told = titles.flatMap(({ lines }) => lines.map(({ text }) => text)).join('');
    for (const room of rooms) expect(told.replaceAll(' ', ''), aspect).toContain(room);
  }
});

test('what a page says by itself is whole, however long the names are', async () => {
  const names = ['从玄关望向餐厅与开放式厨房', '负一层影音室与酒窖', '傍晚六点的客厅', '天花布置图与灯位图'];
  const rooms = ['一层南向会客厅', '二层主卧套房与衣帽间', '茶室与书房', '地下一层影音室'];
  for (const aspect of ['16:9', '1:1', 'A4'] as const) {
    for (const shapes of [
      [2.35, 0.56, 1.33, 1.33],
      [0.56, 2.35, 0.56, 1.33, 1.33],
      [0.67, 0.75, 1.78, 0.56, 0.67],
      [1.5, 1, 1.5, 1.5, 1.5, 0.75],
    ]) {
      for (const first of rooms.keys()) {
        const book = bookWith(shapes, { aspect, columns: 3 });
        for (const [place, item] of book.layout.items.entries()) {
          // Rooms shift by one for each round and names by two, so over the four rounds a room
          // meets all four names.
          Object.assign(item, { room: rooms[(first + place) % 4], label: names[(first * 2 + place) % 4] });
        }
        // Regular weight picks the running text; captions are set in 500. A text that was cut ends
        // in an ellipsis.
        const texts = (await piecesOfPage(book, 1)).filter(isText).filter(({ font }) => font.startsWith('400'));
        for (const { lines } of texts) expect(lines.at(-1)?.text, `${aspect} ${shapes}`).not.toMatch(/…$/);
      }
    }
  }
});

test('a piece of furnishing without a picture has no empty box: its words begin at the left', async () => {
  const soft = storedSoftConfig({ items: [{ name: '茶几' }, { name: '落地灯' }] });
  const [, lamp] = soft.items;
  if (!lamp) throw new Error('it has two');
  const product = { src: pictureURL(60, 60, '#888888'), name: '落地灯' };
  // Keyed by the lamp taken out of the stored list, as cards look pictures up by the item object
  // itself. The table has no entry.
  const book = { ...bookWith([], { aspect: '16:9' }), softs: [soft], furnishing: new Map([[lamp, { product }]]) };
  const [, ...pieces] = await piecesOfPage(book, 0);
  const boxes = pieces.filter((piece) => !isText(piece) && piece.height > 100);
  expect(boxes).toEqual([expect.objectContaining({ picture: product })]);
  const [table, other] = soft.items.map(({ name }) =>
    pieces.filter(isText).find(({ lines }) => lines[0]?.text === name),
  );
  expect(table?.x).toBe(pieces[0]?.x);
  expect(other?.x).toBeGreaterThan((boxes[0]?.x ?? 0) + (boxes[0]?.width ?? 0));
});

function isOver(one: PagePiece, other: PagePiece): boolean {
  const across = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const down = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  // Both must exceed half a unit: boxes that only touch, or meet by 0.2 through rounding, do not
  // count. Where they are apart, the difference is negative.
  return across > 0.5 && down > 0.5;
}

const CONCEPTS = ['', SENTENCE.repeat(5), SENTENCE.repeat(17)];

test.each(['16:9', '1:1', 'A4'] as const)(
  'a cover of %s has nearly all of its picture, and room for the texts, however long the title is',
  async (aspect) => {
    const titles = [
      '云栖湖畔私宅方案',
      '南山云顶别墅三期12栋A户型精装改造设计提案',
      '云栖湖畔私宅一层客厅餐厅与二层书房整体软装设计方案（修订稿）',
    ];
    for (const [shape, concept] of [0.75, 1, 1.5, 1.78].flatMap((shape) =>
      CONCEPTS.map((one) => [shape, one] as const),
    )) {
      for (const title of titles) {
        const [paper, ...pieces] = await piecesOfPage(bookWith([shape], { aspect, concept, title }), 0);
        const [hero] = pieces.filter(isPicture);
        if (!hero || !paper) throw new Error('it has a picture');
        // The share of a picture that is left when it fills a box of another shape: 1.5 in a box
        // of 1.2 gives 0.8. Taking the smaller of the ratio and its inverse covers boxes that are
        // too wide as well as too narrow.
        const seen = hero.width / hero.height / shape;
        const isShort = !concept && title === titles[0];
        // Five sentences are 250 characters and fall under 300, seventeen are 850. Only the
        // shortest title without a concept has to keep nearly the whole picture.
        expect(Math.min(seen, 1 / seen)).toBeGreaterThan(isShort ? 0.97 : concept.length < 300 ? 0.8 : 0.5);
        const boxes = [hero, ...pieces.filter(isText)];
        for (const [place, one] of boxes.entries()) {
          expect(one.x + one.width).toBeLessThanOrEqual(paper.width);
          expect(one.y + one.height).toBeLessThanOrEqual(paper.height);
          for (const other of boxes.slice(place + 1)) expect(isOver(one, other)).toBe(false);
        }
      }
    }
  },
);

test.each([
  ['16:9', 3, '云栖湖畔私宅方案'],
  ['1:1', 2.35, '绿城桂语江南 B3-2-2704 中式大平层软装设计'],
] as const)('a panorama spans the cover of %s from its upper edge', async (aspect, shape, title) => {
  const [hero] = (await piecesOfPage(bookWith([shape], { aspect, title }), 0)).filter(isPicture);
  expect(hero).toMatchObject({ y: 0, width: aspect === '1:1' ? 1400 : 1600 });
});

test('texts are set as Chinese ones are: no line begins with a full stop, none sticks out, and long titles are whole', async () => {
  // Loaded before anything is measured: with a fallback font, widths and so the line breaks would
  // differ. The character makes the browser fetch faces whose range has it.
  await document.fonts.load('400 20px "VIRDA Sans"', '岚');
  const type = { size: 17, color: '#000000' };
  for (let width = 240; width < 420; width += 7) {
    const { lines } = setText(SENTENCE.repeat(2), type, { x: 0, y: 0, width, most: 99, isJustified: true });
    // Joined again, the lines must give back the text to the character, with 99 lines allowed so
    // that nothing is cut.
    expect(lines.map(({ text }) => text).join('')).toBe(SENTENCE.repeat(2));
    for (const { text } of lines) expect(text).not.toMatch(/^[，。；、]/);
    const counted = setText('鞋柜下方留空 15 cm，台面高 1.1 米。'.repeat(3), type, { x: 0, y: 0, width, most: 99 });
    // No line may end in a digit, as that would part a number from its unit, like 15 from cm.
    for (const { text } of counted.lines) expect(text).not.toMatch(/\d\s*$/);
    const pen = document.createElement('canvas').getContext('2d');
    for (const { text, spacing } of lines) {
      if (!pen) throw new Error('no pen');
      Object.assign(pen, { font: '400 17px "VIRDA Sans"', letterSpacing: `${spacing}px` });
      // Letter spacing is also added after the last character, where it is not seen, so one is
      // taken off.
      expect(pen.measureText(text).width - spacing).toBeLessThan(width + 1);
    }
  }
  const long = '云栖湖畔私宅一层客厅餐厅与二层书房整体软装设计方案（2026 年修订稿）';
  const title = setTitle(long, { ...type, size: 40 }, { x: 0, y: 0, width: 620, most: 2, least: 0.6 });
  expect(title.lines.map(({ text }) => text).join('')).toBe(long.replace(' 年', ' 年'));
  // As a reader would break them, at any width.
  for (const words of [
    ['南山', '云顶', '别墅', '三期', '12栋', 'A户型', '精装', '改造', '设计', '提案'],
    ['绿城', '桂语', '江南', '中式', '大平层', '软装', '设计'],
    ['湖畔', '别墅', ' · ', '设计', '提案'],
    ['滨江', '壹号', '3-2704', '精装', '改造'],
    ['客厅', ' / ', '玄关', '与入户', '花园', '儿童房'],
  ]) {
    for (let width = 160; width < 700; width += 20) {
      const { lines } = setTitle(words.join(''), { ...type, size: 40 }, { x: 0, y: 0, width, most: 9 });
      const told = lines.map(({ text }) => text.trim());
      // The dot may stand neither first nor last on a line, so at a break it has to go, and
      // separators are not looked for here.
      for (const word of words)
        if (!/^[·/]$/.test(word.trim()))
          expect(
            told.some((each) => each.includes(word)),
            `${told}`,
          ).toBe(true);
      expect(told.some((each) => /^·|·$/.test(each))).toBe(false);
    }
  }
  for (const [width, told] of [
    [190, ['客厅 /', '平面布置图']],
    [340, ['餐厅 /', '平面布置图 / 客厅']],
  ] as const) {
    const place = { x: 0, y: 0, width, most: 2, least: 0.7 };
    const { lines } = setTitle(told.join(' '), { ...type, size: 40 }, place);
    expect(lines.map(({ text }) => text)).toEqual(told);
  }
  const [line] = setText('空间\n与软装', type, { x: 0, y: 0, width: 300 }).lines;
  expect(line?.text).toBe('空间 与软装');
  const cut = setText(SENTENCE.repeat(9), type, { x: 0, y: 0, width: 300, most: 3 });
  expect([cut.lines.length, cut.lines.at(-1)?.text.at(-1)]).toEqual([3, '…']);
});

test('a page is drawn at any size, with its pictures turned as the canvas shows them; what cannot be read is named', async () => {
  const picture = document.createElement('canvas');
  Object.assign(picture, { width: 120, height: 60 });
  const pen = picture.getContext('2d');
  if (!pen) throw new Error('no pen');
  for (const [place, colour] of ['#ff0000', '#0000ff'].entries()) {
    pen.fillStyle = colour;
    pen.fillRect(place * 60, 0, 60, 60);
  }
  // A quarter turn brings the red left half to the top and makes 120 by 60 upright, hence the
  // shape of 0.5 below.
  const turned = { rotation: 90, flipX: false, flipY: false };
  const item = { src: picture.toDataURL(), turned, label: '竖幅', room: '' };
  const gone = { src: 'data:image/png;base64,AAAA', label: '已删除', room: '' };
  const book = bookWith([], { aspect: '16:9', columns: 2 });
  const items = [item, gone];
  const pictures = new Map(items.map((one) => [one, { ...one, name: one.label }]));
  const whole = { ...book, layout: { ...book.layout, items }, pictures };
  // At 16:9 a room of 800 by 800 gives 800 by 450, half the 1600 of the layout; places are halved
  // before pixels are read.
  const room = { width: 800, height: 800 };
  // Page 9 is past the end and has to give the last page, the same as page 1 below.
  const { canvas, unread } = await renderLayoutPage(whole, 9, room);
  expect([canvas.width, canvas.height, unread]).toEqual([800, 450, ['已删除']]);
  const place = (await piecesOfPage(whole, 1)).find(isPicture);
  if (!place) throw new Error('it has a picture');
  expect(place.width / place.height).toBeCloseTo(0.5, 2);

  // PNG keeps colours exact, which the comparison of pixels needs; JPEG would shift them.
  const file = await layoutPageFile(whole, 1, { ...room, type: 'image/png' });
  expect(file.unread).toEqual(unread);
  const saved = canvasOf(await loadDataURLImage(await asDataURL(file.file)));
  expect([saved.width, saved.height]).toEqual([800, 450]);
  for (const drawn of [canvas, saved]) {
    const colourAt = (y: number) => {
      const [left, top] = [place.x + place.width / 2, place.y + y * place.height];
      return drawn
        .getContext('2d')
        ?.getImageData(Math.round(left / 2), Math.round(top / 2), 1, 1)
        .data.join();
    };
    // Near the ends of the picture, far from the edge between the colours at its middle.
    expect([colourAt(0.1), colourAt(0.9)]).toEqual(['255,0,0,255', '0,0,255,255']);
  }
});
