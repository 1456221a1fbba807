/*
 * Runs a planting card on a canvas, with an engine that answers as each test tells it, and changes
 * the canvas before, between or during runs. A product is `done` as long as a picture on the
 * canvas still shows it, so the tests delete, undo, merge or copy nodes and then read `states()`.
 * Functions in `engine.fates` get the call and can alter the card before they answer, which is how
 * changes during a run come about. `engine.calls` tells what was bought, and `changedAround`
 * whether two pictures agree outside of the given boxes.
 */
import { expect, test } from 'vitest';
import { captureSelectionTemplate, instantiateTemplate } from '../../canvas/editing/copies/templates';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { clearScene } from '../../canvas/stage/clearing';
import { redo, undo } from '../../canvas/stage/history/history';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { openProject, pictureURL, putNode, storePicture } from '../../canvas/test-nodes';
import { clonePlain } from '../../contract/plain';
import { isErrorNode } from '../../orders/failed/error-node';
import { retryErrorNodes } from '../../orders/retrying/retry';
import { chart, makeBlue, pixelsOf, sentIn } from '../../tools/masked-edit/test-pictures';
import { newSoftItem } from '../furnishing/items';
import { takeFurnishing } from './editor/product-choice';
import { NOT_PLACED, softPlantItemDefaults, storedSoftPlant } from './planting';
import { runSoftPlant } from './run-planting';
import { isSoftPlantNode, plantingOf, staysWhenPlacedAgain } from './soft-plant-node';
import { card, changedAround, LEFT, openTestPlanting, putCard, RIGHT, SOFA, sourceOf, states } from './test-planting';

const { answers, engine } = openTestPlanting();

/**
 * The colour in the middle without its opacity, as text: `#0e4a2a` gives `14,74,42`.
 */
const middleOf = async (address: string) => (await pixelsOf(address))(0.5, 0.5).slice(0, 3).join();

const TWO = [
  { id: 'a', name: '沙发', box: LEFT },
  { id: 'b', name: '边几', box: RIGHT },
];

test('what is placed is what stands in a picture of the canvas: an undo takes it away, and a later picture keeps it', async () => {
  await putCard(TWO);
  engine.fates.push(makeBlue, makeBlue);
  const { ids } = await runSoftPlant(card());
  // The second picture was made from the first and shows both products, so the first can go
  // without either becoming pending.
  deleteNodes(new Set([ids[0] ?? '']));
  expect(states()).toEqual(['done', 'done']);
  await undo();
  // The undo before this one brings the deleted picture back; this one takes away the whole run.
  await undo();
  expect(states()).toEqual(['pending', 'pending']);
  await redo();
  expect(states()).toEqual(['done', 'done']);
});

test('products whose own pictures were cleared away are in the next picture, too', async () => {
  await putCard([...TWO, { id: 'c', name: '落地灯', box: [0.1, 0, 0.3, 0.2] }]);
  engine.usual = makeBlue;
  const { ids } = await runSoftPlant(card());
  deleteNodes(new Set(ids.slice(0, 2)));
  // After the deletion only the third picture shows the first two products, and the lamp stands in
  // it as well. To keep them, the lamp's old image has to stay.
  const [, , lamp] = plantingOf(card()).items;
  expect(lamp && staysWhenPlacedAgain(card(), lamp)).toBe(true);
  const higher = [0.6, 0, 0.9, 0.2] as [number, number, number, number];
  Object.assign(card().vdSoftPlant.items[2] ?? {}, { box: higher, ...NOT_PLACED });
  const again = await runSoftPlant(card());
  expect([states(), again.ids.length]).toEqual([['done', 'done', 'done'], 1]);
  // Measured against the third picture, only the new box may differ, so the other products are
  // still in place.
  expect(await changedAround([higher], sourceOf(ids[2]), sourceOf(again.ids[0]))).toBe(0);
});

/**
 * Returns nothing, on which `exchange(0) ?? move()` below relies: with a value, `move` would be
 * skipped.
 */
const exchange = (place: number) => {
  const [item] = card().vdSoftPlant.items.slice(place);
  if (item) takeFurnishing(item, newSoftItem({ name: '沙发', productThumb: pictureURL(40, 30, '#0e4a2a') }));
};
const move = () => Object.assign(card().vdSoftPlant.items[0] ?? {}, { box: [0.1, 0, 0.4, 0.3], ...NOT_PLACED });

// `asked` is the word that the next request must hold: 换上 where one product gets another picture
// and nothing else about it changes, 放入 where it has moved, was undone, or all were exchanged at
// once.
test.each<[what: string, asked: string, step: (first: string) => unknown]>([
  ['gets another picture takes the place of the old one', '换上', () => exchange(0)],
  ['does so where only a later picture shows it', '换上', (first) => deleteNodes(new Set([first])) ?? exchange(0)],
  ['gets another picture together with all others is put into the space', '放入', () => [0, 1].map(exchange)],
  ['gets another place is put there', '放入', move],
  ['gets both is put there', '放入', () => exchange(0) ?? move()],
  ['was undone is put in again', '放入', undo],
])('a placed product that %s', async (_, asked, step) => {
  await putCard(TWO);
  engine.usual = makeBlue;
  const { ids } = await runSoftPlant(card());
  await step(ids[0] ?? '');
  // The card goes through its stored form, on fresh objects, so the second run can tell an
  // exchange from a move only by what is stored.
  card().vdSoftPlant = storedSoftPlant(clonePlain(card().vdSoftPlant));
  // Emptied so that `calls[0]` is the first request of the second run.
  engine.calls.length = 0;
  await runSoftPlant(card());
  expect(JSON.stringify(engine.calls[0])).toContain(`本次要${asked}的软装：沙发`);
});

test('nothing more is bought for a card that has been deleted', async () => {
  await putCard(TWO);
  // The card vanishes while its first picture is being made. That picture still arrives, but the
  // second product is not asked for.
  engine.fates.push(async (call) => {
    deleteNodes(new Set(['card']));
    return makeBlue(call);
  });
  const { ids } = await runSoftPlant(card());
  expect(engine.calls).toHaveLength(1);
  await undo();
  expect(states()).toEqual(['done', 'pending']);
  // The picture lies to the right of the card, although the card was gone when it came.
  expect(nodeById(ids[0])?.x()).toBeGreaterThan(card().x() + card().width());
});

test('with another room connected meanwhile, nothing is placed there, and the former one keeps what it has', async () => {
  await putCard(TWO);
  await putNode({ id: 'other', type: 'image', x: 0, y: 900, ow: 60, oh: 40, src: await chart(60, 40) });
  engine.fates.push(async (call) => {
    deleteNodes(new Set(['room']));
    connect({ from: 'other', to: 'card', port: 'source' });
    return makeBlue(call);
  });
  await runSoftPlant(card());
  // The answer belongs to the room with which the call was made, so for the room connected now
  // neither product counts as placed.
  expect([engine.calls.length, states()]).toEqual([1, ['pending', 'pending']]);
  deleteNodes(new Set(['other']));
  // A node with a new id brings the former room back, and the first product counts as placed
  // again: this does not hang on the id of the room's node.
  await putNode({ id: 'again', type: 'image', x: 0, y: 0, ow: 600, oh: 400, src: await chart(600, 400) });
  connect({ from: 'again', to: 'card', port: 'source' });
  expect(states()).toEqual(['done', 'pending']);
});

test('a product is placed where the user wants it when its turn comes', async () => {
  await putCard(TWO);
  const higher = [0.6, 0, 0.9, 0.2] as [number, number, number, number];
  engine.fates.push(async (call) => {
    // The second box moves while the first product is being placed. A run that had copied its
    // items at the start would still use `RIGHT`.
    Object.assign(card().vdSoftPlant.items[1] ?? {}, { box: higher });
    return makeBlue(call);
  }, makeBlue);
  const { ids } = await runSoftPlant(card());
  const [first = '', last = ''] = ids.map(sourceOf);
  expect(await changedAround([higher], first, last)).toBe(0);
});

test('a product that gets another picture during the run is placed as it is now', async () => {
  await putCard(TWO);
  const lamp = pictureURL(40, 30, '#0e4a2a');
  engine.fates.push(async (call) => {
    Object.assign(card().vdSoftPlant.items[1] ?? {}, { productThumb: lamp });
    return makeBlue(call);
  }, makeBlue);
  await runSoftPlant(card());
  // Each call is known by the middle colours of its pictures: the second must hold 14,74,42, which
  // the product got during the first. Other pictures may go along, hence `arrayContaining`.
  const sent = engine.calls.map((call) => Promise.all(sentIn(call).pictures.map(middleOf)));
  expect(await Promise.all(sent)).toEqual([
    expect.arrayContaining(['160,82,45']),
    expect.arrayContaining(['14,74,42']),
  ]);
});

test('what is merged into a card is still on the canvas: nothing is bought again, and the next product is placed beside it', async () => {
  await putCard(TWO.slice(0, 1));
  await putNode({ id: 'other', type: 'image', x: 0, y: 1500, ow: 30, oh: 20, src: SOFA });
  engine.fates.push(makeBlue);
  const { ids } = await runSoftPlant(card());
  // Read before the merge, after which no node has this id any more.
  const first = sourceOf(ids[0]);
  setSelection([nodeById(ids[0]), nodeById('other')].filter((node) => node !== undefined));
  toggleCollapseSelection();
  expect([nodeById(ids[0]), states()]).toEqual([undefined, ['done']]);
  card().vdSoftPlant.items.push(softPlantItemDefaults({ id: 'b', productThumb: SOFA, box: RIGHT }));
  engine.fates.push(makeBlue);
  const next = await runSoftPlant(card());
  expect(await changedAround([RIGHT], first, sourceOf(next.ids[0]))).toBe(0);
});

test('a space and products that are merged into cards are placed like any others', async () => {
  // The product has no picture of its own, only the id of a node, so its picture must be found
  // even when that node is inside a merged card.
  await putCard([{ id: 'a', name: '沙发', box: LEFT, productThumb: '', sourceNodeId: 'sofa' }]);
  for (const id of ['sofa', 'other', 'another'])
    await putNode({ id, type: 'image', x: 0, y: 900, ow: 40, oh: 30, src: SOFA });
  for (const pair of [
    ['sofa', 'other'],
    ['room', 'another'],
  ]) {
    setSelection(pair.flatMap((id) => nodeById(id) ?? []));
    toggleCollapseSelection();
  }
  engine.fates.push(makeBlue);
  expect([(await runSoftPlant(card())).ending, states()]).toEqual(['made', ['done']]);
});

test('in another project, a card has its products with their pictures, and nothing is placed there yet', async () => {
  await putCard([{ id: 'a', name: '沙发', box: LEFT, productThumb: '', sourceNodeId: 'sofa' }]);
  await putNode({ id: 'sofa', type: 'image', x: 0, y: 900, ow: 40, oh: 30, src: SOFA });
  engine.fates.push(makeBlue, makeBlue);
  await runSoftPlant(card());
  // The sofa's node is not selected, so the template has to bring its picture along; the copy then
  // has it as `productImage`.
  setSelection([card(), nodeById('room')].filter((node) => node !== undefined));
  const template = captureSelectionTemplate();
  clearScene();
  openProject('公寓');
  const [copy] = (await instantiateTemplate(template)).filter(isSoftPlantNode);
  if (!copy) throw new Error('no card');
  expect(plantingOf(copy).items).toMatchObject([{ status: 'pending', box: LEFT, productImage: SOFA }]);
  expect((await runSoftPlant(copy)).ending).toBe('made');
});

test('with a full disk, the user learns that one picture is paid for and that two were not made', async () => {
  await putCard([...TWO, { id: 'c', name: '意大利进口头层牛皮云朵三人位沙发（雾霾蓝）', box: [0.1, 0, 0.3, 0.2] }]);
  answers['img:write'] = () => ({ ok: false, msg: '磁盘空间不足' });
  engine.usual = makeBlue;
  const { ending, message } = await runSoftPlant(card());
  expect([ending, engine.calls.length]).toEqual(['waiting', 1]);
  // Of three products, the first was paid for but could not be stored. The run ends there, which
  // leaves 3 - 1 = 2 that were not made.
  expect(message).toBe('另有 1 张已付费，自动送到画布 · 还有 2 件没有生成');
  answers['img:write'] = storePicture;
  await retryErrorNodes(canvasNodes().filter(isErrorNode));
  const told: string[] = [];
  await runSoftPlant(card(), { onStatus: (words) => told.push(words) });
  // The retry has settled the first product, so two are left and the long name comes second, cut
  // after eleven characters.
  expect(told).toContain('正在植入 沙发 · 意大利进口头层牛皮云朵…（2/2）…');
});

test('a picture that waits for room on the disk is fetched first: without it, the next one would lack its product', async () => {
  await putCard(TWO);
  engine.fates.push(makeBlue, makeBlue);
  answers['img:write'] = () => ({ ok: false, msg: '磁盘空间不足' });
  expect((await runSoftPlant(card())).ending).toBe('waiting');
  answers['img:write'] = storePicture;
  // Refused before anything is bought: the count of calls stays at one, and the second answer is
  // left for the last run.
  expect([(await runSoftPlant(card())).ending, engine.calls.length]).toEqual(['refused', 1]);
  // Asking for the second product alone changes nothing, as its picture would still have to build
  // on the one that waits.
  const alone = { items: plantingOf(card()).items.slice(1) };
  expect([(await runSoftPlant(card(), alone)).ending, engine.calls.length]).toEqual(['refused', 1]);
  await retryErrorNodes(canvasNodes().filter(isErrorNode));
  expect(states()).toEqual(['done', 'pending']);
  // Found through the card, because the run that bought this picture ended before it could be
  // stored.
  const first = sourceOf(card().vdSoftPlant.items[0]?.resultId);
  const { ids } = await runSoftPlant(card());
  expect([await changedAround([RIGHT], first, sourceOf(ids[0])), engine.calls.length]).toEqual([0, 2]);
});
