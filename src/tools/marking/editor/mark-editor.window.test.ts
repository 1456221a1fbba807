/*
 * Drives the mark editor as a user would, with buttons and pointer strokes, and checks what
 * reaches the card, the canvas and the generator's input. Spots are given as parts of the picture
 * as it is seen, so the same numbers serve for drawing on the sheet and for reading pixels of the
 * result. The tests share one set of test answers, whose draft is reset before each of them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../../page/styles/index.css';
import { select } from '../../../canvas/editing/selection/selection';
import { connect, newGraphStore } from '../../../canvas/graph/open-graph';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { undo } from '../../../canvas/stage/history/history';
import { mediaNodeSource } from '../../../canvas/stage/media/sources';
import { canvasNodes } from '../../../canvas/stage/node-list';
import type { Point } from '../../../canvas/stage/view/view';
import { hands } from '../../../canvas/test-hands';
import { openFreshProject, openTestNodes, pictureURL, putNode, toasts } from '../../../canvas/test-nodes';
import { generatorInputs } from '../../../generation/inputs';
import { lossesInWords } from '../../../shell/lasting-work';
import { openToolFromNode } from '../../card/open-tool-from-node';
import { createToolNode } from '../../create-tool';
import { pixelsOf } from '../../masked-edit/test-pictures';
import { startTools } from '../../start-tools';
import { openTool } from '../../workbench/open-tool';
import { isMarkNode, type MarkNode } from '../cameras';

const [RED, GREEN, BLUE] = [
  [255, 59, 48, 255],
  [0, 255, 0, 255],
  [0, 0, 128, 255],
];

await page.viewport(1200, 800);
const answers = openTestNodes();
startTools();

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  // No draft is left over by default; the last test replaces this answer, which would otherwise
  // stay for whatever runs next.
  answers['draft:read'] = () => null;
});

const put = (id: string, more: object = {}) =>
  putNode({ id, type: 'image', x: -3000, ow: 300, oh: 400, src: pictureURL(300, 400, '#000080'), label: id, ...more });

function cardOn(source: CanvasNode): MarkNode {
  const card = createToolNode('mark', source);
  if (!isMarkNode(card)) throw new Error('it is for marks');
  return card;
}

/** The editor's picture, once it is there: answers where a spot of it is on the page. */
async function opened(): Promise<(x: number, y: number) => Point> {
  // The sheet is two canvases, and the last one takes the pointer. They are there only once the
  // picture has loaded, hence the wait.
  const sheet = await vi.waitUntil(() => document.querySelector('.editor-sheet:last-of-type'));
  const { left, top, width, height } = sheet.getBoundingClientRect();
  return (x, y) => ({ x: left + x * width, y: top + y * height });
}

function chooseGreen(): void {
  const color = page.getByLabelText('颜色').element();
  if (!(color instanceof HTMLInputElement)) throw new Error('it is a field');
  color.value = '#00ff00';
  // The editor reads the colour on the input event; setting the value alone would leave the ink as
  // it was.
  color.dispatchEvent(new Event('input'));
}

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const isClosed = () => vi.waitFor(() => expect(document.querySelector('.editor-shell')).toBe(null));
const marksOf = (card: MarkNode) => card.vdMarkCameras.map(({ ops }) => ops.map(({ type }) => type));

test('a card opens with its marks, and gets them back as one undo step; engines see them in red', async () => {
  const card = cardOn(await put('客厅', { rotation: 90 }));
  const corner = [0, 0.1].flatMap((x) => [0, 0.1].map((y) => ({ x, y })));
  card.vdMarkCameras = card.vdMarkCameras.map((camera) => ({
    ...camera,
    ops: [{ type: 'pen', points: corner, on: 'picture' }],
  }));
  openToolFromNode(card);
  const at = await opened();
  await press('矩形');
  // A click without movement must leave no rectangle, or the list of types below would have one
  // more.
  hands.click(at(0.5, 0.5));
  hands.drag(at(0.5, 0.5), at(0.9, 0.9));
  chooseGreen();
  await press('箭头');
  hands.drag(at(0.1, 0.8), at(0.4, 0.8));
  hands.drag(at(0.1, 0.1), at(0.2, 0.2));
  // Takes back only the second arrow. Clearing then empties the list, and the next undo finds it
  // empty and brings back all that was cleared: pen, rectangle, arrow.
  hands.press('Ctrl+Z');
  await press('清空');
  await press('撤销');
  await press('完成');
  await isClosed();
  expect(marksOf(card)).toEqual([['pen', 'rect', 'arrow']]);
  const [camera] = generatorInputs().markCameras?.(card) ?? [];
  const sent = await pixelsOf(await camera?.markedPicture());
  // The first spot lies on the arrow, drawn in green yet sent in red; the second on the
  // rectangle's upper edge; the third inside it, which stays unfilled.
  expect([sent(0.25, 0.8), sent(0.7, 0.5), sent(0.7, 0.7)]).toEqual([RED, RED, BLUE]);
  await undo();
  expect(marksOf(card)).toEqual([['pen']]);
});

test('a marked copy has all pixels of the picture and the chosen colours; what is not saved is asked for', async () => {
  openTool('mark');
  expect(toasts().at(-1)).toBe('请先选中一张图片或变体卡');
  select(await put('客厅', { rotation: 90, room: '客厅' }));
  openTool('mark');
  const at = await opened();
  chooseGreen();
  expect(lossesInWords()).toEqual([]);
  hands.drag(at(0.2, 0.5), at(0.8, 0.5));
  expect(lossesInWords()).toEqual(['画好的标记不会保留。']);
  await press('关闭');
  await page.getByRole('dialog', { name: '关闭标记图片？' }).getByRole('button', { name: '取消' }).click();
  // Cancelling the question has kept the editor open with its stroke, so there is still something
  // to save.
  await press('保存标记图');
  await isClosed();
  expect(lossesInWords()).toEqual([]);
  const [, copy] = canvasNodes();
  expect(copy).toMatchObject({ vdLabel: '标记图 · 客厅', vdToolKind: 'mark', vdRoom: '客厅' });
  const pixel = await pixelsOf(mediaNodeSource(copy));
  // The stroke runs at half the height, so a spot a tenth lower still shows the picture.
  expect([pixel(0.5, 0.5), pixel(0.5, 0.6)]).toEqual([GREEN, BLUE]);
  await undo();
  expect(canvasNodes()).toHaveLength(1);
});

const DRAWN = [{ type: 'pen', points: [{ x: 0, y: 0 }], on: 'picture' }];

// Both drafts hold one pen stroke for 乙: the first lists drawings by picture, the second names a
// single picture beside its ops.
test.for([
  ['a crash', { before: {}, content: { 乙: DRAWN } }],
  ['a crash of an earlier version', { sourceId: '乙', ops: DRAWN }],
])('what %s has left of another picture of the card goes to that one', async ([, left]) => {
  const [first, second] = [await put('甲'), await put('乙', { y: 900 })];
  select(second);
  const card = cardOn(first);
  connect({ from: '乙', to: card.vdId, port: 'image' });
  // Must be set before the editor opens, which is when the draft is looked for.
  answers['draft:read'] = () => JSON.stringify(left);
  openToolFromNode(card);
  await opened();
  await press('继续编辑');
  // The editor shows 甲, for which the draft has nothing, so its list stays empty. The stroke is
  // written straight to 乙 on the card, before the user finishes.
  await vi.waitFor(() => expect(marksOf(card)).toEqual([[], ['pen']]));
  await press('完成');
  await isClosed();
});
