/*
 * Drives the editor in a real browser page and checks what ends up on the card. A space and two
 * products are connected to a fresh card, the editor is opened and worked by its buttons, and the
 * result is read in two ways: `items()` gives what is written on the card, while
 * `plantingOf(card())` gives the products as they stand for the picture of the space that is shown
 * now. Runs get their answers from `engine.fates`, so a test queues these before it presses the
 * button. An answer may itself work the editor, which is how edits during a run are played.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openTestPlanting } from '../test-planting';
import '../../../page/styles/index.css';
import { deleteNodes } from '../../../canvas/editing/history/deletion';
import { connect } from '../../../canvas/graph/open-graph';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { redo, undo } from '../../../canvas/stage/history/history';
import { nodeById, nodes } from '../../../canvas/stage/node-list';
import { workOn } from '../../../canvas/stage/node-work/node-work';
import { pictureURL, putNode, toasts } from '../../../canvas/test-nodes';
import { clonePlain } from '../../../contract/plain';
import { makeBlue } from '../../../tools/masked-edit/test-pictures';
import { softPlantItemDefaults } from '../planting';
import { runSoftPlant } from '../run-planting';
import { isSoftPlantNode, plantingOf, type SoftPlantNode } from '../soft-plant-node';
import { openSoftPlantEditor } from './open-planting-editor';

// Boxes are drawn at positions measured from the laid-out stage, so the page gets one size for all
// tests.
await page.viewport(1280, 800);
/**
 * With `null` for a stored draft, opening the editor asks nothing; the last test swaps this answer
 * for a while.
 */
const { answers, engine } = openTestPlanting({ 'draft:read': () => null, 'draft:write': () => true });

/** Each test has a card of its own: a press right after work for one has ended is not taken. */
let cardId = '';
/**
 * Counts on through the whole file and is not reset, so the first test works on "card 1", the
 * second on "card 2".
 */
let cards = 0;

beforeEach(async () => {
  cards += 1;
  cardId = `card ${cards}`;
  // An editor left open by the test before would have buttons of the same names, and `press` takes
  // the first match on the page.
  document.getElementById('softplant-mask')?.remove();
  const size = { x: 0, y: 0, ow: 300, oh: 200 };
  await putNode({ ...size, id: 'room', type: 'image', src: pictureURL(300, 200) });
  // Sofa and table share a colour but differ by one pixel in width, so that they are two different
  // pictures.
  await putNode({ ...size, id: 'sofa', type: 'image', label: '米白三人沙发', src: pictureURL(30, 20, '#a0522d') });
  await putNode({ ...size, id: 'table', type: 'image', label: '床头柜', src: pictureURL(31, 20, '#a0522d') });
  await putNode({ id: cardId, type: 'softplant', x: 900, y: 0, softPlant: { engine: 'custom' } });
  connect({ from: 'room', to: cardId, port: 'source' });
  // The order counts: the sofa becomes the first row and the table the second, which the tests
  // rely on when they press by place.
  for (const from of ['sofa', 'table']) connect({ from, to: cardId, port: 'product' });
});

/**
 * Looks the card up anew on each call and throws when there is none of this kind, so a test stops
 * here and not at some later field.
 */
function card(): SoftPlantNode {
  const found = nodeById(cardId);
  if (!isSoftPlantNode(found)) throw new Error('no card');
  return found;
}

/**
 * What has been written on the card; edits that are still open in the editor do not show here.
 */
const items = () => card().vdSoftPlant.items;
/**
 * Counts the rows on the page, so unsaved ones are included.
 */
const rows = () => document.querySelectorAll('#sp-rows > article').length;
/**
 * `place` counts from 0 among the matching buttons: `press('删除', 1)` takes the second row off. A
 * plain string also matches a part of a longer name.
 */
const press = (name: string | RegExp, place = 0) => userEvent.click(page.getByRole('button', { name }).nth(place));

/** Draws on the space, in shares of its sides. */
async function draw(from: [number, number], to: [number, number]): Promise<void> {
  // `naturalWidth` is undefined without an image and 0 until it has loaded; measured earlier, the
  // stage could still have another size.
  await expect.poll(() => document.querySelector<HTMLImageElement>('#sp-image')?.naturalWidth).toBeTruthy();
  const stage = document.querySelector('#sp-stage') as HTMLElement;
  const { left, top, width, height } = stage.getBoundingClientRect();
  const tell = (type: string, [x, y]: [number, number]) => {
    // A share of 1.4 is allowed and lies outside: on a stage that starts at 100 and is 500 wide,
    // it gives 800, while the right edge is at 600.
    const at = { clientX: left + x * width, clientY: top + y * height, bubbles: true, button: 0 };
    // Sent straight to the stage, so that a point beyond its edge reaches it as well.
    stage.dispatchEvent(new PointerEvent(type, at));
  };
  tell('pointerdown', from);
  tell('pointermove', to);
  tell('pointerup', to);
}

test('what is connected stands on the list; it is the node’s once it is saved, and what was taken off stays off', async () => {
  openSoftPlantEditor(card());
  // Opening offers both connected products but writes nothing on the card.
  expect([rows(), items().length]).toEqual([2, 0]);
  // The drag ends to the right of the picture; the box is expected to stop at its edge, at 100
  // hundredths and not 140.
  await draw([0.2, 0.5], [1.4, 0.9]);
  // Takes the table off. As it is connected, its id goes into `dropped`, which is why the list has
  // one row when opened again.
  await press('删除', 1);
  await press('保存');
  expect(items()).toMatchObject([{ category: '沙发', name: '米白三人沙发', sourceNodeId: 'sofa' }]);
  const [x1, y1, x2, y2] = items()[0]?.box ?? [];
  expect([x1, y1, x2, y2].map((side) => Math.round((side ?? 0) * 100))).toEqual([20, 50, 100, 90]);
  openSoftPlantEditor(card());
  expect(rows()).toBe(1);
  await press('同步连线商品');
  expect(rows()).toBe(2);
  await press('关闭');
  // The sync has left an unsaved change, so closing asks first.
  await press('不保存');
  // The save was one undo step, so a single undo empties the list again.
  await undo();
  expect(items()).toEqual([]);
});

test('what a picture shows that says nothing of it is called no sofa, but as the user has called it', async () => {
  const earlier = softPlantItemDefaults({ id: 'a', name: '地毯', sourceNodeId: 'lamp' });
  const gone = softPlantItemDefaults({ id: 'b', sourceNodeId: 'gone' });
  // With both connected products in `dropped`, the editor starts with just these two rows.
  card().vdSoftPlant = { ...card().vdSoftPlant, items: [earlier, gone], dropped: ['sofa', 'table'] };
  // Not connected and without a label: its file name is all there is to go by, and that tells no
  // kind, hence 家具 and an empty name below.
  await putNode({
    id: 'lamp',
    type: 'image',
    x: 0,
    y: 900,
    ow: 30,
    oh: 20,
    fileName: 'IMG_2041.jpg',
    src: pictureURL(32, 20),
  });
  openSoftPlantEditor(card());
  await userEvent.click(page.getByRole('button', { name: '＋ 添加商品' }));
  await press(/^IMG_2041/);
  await userEvent.click(page.getByRole('button', { name: '＋ 添加商品' }));
  // Closes the choice without a picture, which leaves a fourth, empty row to be named by hand.
  await userEvent.keyboard('{Escape}');
  await userEvent.fill(page.getByLabelText(/^名称/).last(), '地毯');
  await press('第 4 件选图');
  await press(/^IMG_2041/);
  // Row 1 has a name that is not its picture's, so it keeps 地毯; row 2 has none and stays without,
  // as 床头柜 says no more than the kind.
  for (const row of ['第 1 件选图', '第 2 件选图']) {
    await press(row);
    await press(/^床头柜 (点选使用|已连入)/);
  }
  await press('保存');
  expect(items()).toMatchObject([
    { sourceNodeId: 'table', name: '地毯' },
    { sourceNodeId: 'table', category: '床头柜', name: '' },
    { sourceNodeId: 'lamp', category: '家具', name: '' },
    { sourceNodeId: 'lamp', category: '家具', name: '地毯' },
  ]);
});

test('the first press on the picture of another product opens the choice for that one', async () => {
  openSoftPlantEditor(card());
  // Thumbnails arrive on their own time; both must be there before the press, so that it lands on
  // a picture.
  await expect.poll(() => document.querySelectorAll('.sp-pick-button img').length).toBe(2);
  // The first row is the active one after opening, so this press has to make row 2 active and open
  // its choice at once.
  await press('第 2 件选图');
  await press(/^米白三人沙发 已连入/);
  await press('保存');
  expect(items().map(({ sourceNodeId }) => sourceNodeId)).toEqual(['sofa', 'sofa']);
});

test('a product that has given way to another one does not come back to be bought', async () => {
  openSoftPlantEditor(card());
  await press('第 1 件选图');
  await press(/^床头柜 已连入/);
  await press('保存');
  openSoftPlantEditor(card());
  // The sofa is still connected but in no row. Were it offered again, there would be three rows
  // here.
  expect([rows(), items().map(({ sourceNodeId }) => sourceNodeId)]).toEqual([2, ['table', 'table']]);
  await press('关闭');
});

test('a product that has given way to another one takes its name along; one that was typed stays', async () => {
  openSoftPlantEditor(card());
  await userEvent.fill(page.getByLabelText(/^名称/).nth(1), '胡桃木矮柜');
  // The order matters: once row 1 has left the sofa, no row has it and it counts as dropped, so
  // row 2 finds it under 点选使用 and not 已连入.
  for (const [row, picture] of [
    ['第 1 件选图', /^床头柜 已连入/],
    ['第 2 件选图', /^米白三人沙发 点选使用/],
  ] as const) {
    await press(row);
    await press(picture);
  }
  await press('保存');
  expect(items()).toMatchObject([
    { category: '床头柜', name: '' },
    { category: '沙发', name: '胡桃木矮柜' },
  ]);
});

test('a product that gives way to a picture without a name is of the same kind; one of an earlier version takes its name along', async () => {
  // The name equals the label of its own picture, so it counts as taken from there and not as
  // typed.
  const earlier = softPlantItemDefaults({ id: 'a', name: '米白三人沙发', sourceNodeId: 'sofa' });
  card().vdSoftPlant = { ...card().vdSoftPlant, items: [earlier] };
  const [size, fileName] = [{ x: 0, y: 900, ow: 30, oh: 20 }, '微信图片_20260614101122(1).jpg'];
  await putNode({ ...size, id: 'plain', type: 'image', fileName, src: pictureURL(33, 20) });
  await putNode({ ...size, id: 'cut', type: 'image', label: '实木餐桌 · 去背景', src: pictureURL(34, 20) });
  await putNode({ ...size, id: 'other', type: 'image', label: '大理石岛台', src: pictureURL(35, 20) });
  openSoftPlantEditor(card());
  // A file name like this says nothing of the product, so the kind stays and the name that came
  // from the old picture goes.
  for (const [row, picture] of [
    ['第 1 件选图', /^微信图片/],
    ['第 2 件选图', /^微信图片/],
  ] as const) {
    await press(row);
    await press(picture);
  }
  await press('保存');
  expect(items()).toMatchObject([
    { category: '沙发', name: '' },
    { category: '床头柜', name: '' },
  ]);
  // Now the pictures do have labels: 实木餐桌 · 去背景 gives the name without its ending and the kind 餐桌,
  // while no kind is found in 大理石岛台, which becomes 家具.
  openSoftPlantEditor(card());
  await press('第 1 件选图');
  await press(/^实木餐桌/);
  await press('第 2 件选图');
  await press(/^大理石岛台/);
  await press('保存');
  expect(items()).toMatchObject([
    { category: '餐桌', name: '实木餐桌' },
    { category: '家具', name: '大理石岛台' },
  ]);
});

test('how many of a product are placed is what was typed, and not what the wheel makes of it', async () => {
  openSoftPlantEditor(card());
  const count = page.getByLabelText('数量').first();
  await userEvent.click(count);
  // Takes the focus away, so that the next click enters the field anew. The 4 must then replace
  // what stood there and not join it.
  await userEvent.click(page.getByRole('heading', { name: '软装植入' }));
  await userEvent.click(count);
  await userEvent.keyboard('4');
  // A focused number field can step under the wheel, which would turn the 4 into a 3.
  await userEvent.wheel(count, { delta: { y: 100 } });
  await press('保存');
  expect(items()[0]?.qty).toBe(4);
});

test('a place that was drawn on a rendering stays there when the space is called a plan only afterwards', async () => {
  openSoftPlantEditor(card());
  await press('删除', 1);
  engine.fates.push(makeBlue);
  await press('生成未植入项（1 张）');
  // Waits for the call and also for the end of the work, since the card is still busy for a while
  // after the engine has answered.
  await expect.poll(() => [engine.calls.length, workOn(card())]).toEqual([1, undefined]);
  await press('同步连线商品');
  await press('框选落位', 1);
  await draw([0.2, 0.5], [0.6, 0.9]);
  // Sides in tenths: a box from 0.2, 0.5 to 0.6, 0.9 reads [2, 5, 6, 9], and a product without a
  // box gives undefined.
  const places = () => plantingOf(card()).items.map(({ box }) => box?.map((side) => Math.round(side * 10)));
  await page.getByRole('combobox', { name: '空间图' }).selectOptions('平面图');
  await expect.element(page.getByText('已框选落位')).toBeVisible();
  await press('保存');
  expect([card().vdSoftPlant.spaceType, places()]).toEqual(['plan', [undefined, [2, 5, 6, 9]]]);
  // Takes back the last save, with the plan, the table and its box; the product that was placed by
  // the run before it stays.
  await undo();
  expect([card().vdSoftPlant.spaceType, places()]).toEqual(['auto', [undefined]]);
});

test('what was done in a picture of the space is there again with it, whatever was saved meanwhile', async () => {
  openSoftPlantEditor(card());
  await draw([0.1, 0.1], [0.5, 0.5]);
  await press('保存');
  const [{ box } = { box: null }] = items();
  engine.fates.push(makeBlue, makeBlue);
  await runSoftPlant(card());
  const room = nodeById('room');
  // Turning the space makes another picture of it, and `afterMutation` lets the rest of the canvas
  // take notice.
  const turn = (rotation: number) => {
    room?.rotation(rotation);
    afterMutation();
  };
  turn(90);
  const before = card().vdSoftPlant;
  openSoftPlantEditor(card());
  await press('保存');
  // The very same object: a save without a change writes nothing, and so leaves no undo step
  // either.
  expect(card().vdSoftPlant).toBe(before);
  openSoftPlantEditor(card());
  await draw([0.5, 0.5], [0.9, 0.9]);
  await press('保存');
  // Both were placed in the upright picture, so in the turned one they are still to be done.
  expect(plantingOf(card()).items.map(({ status }) => status)).toEqual(['pending', 'pending']);
  turn(0);
  // Turned back, the old results and the old box are there again, untouched by the box drawn in
  // between.
  expect(plantingOf(card()).items).toMatchObject([{ status: 'done', box }, { status: 'done' }]);
  turn(90);
  expect(plantingOf(card()).items[0]?.box?.[0]).toBeCloseTo(0.5, 1);
});

test('a run goes on while the list is edited: neither takes anything from the other', async () => {
  openSoftPlantEditor(card());
  await draw([0.1, 0.1], [0.5, 0.5]);
  await press('删除', 1);
  let answer = () => {};
  // This answer is held back until `answer` is called, which keeps the run going while the row is
  // edited.
  engine.fates.push(async (call) => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    return makeBlue(call);
  });
  await press('生成未植入项（1 张）');
  await expect.poll(() => engine.calls.length).toBe(1);
  await userEvent.fill(page.getByLabelText(/^位置与尺度/), '靠窗');
  answer();
  await expect.element(page.getByText('已植入', { exact: true })).toBeVisible();
  await press('保存');
  // The note comes from the editor and the status from the run; saving has to bring the two
  // together.
  expect(items()).toMatchObject([{ note: '靠窗', status: 'done' }]);
  // The words are taken back, and not what was paid for.
  await undo();
  expect(items()).toMatchObject([{ note: '', status: 'done' }]);
});

test('what is taken off the list while another product is being placed is not bought', async () => {
  openSoftPlantEditor(card());
  // The second answer is queued just so that a wrongly made call would show up as a count of 2.
  engine.fates.push(async (call) => {
    await press('删除', 1);
    return makeBlue(call);
  }, makeBlue);
  await press('生成未植入项（2 张）');
  await expect.poll(() => engine.calls.length).toBe(1);
  await expect.poll(() => workOn(card())).toBeUndefined();
  // Nobody pressed save, yet the table is gone from the card as well.
  expect([engine.calls.length, items().map(({ status }) => status)]).toEqual([1, ['done']]);
});

test('a product that gets another place while it is being placed is still to be placed there', async () => {
  openSoftPlantEditor(card());
  await draw([0.1, 0.1], [0.5, 0.5]);
  await press('删除', 1);
  // The box is moved and saved while the picture for the old box is being made, so the result does
  // not fit the new place.
  engine.fates.push(async (call) => {
    await draw([0.5, 0.5], [0.9, 0.9]);
    await press('保存');
    return makeBlue(call);
  });
  await press('生成未植入项（1 张）');
  // Its picture has come, and nothing goes on any more.
  await expect.poll(() => [nodes.length, workOn(card())]).toEqual([5, undefined]);
  // Four nodes were put up for the test, so a fifth means that the result was kept although the
  // product is open again.
  const open = [{ status: 'pending', resultId: '' }];
  expect(plantingOf(card()).items).toMatchObject(open);
  // Brings back the first box, for which there is a result.
  await undo();
  expect(plantingOf(card()).items).toMatchObject([{ status: 'done' }]);
  await redo();
  expect(plantingOf(card()).items).toMatchObject(open);
});

test('a product whose own picture was cleared away is not bought again after undoing and redoing all', async () => {
  openSoftPlantEditor(card());
  engine.usual = makeBlue;
  await press('生成未植入项（2 张）');
  await expect.poll(() => [engine.calls.length, workOn(card())]).toEqual([2, undefined]);
  // The product counts as placed although its own picture is gone.
  deleteNodes(new Set([items()[0]?.resultId ?? '']));
  // The deletion, the run, and what was written onto the card before it.
  for (const step of [undo, undo, undo, redo, redo, redo]) await step();
  const placed = [{ status: 'done' }, { status: 'done' }];
  expect(plantingOf(card()).items).toMatchObject(placed);
  // Nor when something was saved while no picture was there.
  deleteNodes(new Set([items()[1]?.resultId ?? '']));
  await userEvent.fill(page.getByLabelText(/^位置与尺度/).first(), '靠窗');
  await press('保存');
  for (const step of [undo, undo]) await step();
  expect(plantingOf(card()).items).toMatchObject(placed);
});

test('a product that got its place while another one was being made is not bought again after an undo and a redo', async () => {
  openSoftPlantEditor(card());
  engine.fates.push(async (call) => {
    // The second product gets its box during the call for the first one, in time for its own.
    await userEvent.click(page.getByRole('button', { name: '框选落位' }).last());
    await draw([0.5, 0.5], [0.9, 0.9]);
    return makeBlue(call);
  }, makeBlue);
  await press('生成未植入项（2 张）');
  await expect.poll(() => [engine.calls.length, workOn(card())]).toEqual([2, undefined]);
  const places = () => plantingOf(card()).items.map(({ status, box }) => [status, !!box]);
  const placed = [
    ['done', false],
    ['done', true],
  ];
  expect(places()).toEqual(placed);
  await undo();
  // The box is taken back, but not the placement, which would otherwise be paid for twice.
  expect(places()[1]).toEqual(['done', false]);
  await redo();
  expect(places()).toEqual(placed);
});

test('a place that is drawn on a plan while its rendering is made stays on the plan, and nothing is placed twice', async () => {
  card().vdSoftPlant.spaceType = 'plan';
  openSoftPlantEditor(card());
  await draw([0.1, 0.1], [0.5, 0.5]);
  // The first answer makes a new picture of the space; the box is drawn during the second call,
  // while the stage still shows the plan.
  engine.fates.push(makeBlue, async (call) => {
    await draw([0.5, 0.5], [0.9, 0.9]);
    return makeBlue(call);
  });
  await press('生成未植入项（2 张）');
  await expect.poll(() => [engine.calls.length, workOn(card())]).toEqual([2, undefined]);
  // `exact` is needed, since a name with a count after it would match too. Without a count,
  // nothing is left to place.
  await expect.element(page.getByRole('button', { name: '生成未植入项', exact: true })).toBeDisabled();
  await press('保存');
  const [first] = plantingOf(card()).items;
  expect([first?.status, first?.box]).toEqual(['done', null]);
  // Without the whole renderings the plan is shown again, and with it the box that was drawn on
  // it.
  deleteNodes(new Set(card().vdSoftPlant.placed.flatMap(({ id, isWhole }) => (isWhole ? id : []))));
  expect(plantingOf(card()).items[0]?.box?.[0]).toBeCloseTo(0.5, 1);
});

test('another picture of the space comes while places are drawn: they stay on the one that was seen, and the user is told', async () => {
  const room = nodeById('room') as CanvasNode & { vdSrc: string };
  const [before, after] = [room.vdSrc, pictureURL(300, 200, '#00c000')];
  // The node and its id stay the same and just its source changes, so the editor has to tell
  // pictures apart by more than the id.
  const show = (vdSrc: string) => {
    Object.assign(room, { vdSrc });
    afterMutation();
  };
  openSoftPlantEditor(card());
  await draw([0.1, 0.1], [0.5, 0.5]);
  show(after);
  expect(toasts().at(-1)).toContain('落位框留在原图上');
  await press('保存');
  // The box belongs to the picture before, so it is not carried over to the new one.
  expect(plantingOf(card()).items[0]?.box).toBe(null);
  show(before);
  expect(plantingOf(card()).items[0]?.box?.[0]).toBeCloseTo(0.1, 1);
});

test('what a crash has left of the editor takes nothing back that a run has placed since', async () => {
  const earlier = clonePlain({
    ...card().vdSoftPlant,
    items: [softPlantItemDefaults({ id: 'a', sourceNodeId: 'sofa' })],
    dropped: ['table'],
  });
  // A copy, so that the run cannot alter `earlier`, which later stands for the draft.
  card().vdSoftPlant = clonePlain(earlier);
  await runSoftPlant(card());
  // The draft dates from before the run: in it the product is unplaced, and the one edit is the
  // room.
  answers['draft:read'] = () => JSON.stringify({ before: earlier, content: { ...earlier, room: '客厅' } });
  openSoftPlantEditor(card());
  await press('继续编辑');
  await press('保存');
  // Put back at once, so that no later opening is offered this draft.
  answers['draft:read'] = () => null;
  expect(plantingOf(card())).toMatchObject({
    room: '客厅',
    items: [{ id: 'a', status: 'done' }],
    placed: [{ item: 'a' }],
  });
});
