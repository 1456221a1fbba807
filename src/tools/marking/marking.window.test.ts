/*
 * Drives the mark tool as a user would, with pointer, buttons and keys, and checks what is stored,
 * what the card shows and what generators are sent. The usual path is put for a blue picture, mark
 * for a card on it, hands.drag for a stroke, and then a look at single pixels: red is a mark, blue
 * is bare picture. Points are given as parts of the picture's width and height, so they hold at
 * whatever size it is drawn. The tests share one set of shell answers, but each starts with a
 * fresh project and graph.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { clickOn, textsOn } from '../../canvas/cards/test-cards';
import { duplicateSelection } from '../../canvas/editing/copies/duplicate';
import { setSelection } from '../../canvas/editing/selection/selection';
import { removeEdges } from '../../canvas/graph/edge-changes';
import { connect, graphStore, newGraphStore } from '../../canvas/graph/open-graph';
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { isGroupNode } from '../../canvas/kinds/groups/group-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { undo } from '../../canvas/stage/history/history';
import { mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import { loadDataURLImage } from '../../canvas/stage/media/pictures';
import { colorAt } from '../../canvas/stage/media/test-photographs';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { cardPictures, pictureTransform } from '../../canvas/stage/textures/card-pictures';
import { setView } from '../../canvas/stage/view/view';
import { hands } from '../../canvas/test-hands';
import { openFreshProject, openTestNodes, pictureURL, putNode, storePicture, toasts } from '../../canvas/test-nodes';
import { styleInput } from '../../generation/cameras';
import { removeGeneratorInputConnection } from '../../generation/controls/feeding';
import { createGeneratorNode } from '../../generation/generator/create-generator';
import { generatorInputs } from '../../generation/inputs';
import { startGeneration } from '../../generation/start-generation';
import { putGenerator } from '../../generation/test-photographs';
import { createToolNode } from '../create-tool';
import { startTools } from '../start-tools';
import { pointOnPicture } from '../test-tools';
import { isMarkNode, type MarkNode, markCameraInstruction, normalizeMarkCamera } from './cameras';
import { normalizeMarkPrompt } from './requests';

/**
 * What the shell answers to calls such as img:write. A test that replaces an answer has to put it
 * back, since this object outlives it.
 */
const answers = openTestNodes();
startGeneration();
startTools();

beforeEach(() => {
  // Project and graph are both renewed, so that tests can use the same ids, such as 客厅 and m,
  // again.
  openFreshProject();
  newGraphStore();
});

/**
 * Plain blue lets one pixel tell a red stroke from the picture. The size gives the ratio of 0.75
 * on which the test of cropped pictures counts, so changing it here changes the numbers there.
 */
const put = (id: string, more: object = {}) =>
  putNode({ id, type: 'image', x: -2000, ow: 300, oh: 400, src: pictureURL(300, 400, '#0000c0'), label: id, ...more });

async function mark(source: CanvasNode): Promise<MarkNode> {
  const card = createToolNode('mark', source, { at: { x: 0, y: 0 } });
  if (!isMarkNode(card)) throw new Error('it is for marks');
  // The view is moved by the card's own position, which brings its corner to the origin at scale
  // 1, wherever the card was put.
  setView({ x: -card.x(), y: -card.y(), scale: 1 });
  await shown(card);
  return card;
}

/**
 * Strokes are placed on the picture, so a test must not go on before each picture of the card has
 * its transform.
 */
const shown = (card: MarkNode) =>
  expect.poll(() => cardPictures(card).every((picture) => pictureTransform(picture))).toBe(true);

const camerasOf = (card: CanvasNode) => generatorInputs().markCameras?.(card) ?? [];

/** The colour of a marked picture as it is sent. */
async function sentColor(card: CanvasNode, x: number, y: number): Promise<string> {
  // Goes the way of a generator: the picture is made anew from the first camera at each call, so
  // it shows the marks and the turning of that moment.
  const picture = await camerasOf(card)[0]?.markedPicture();
  return colorAt(await loadDataURLImage(picture ?? ''), x, y);
}

test('what is drawn lies on the picture however that is turned; each shape is an undo step', async () => {
  const photo = await put('客厅');
  const card = await mark(photo);
  // The second point lies at 1.2, beyond the right edge, to show that the rectangle is cut off at
  // 1.
  const [from, to] = [pointOnPicture(card, 0.5, 0.25), pointOnPicture(card, 1.2, 0.5)];
  clickOn(card, '矩形');
  // The right button draws nothing, so the picture still counts as unmarked.
  hands.drag(from, to, { button: 2 });
  expect(camerasOf(card)[0]?.isMarked).toBe(false);
  hands.drag(from, to);
  expect(card.vdMarkCameras[0]?.ops).toMatchObject([{ type: 'rect', on: 'picture' }]);
  // It ends with the picture, where the pointer has gone on.
  expect(await sentColor(card, 0.5, 0.4)).toBe('r');
  // The frame runs from 0.5 to 1 across and from 0.25 to 0.5 down. At 0.995 the pixel is on its
  // right edge, while 0.75 lies inside, where it is not filled.
  expect([await sentColor(card, 0.995, 0.4), await sentColor(card, 0.75, 0.4)]).toEqual(['r', 'b']);

  // Mirroring takes x to 1 - x, and the turn then takes a point (x, y) to (1 - y, x). The left
  // edge at x 0.5 thus becomes a line at height 0.5, from 0.5 to 0.75 across. The pixel at (0.6,
  // 0.25) was (0.75, 0.4) before, inside the frame, and so stays blue.
  photo.rotate(90);
  photo.scaleX(-photo.scaleX());
  afterMutation();
  // The left edge of the frame, mirrored and turned to the right, has become a line across its middle.
  expect([await sentColor(card, 0.6, 0.5), await sentColor(card, 0.6, 0.25)]).toEqual(['r', 'b']);
  // Another window takes the hand off it: what was drawn until then stays.
  const leave = () => dispatchEvent(new Event('blur'));
  hands.drag(pointOnPicture(card, 0.1, 0.9), pointOnPicture(card, 0.2, 0.8), {}, leave);
  expect(card.vdMarkCameras[0]?.ops).toHaveLength(2);
  // Taken back before it has ended, a stroke takes nothing else along.
  const drawn = card.vdMarkCameras[0]?.ops;
  hands.drag(from, to, {}, () => hands.press('Ctrl+Z'));
  await Promise.resolve();
  // toBe asks for the very same list: a stroke that was taken back must not even leave an equal
  // copy behind.
  expect(card.vdMarkCameras[0]?.ops).toBe(drawn);
  // Two shapes were finished, so two steps empty the list. The card itself is still there
  // afterwards, as its making was not undone with them.
  await undo();
  await undo();
  expect([card.vdMarkCameras[0]?.ops, canvasNodes()]).toEqual([[], [photo, card]]);
});

// Guards the version in handedOnPicture. It is numbered by the identity of the list of strokes, so
// a changed stroke needs a new list; otherwise the picture kept from the first look would be
// handed on again.
test('others get a second mark, too, when they have looked at the picture with the first one', async () => {
  const card = await mark(await put('客厅'));
  const seen = async () => {
    // The heights 0.25 and 0.75 are the upper edges of the two rectangles drawn below.
    const picture = await loadDataURLImage(await mediaOutputDataURL(card));
    return [0.25, 0.75].map((y) => colorAt(picture, 0.5, y));
  };
  clickOn(card, '矩形');
  const draw = (y: number) => hands.drag(pointOnPicture(card, 0.2, y), pointOnPicture(card, 0.8, y + 0.2));
  draw(0.25);
  // This look in between matters: it has the picture made with one mark before the second is
  // drawn.
  expect(await seen()).toEqual(['r', 'b']);
  draw(0.75);
  expect(await seen()).toEqual(['r', 'r']);
});

// The look is a mark card here, not a plain picture, and its removal must leave the generator's
// structure input connected.
test('a marked picture can be taken off again as the look of a generator', async () => {
  const card = await mark(await put('客厅'));
  const generator = await putGenerator(1);
  connect({ from: card.vdId, to: generator.vdId, port: 'style' });
  const style = styleInput(generator);
  expect(style).toBe(card);
  removeGeneratorInputConnection(generator, 'style', style?.vdId);
  expect([styleInput(generator), graphStore().inputCount(generator.vdId, 'structure')]).toEqual([undefined, 1]);
});

// The source is marked as visual design, yet the generator made from the mark card has the label
// for rendering rooms.
test('marks on graphic design are carried out: its own generators make a new picture', async () => {
  const card = await mark(await put('海报', { generationContext: { designMode: 'visual' } }));
  expect(createGeneratorNode(card).vdLabel).toBe('空间渲染');
});

test('marks of earlier versions, which were drawn on a cropped picture, stay on what they mark', async () => {
  await put('客厅');
  // The picture filled 406 × 240 of the card: only the middle of its height was seen.
  const ops = [{ type: 'rect', start: { x: 0, y: 0 }, end: { x: 203, y: 120 }, points: [] }];
  const stored = { source: '客厅', inlineVersion: 2, inlinePreview: { w: 406, h: 240 }, inlineOps: ops };
  const card = await putNode({ id: 'm', type: 'tool', toolKind: 'mark', x: 0, y: 0, ...stored });
  if (!isMarkNode(card)) throw new Error('it is for marks');
  // The strokes are converted some time after the card is put, so the test waits for the first
  // corner to appear.
  await expect.poll(() => card.vdMarkCameras[0]?.ops[0]?.points?.[0]?.x).toBe(0);
  const [first, , third] = card.vdMarkCameras[0]?.ops[0]?.points ?? [];
  // At 406 wide, a picture with the ratio 0.75 is about 541 high, of which 240 are seen: a share
  // of about 0.443. The top of the card is therefore at (1 - 0.443) / 2, about 0.278 of the
  // picture, and the point (203, 120) is its middle.
  const seen = 240 / (406 / 0.75);
  expect([first?.y, third?.x, third?.y]).toEqual([expect.closeTo((1 - seen) / 2, 3), 0.5, 0.5]);
});

test('what a later version has noted of a marked picture stays, though this one moves the card', async () => {
  await put('客厅');
  const own = { promptMode: 'custom', promptPreset: '', prompt: '换成木地板', promptScope: 'shared_plus_local' };
  // voice is the field that this version does not know; it must come out again as it went in.
  const camera = { sourceId: '客厅', ops: [], ...own, result: '', order: 0, voice: 'content-1.mp3' };
  const card = await putNode({ id: 'm', type: 'tool', toolKind: 'mark', source: '客厅', markCameras: [camera] });
  if (!isMarkNode(card)) throw new Error('it is for marks');
  const write = () => nodeKind('tool')?.write(card);
  card.x(50);
  expect(write()).toMatchObject({ x: 50, markCameras: [camera] });
  // A camera with a changed request is written from its new values, not from the record that was
  // read.
  card.vdMarkCameras = [normalizeMarkCamera({ ...camera, prompt: '换成地毯' }, 0)];
  expect(write()).toMatchObject({ markCameras: [{ prompt: '换成地毯' }] });
});

test('each picture keeps its own marks: when another is shown, when its wire is cut, and in copies', async () => {
  const photos = await Promise.all(['甲', '乙', '丙', '丁', '戊'].map((id, place) => put(id, { y: place * 500 })));
  const [first, ...others] = photos as [CanvasNode, ...CanvasNode[]];
  const card = await mark(first);
  hands.drag(pointOnPicture(card, 0.2, 0.2), pointOnPicture(card, 0.8, 0.8));
  // With the first picture these three make four, the most that a card takes.
  for (const { vdId } of others.slice(0, 3)) connect({ from: vdId, to: card.vdId, port: 'image' });
  clickOn(card, '机位 2');
  expect([card.vdSourceId, textsOn(card).includes('已连接 4/4')]).toEqual(['乙', true]);
  clickOn(card, '机位 1');
  const isThere = (id: string) => card.vdMarkCameras.some(({ sourceId }) => sourceId === id);
  const marked = () =>
    camerasOf(card).flatMap(({ sourceId, isMarked }) => (isThere(sourceId) ? `${sourceId}${isMarked ? '✓' : ''}` : []));
  expect(marked()).toEqual(['甲✓', '乙', '丙', '丁']);

  // The cut picture was the one on show, so the card has to turn to the next, 乙. Undo brings back
  // its marks, its place in the list and its being shown.
  removeEdges(({ from }) => from === '甲');
  afterMutation();
  expect([card.vdSourceId, marked()]).toEqual(['乙', ['乙', '丙', '丁']]);
  await undo();
  expect([card.vdSourceId, marked()]).toEqual(['甲', ['甲✓', '乙', '丙', '丁']]);
  // Connected anew by hand, it comes last.
  removeEdges(({ from }) => from === '甲');
  // Written between cutting and connecting, while the marks of 甲 are held only in keptMarks.
  // Connecting it again finds them there, which is why it comes back marked.
  const record = nodeKind('tool')?.write(card);
  connect({ from: '甲', to: card.vdId, port: 'image' });
  expect([record?.keptMarks, marked()]).toEqual([
    [expect.objectContaining({ sourceId: '甲' })],
    ['乙', '丙', '丁', '甲✓'],
  ]);

  hands.click(pointOnPicture(card, 0.5, 0.5));
  // The copy takes over the order and the marks as well as all four wires.
  await duplicateSelection();
  const copy = canvasNodes().at(-1);
  if (!isMarkNode(copy)) throw new Error('it is a copy');
  expect(
    camerasOf(copy)
      .map(({ sourceId, isMarked }) => [sourceId, isMarked])
      .at(-1),
  ).toEqual(['甲', true]);
  expect(graphStore().incoming.get(copy.vdId)?.size).toBe(4);
});

// A merged picture is reached through its group, so wires of copies lead to the group until it is
// expanded. The copy made alone stays with the first group, and the one made together with the
// group belongs to the second.
test('a copy is connected with merged pictures, too, and a merged card still hands on what is marked', async () => {
  const [photo, other] = [await put('甲'), await put('乙')];
  const card = await mark(photo);
  hands.drag(pointOnPicture(card, 0.2, 0.5), pointOnPicture(card, 0.8, 0.5));
  setSelection([photo, other]);
  hands.press('Q');
  const inputsOf = (id = '') => [...graphStore().edges.values()].filter(({ to }) => to === id).map(({ from }) => from);
  const group = selection()[0]?.vdId;
  setSelection([card]);
  await duplicateSelection();
  const alone = selection()[0]?.vdId;
  // With the group, it works on the group's own copy of the picture.
  setSelection(canvasNodes().filter(({ vdId }) => vdId !== alone));
  await duplicateSelection();
  const [along, groups] = [selection().find(isMarkNode), canvasNodes().filter(isGroupNode)];
  expect([inputsOf(alone), inputsOf(along?.vdId)]).toEqual([[group], [groups[1]?.vdId]]);
  for (const each of groups) await expandCollapsedCard(each);
  // Expanded, the wires lead to the pictures themselves: 甲 for the copy made alone, and for the
  // other the picture that its vdSourceId names.
  expect([inputsOf(alone), inputsOf(along?.vdId)]).toEqual([['甲'], [along?.vdSourceId]]);

  setSelection([card, photo]);
  hands.press('Q');
  // The stroke runs along the middle, so height 0.5 is red and 0.25 is blue. The card is now
  // merged and is asked for through presentNode.
  const picture = await loadDataURLImage(await mediaOutputDataURL(presentNode(card.vdId)));
  expect([colorAt(picture, 0.5, 0.5), colorAt(picture, 0.5, 0.25)]).toEqual(['r', 'b']);
});

test('what is asked for a picture', () => {
  const custom = (prompt: string) => ({ promptMode: 'custom', prompt });
  const preset = (promptPreset: string) => ({ promptMode: 'preset', promptPreset });
  const asked = (shared: object, own: object, isDrawnOn = true) => {
    // One point on the picture is enough to count as a mark; without it, the presets have nothing
    // to speak of.
    const ops = isDrawnOn ? [{ type: 'pen', points: [{ x: 0, y: 0 }], on: 'picture' }] : [];
    return markCameraInstruction(normalizeMarkCamera({ sourceId: 'a', ops, ...own }, 0), normalizeMarkPrompt(shared));
  };
  const [remove, furniture] = [preset('remove'), preset('furniture')];
  expect(asked(remove, custom(' 保留窗帘 '))).toMatch(/^仅移除标记区域内的对象.*\n保留窗帘$/);
  // Presets speak of marks, and two of them would contradict each other.
  expect([asked(remove, {}, false), asked(remove, custom('加一盏灯'), false)]).toEqual(['', '加一盏灯']);
  // The pattern allows no line break, which proves that the picture's own preset replaces the
  // shared one instead of following it.
  expect(asked(remove, furniture)).toMatch(/^仅替换标记区域内的家具或软装[^\n]*$/);
  expect(asked(custom('全部换成木色'), { ...furniture, promptScope: 'independent' })).toMatch(/^仅替换[^\n]*$/);
  // An independent picture without words of its own asks for nothing, though the shared request
  // has some.
  expect(asked(custom('全部换成木色'), { promptScope: 'independent' })).toBe('');
});

test('the marked pictures are stored, and a change is told to the generators', async () => {
  const card = await mark(await put('客厅'));
  const generator = await putNode({ id: 'g', type: 'generator', x: 900, params: {} });
  // The wire has to be there before the stroke, since the status text shows that the change
  // reached a connected generator.
  connect({ from: card.vdId, to: 'g', port: 'structure' });
  afterMutation();
  hands.drag(pointOnPicture(card, 0.2, 0.2), pointOnPicture(card, 0.8, 0.8));
  expect(generator).toMatchObject({ vdStatusText: '标记已更新 · 点击生成渲染' });
  clickOn(card, '保存');
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('标记结果已保存 1 个机位'));
  expect(nodeKind('tool')?.write(card)).toMatchObject({ result: expect.stringMatching(/^data:image\/png/) });
});

// Saving works on the cameras as they were at its start, but writes only the results into those on
// the card at its end. Replacing them whole would lose the second stroke.
test('a mark that is drawn while the others are being saved is kept', async () => {
  const card = await mark(await put('客厅'));
  const draw = (y: number) => hands.drag(pointOnPicture(card, 0.2, y), pointOnPicture(card, 0.8, y + 0.1));
  draw(0.2);
  let store = () => {};
  answers['img:write'] = async (given: { dataURL: string }) => {
    // The write hangs here until the test calls store, which leaves time to draw while the saving
    // goes on.
    await new Promise<void>((resolve) => (store = resolve));
    return storePicture(given);
  };
  clickOn(card, '保存');
  await vi.waitFor(() => expect(textsOn(card)).toContain('正在保存标记'));
  draw(0.7);
  // store does nothing until the write has begun, so it is called at each try until the message
  // comes.
  await vi.waitFor(() => {
    store();
    expect(toasts().at(-1)).toBe('标记结果已保存 1 个机位');
  });
  answers['img:write'] = storePicture;
  expect(card.vdMarkCameras[0]).toMatchObject({ ops: [{ type: 'pen' }, { type: 'pen' }], result: expect.any(String) });
});

// The card can be made on a generator without a picture, and then names what is missing.
test('on a generator that has made nothing yet, the card says what it waits for', async () => {
  const generator = await putNode({ id: 'g', type: 'generator', x: 900, params: {} });
  expect(textsOn(createToolNode('mark', generator))).toContainEqual(expect.stringContaining('还没有结果，请先生成'));
});
