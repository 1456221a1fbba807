/*
 * Tests the picture list in a browser page, inside a drawer of fixed size so that only a limited
 * number of rows fits. The maker of small pictures is replaced by one that notes each source in
 * `asked` and answers through `thumbnail`, which a test can let fail or hold back. The list is
 * started once and shared by the tests, so `beforeEach` takes it through a change of project.
 * Drawing is delayed, which is why most checks wait with `until`.
 */
import Konva from 'konva';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setSelection } from '../../canvas/editing/selection/selection';
import { createImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { clearScene } from '../../canvas/stage/clearing';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { nodes } from '../../canvas/stage/node-list';
import { setNodeReferences } from '../../canvas/stage/node-references';
import { selection } from '../../canvas/stage/selection';
import { layers, stage } from '../../canvas/stage/stage';
import { setView, zoom } from '../../canvas/stage/view/view';
import { openProject, openTestNodes } from '../../canvas/test-nodes';
import { aliasOf } from '../../providers/registry/model-names';
import { enterPhase } from '../canvas/canvas-phase';
import { startNodeList } from './start-node-list';

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAAAAACw=';

/** The names of the pictures that small ones were asked for. */
let asked: string[] = [];
/** Answers the small picture; empty when there is none. */
let thumbnail: (name: string) => string | Promise<string>;

vi.mock(import('../../canvas/stage/media/previews'), async (original) => ({
  ...(await original()),
  // Noted before the answer, so `asked` also counts requests that are still open. The rest of the
  // module stays real.
  async turnedMediaThumbDataURL(node) {
    const name = mediaNodeSource(node);
    asked.push(name);
    return thumbnail(name);
  },
}));

openTestNodes();
const drawer = document.createElement('aside');
drawer.id = 'side-left';
// Without a size and a place in view the list would not count as seen, and nothing would be drawn.
Object.assign(drawer.style, {
  position: 'fixed',
  inset: '0 auto auto 0',
  display: 'flex',
  flexDirection: 'column',
  width: '280px',
  height: '560px',
});
document.body.append(drawer);
// A kind with fixed texts, to show that the list takes title, detail and search words from the
// kind and is not bound to images.
registerNodeKind({
  type: 'variant',
  build: () => new Konva.Rect() as never,
  write: ({ vdId, vdType }) => ({ id: vdId, type: vdType }),
  pictures: {
    picture: () => '',
    listed: () => ({ title: '侘寂 · 4 张', detail: '变体卡 · 点击定位', words: ['侘寂', '变体卡'], fileName: '侘寂' }),
  },
});
// Needs the drawer in the page and runs once only, since each further start would add its
// followers again.
startNodeList();

beforeEach(() => {
  clearScene();
  asked = [];
  thumbnail = () => PIXEL;
  // Leaving the open phase makes the list drop its rows, small pictures and search text from the
  // test before.
  enterPhase({ is: 'loading', since: 0 });
  openProject('别墅');
  enterPhase({ is: 'open' });
  // The filter outlives a change of project, so it has to be set back by hand.
  filterBy('all');
});

/**
 * Adds pictures behind those already there: after `put(80)` the next one is n80 with the label 照片
 * 81. A `record` can override any of the fields. The mutation is reported once for the whole
 * batch.
 */
function put(count: number, record = {}): void {
  for (let made = 0; made < count; made += 1) {
    const place = nodes.length;
    const src = `content-${place}.png`;
    // Fifty to a line, so none overlap: place 52 lies at x 1400 and y 500.
    const at = { x: (place % 50) * 700, y: Math.floor(place / 50) * 500 };
    createImageNode(
      { id: `n${place}`, type: 'image', label: `照片 ${place + 1}`, src, ...at, ...record },
      placeholderPicture(),
    );
  }
  afterMutation();
}

const find = (selector: string) => drawer.querySelector<HTMLElement>(selector);
const rows = () => [...drawer.querySelectorAll('#node-list li')];
/**
 * Templates leave line breaks and indents between the parts of a title, which are folded into
 * single spaces.
 */
const titles = () => rows().map((row) => row.querySelector('.title')?.textContent.replace(/\s+/g, ' ').trim());
const heading = () => find('h3')?.textContent.replace(/\s+/g, ' ').trim();
const hint = () => find('.list-hint')?.textContent;
const until = (isSo: () => void) => vi.waitFor(isSo);

function filterBy(filter: string): void {
  find(`[data-project-filter="${filter}"]`)?.click();
}

async function search(text: string): Promise<void> {
  // Replaces the whole text and fires the input event that the list listens to.
  await userEvent.fill(find('#list-search') ?? drawer, text);
}

test('however long the list, only the rows around those in view are there', async () => {
  put(80);
  // A list of this length still has all its rows in the page, unlike the longer one below.
  await until(() => expect(rows()).toHaveLength(80));
  put(920);
  await until(() => expect(heading()).toBe('画布图片 1000'));
  expect(rows().length).toBeLessThan(25);

  const list = find('#node-list');
  // Far beyond the end; the browser stops at the lowest position there is.
  if (list) list.scrollTop = 1e6;
  await until(() => expect(titles().at(-1)).toBe('照片 1000'));
  expect(rows().length).toBeLessThan(25);
  // Holds only when height and padding of the list add up: the last row has to end where the box
  // ends.
  expect(rows().at(-1)?.getBoundingClientRect().bottom).toBeCloseTo(list?.getBoundingClientRect().bottom ?? 0, 0);

  // The matches begin at the top, wherever the list was.
  await search('照片 1');
  // The matches are 1, 10 to 19, 100 to 199 and 1000: 1 + 10 + 100 + 1 = 112.
  await until(() => expect(heading()).toBe('画布图片 112/1000'));
  expect(titles()[0]).toBe('照片 1');
});

test('a search finds pictures by name, room and kind, and an empty list says why', async () => {
  await until(() => expect(hint()).toBe('把参考图拖进画布，或复制图片后按 Ctrl+V 粘贴'));
  put(2, { room: '客厅' });
  put(1, { favorite: true, star: true, generationContext: { model: 'gpt-image-2' } });
  const card = Object.assign(new Konva.Rect(), { vdId: 'v1', vdType: 'variant' });
  // Put on the layer and into `nodes` by hand, as `createImageNode` makes images only; the
  // mutation then tells the list.
  layers().main.add(card);
  nodes.push({ id: 'v1', type: 'variant', sceneNode: card });
  afterMutation();
  await until(() => expect(titles()).toEqual(['照片 1', '照片 2', '照片 3 收藏 ★', '侘寂 · 4 张']));
  expect(rows()[0]?.querySelector('small')?.textContent).toBe('原始 64×64 · 客厅');
  // Makes the first picture the reference of its room, which adds a third part to its detail line.
  setNodeReferences({ anchor: null, rooms: { 客厅: { nodeId: nodes[0]?.id } } });
  afterMutation();
  await until(() => expect(rows()[0]?.querySelector('small')?.textContent).toBe('原始 64×64 · 客厅 · 空间参考'));

  for (const [text, found] of [
    [' 变体卡 ', ['照片 3 收藏 ★', '侘寂 · 4 张']],
    ['客厅', ['照片 1', '照片 2']],
    ['照片 3', ['照片 3 收藏 ★']],
    [aliasOf('gpt-image-2'), ['照片 3 收藏 ★']],
    // Ids are nobody's words.
    ['v1', []],
  ] as const) {
    await search(text);
    await until(() => expect(titles()).toEqual(found));
    // The second number stays 4, because the search narrows the rows and not the total.
    expect(heading()).toBe(`画布图片 ${found.length}/4`);
  }
  await search('阳台');
  await until(() => expect(hint()).toBe('没有匹配的节点，换个关键词试试'));
  // The search text is still there, so the hint has to speak of favourites without a match, not of
  // having none.
  filterBy('favorite');
  await until(() => expect(hint()).toBe('收藏中没有匹配的图片'));
  // Clicking the filter by code did not move the focus, so the key still reaches the search field
  // and clears it.
  await userEvent.keyboard('{Escape}');
  await until(() => expect(titles()).toEqual(['照片 3 收藏 ★']));
  expect(heading()).toBe('收藏图片 1');
});

test('the arrow keys lead from row to row, and not to the canvas', async () => {
  put(3);
  await until(() => expect(rows()).toHaveLength(3));
  rows()[0]?.querySelector('button')?.focus();
  const walk = (key: string) => {
    // Cancelable, or `defaultPrevented` would stay false whatever the list does.
    const press = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(press);
    return [rows().findIndex((row) => row.contains(document.activeElement)), press.defaultPrevented];
  };
  // From row 0 the third step down stays at 2 and the third step up at 0, and yet the key is taken
  // each time.
  expect(['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowUp', 'ArrowUp'].map(walk)).toEqual(
    [1, 2, 2, 1, 0, 0].map((place) => [place, true]),
  );

  // Some of them are chosen as on the canvas.
  const chosen = () => selection().map(({ vdId }) => vdId);
  // The walk ended on row 0, so Enter selects n0; two steps down, Ctrl+Enter adds n2 and keeps n0.
  await userEvent.keyboard('{Enter}{ArrowDown}{ArrowDown}{Control>}{Enter}{/Control}');
  expect(chosen()).toEqual(['n0', 'n2']);
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  expect(chosen()).toEqual(['n0']);
});

test('a click selects a picture and brings it into the middle of the view', async () => {
  put(3);
  setView({ x: 0, y: 0, scale: 0.1 });
  await until(() => expect(rows()).toHaveLength(3));
  // Selection and view change within the click itself, so they are checked without waiting; the
  // row's own look follows with the delayed drawing.
  rows()[2]?.querySelector('button')?.click();
  expect(selection().map(({ vdId }) => vdId)).toEqual(['n2']);
  const box = selection()[0]?.getClientRect({ skipShadow: true, skipStroke: true });
  expect((box?.x ?? 0) + (box?.width ?? 0) / 2).toBeCloseTo(stage().width() / 2);
  expect((box?.y ?? 0) + (box?.height ?? 0) / 2).toBeCloseTo(stage().height() / 2);
  expect(zoom()).toBeCloseTo(600 / 1.6 / 408);
  await until(() => expect(find('.selected .title')?.textContent.trim()).toBe('照片 3'));

  // Selected in the order n2, n0. The numbers in the rows follow that order, while the rows keep
  // the order of creation.
  setSelection(
    [2, 0].flatMap((place) => nodes[place]?.sceneNode ?? []),
    true,
  );
  await until(() => expect(titles()).toEqual(['2 照片 1', '照片 2', '1 照片 3']));
});

test('small pictures come a few at a time, and only for rows that are still there', async () => {
  const waiting: (() => void)[] = [];
  // Each request stays open until the test calls the function that it left in `waiting`.
  thumbnail = () => new Promise((resolve) => waiting.push(() => resolve(PIXEL)));
  put(2000);
  // Four are under way at most, and with none answered the fifth is not begun.
  await until(() => expect(asked).toEqual([0, 1, 2, 3].map((place) => `content-${place}.png`)));
  const list = find('#node-list');
  if (list) list.scrollTop = 1000 * 50;
  await until(() => expect(titles()).toContain('照片 1001'));
  // Set before the old requests are released, so that those begun after them are answered at once.
  thumbnail = () => PIXEL;
  for (const answer of waiting) answer();
  await until(() => expect(rows().every((row) => row.querySelector('img'))).toBe(true));
  // The four from the top and one for each row now there; the rows scrolled past were never asked
  // for.
  expect(asked).toHaveLength(4 + rows().length);
});

test('a picture that is turned is turned in the list, too', async () => {
  put(1);
  await until(() => expect(asked).toHaveLength(1));
  // The source stays the same, but the turn is part of the key in the cache, so the picture is
  // asked for anew.
  nodes[0]?.sceneNode.rotate(90);
  afterMutation();
  await until(() => expect(asked).toHaveLength(2));
});

test('a copy of the project shows its pictures, though the first one’s were still being made', async () => {
  const waiting: (() => void)[] = [];
  thumbnail = () => new Promise((resolve) => waiting.push(() => resolve(PIXEL)));
  put(2);
  await until(() => expect(asked).toHaveLength(2));
  // Changes the project while both requests are open. The copy uses the same file names, which
  // must not count as already under way.
  enterPhase({ is: 'loading', since: 0 });
  clearScene();
  openProject('别墅（恢复）');
  put(2);
  enterPhase({ is: 'open' });
  await until(() => expect(rows()).toHaveLength(2));
  for (const answer of waiting) answer();
  await until(() => expect(rows().every((row) => row.querySelector('img'))).toBe(true));
});

test('a picture that cannot be read is tried again with the next change', async () => {
  thumbnail = () => '';
  put(1);
  await until(() => expect(find('.thumb-missing')?.title).toBe('缩略图不可用'));
  // A failure is kept, so drawing the row again does not ask a second time; only the next change
  // does.
  expect(asked).toHaveLength(1);
  thumbnail = () => PIXEL;
  afterMutation();
  await until(() => expect(rows()[0]?.querySelector('img')?.src).toBe(PIXEL));
});

test('another project begins with an empty search, and nothing of the last one is left', async () => {
  put(3);
  await search('照片 2');
  await until(() => expect(titles()).toEqual(['照片 2']));
  enterPhase({ is: 'loading', since: 0 });
  // Checked without waiting: the rows have to go with the change of phase, not with the delayed
  // drawing.
  expect(rows()).toEqual([]);
  clearScene();
  openProject('公寓');
  put(1);
  enterPhase({ is: 'open' });
  // Could not show up if the old search for 照片 2 were still in force.
  await until(() => expect(titles()).toEqual(['照片 1']));
});

test('a double click on a picture renames it', async () => {
  put(1);
  await until(() => expect(titles()).toEqual(['照片 1']));
  await userEvent.dblClick(find('.list-node') ?? drawer);
  // Typed to whatever has the focus, so this also shows that renaming puts it into its field.
  await userEvent.keyboard('门厅{Enter}');
  await until(() => expect(titles()).toEqual(['门厅']));
});

test('a picture without a name of its own goes by its file, which also finds it', async () => {
  put(1, { label: '参考图', fileName: '主卧 西侧.jpg' });
  put(1, { label: '参考图' });
  put(1, { label: '定稿', fileName: 'IMG_0412.jpg' });
  // The first label gives way to the file name without its ending, the second has no file to go
  // by, and 定稿 is kept in spite of its file.
  await until(() => expect(titles()).toEqual(['主卧 西侧', '参考图', '定稿']));
  await search('西侧');
  await until(() => expect(titles()).toEqual(['主卧 西侧']));
});
