/*
 * Runs soft-plant cards on a test canvas against a scripted engine and checks the pictures, the
 * states of the products and the number of orders. A test puts a room and a card on the canvas,
 * queues answers in `engine.fates`, awaits `runSoftPlant`, then reads back through `plantingOf`,
 * `states` or the pixels. Answers have to be queued before the run that uses them, and
 * `engine.calls` shows what was really ordered. The last tests order nothing: they cover making a
 * card from pictures, offering products and reading stored data.
 */
import { expect, test } from 'vitest';
import { duplicateSelection } from '../../canvas/editing/copies/duplicate';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { makeOffered } from '../../canvas/editing/making/offer-new-nodes';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { clearScene } from '../../canvas/stage/clearing';
import { undo } from '../../canvas/stage/history/history';
import { mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import { loadImageElement } from '../../canvas/stage/media/pictures';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { cancelNodeWork } from '../../canvas/stage/node-work/node-work';
import { selection } from '../../canvas/stage/selection';
import { openProject, pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import { readCosts } from '../../orders/log/generation-log';
import { refusal } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { chart, makeBlue, pixelsOf, sentIn } from '../../tools/masked-edit/test-pictures';
import { type SoftPlantItem, softPlantItemDefaults, storedSoftPlant } from './planting';
import { runSoftPlant } from './run-planting';
import {
  isSoftPlantNode,
  plantingOf,
  type SoftPlantNode,
  softPlantBase,
  softPlantProductCandidates,
} from './soft-plant-node';
import { card, changedAround, LEFT, openTestPlanting, putCard, RIGHT, SOFA, sourceOf, states } from './test-planting';

/**
 * One scripted engine serves the whole file. The tests compare `engine.calls` with absolute
 * counts, so each of them relies on starting with an empty list.
 */
const { engine } = openTestPlanting();

test.each([
  ['by a picture with the box in red', 'flux-pro', { w: 600, h: 400 }],
  ['through a mask', 'gpt-image-1', { w: 600, h: 400 }],
  ['in an upright photograph, larger than what is sent', 'flux-pro', { w: 900, h: 2300 }],
  ['in a photograph that was turned and mirrored', 'flux-pro', { w: 400, h: 300, rotation: 90, sx: -1 }],
])(
  'products are placed one after the other, and around their boxes no pixel changes: %s',
  async (_what, model, room) => {
    saveConfig('custom', { apiKey: 'any', baseURL: 'https://own.example', model });
    await putCard(
      [
        { name: '沙发', box: LEFT },
        { name: '边几', box: RIGHT },
      ],
      room,
    );
    // One answer for each order expected: a product is one order, even when both are placed in the
    // same run.
    engine.fates.push(makeBlue, makeBlue);
    const { ending, ids } = await runSoftPlant(card());
    expect([ending, ids.length, states()]).toEqual(['made', 2, ['done', 'done']]);
    const [first = '', last = ''] = ids.map(sourceOf);
    // The room is read as it is shown, not from its file, so the turned and mirrored case is
    // compared in the same orientation as the result.
    expect(await changedAround([LEFT], await mediaOutputDataURL(nodeById('room')), first)).toBe(0);
    // The second picture is held against the first, not against the room: when a picture arrives
    // it becomes the base of the next order, so it already has the left product in it.
    expect(await changedAround([RIGHT], first, last)).toBe(0);
    const now = await pixelsOf(last);
    // Index 2 is the blue channel. Three points must have become fully blue, one of them close to
    // the right edge, while the middle at (0.5, 0.5) keeps a blue of 0. This catches a result that
    // left the picture unchanged, which the two comparisons above would let pass.
    expect([now(0.25, 0.65)[2], now(0.8, 0.5)[2], now(0.99, 0.5)[2], now(0.5, 0.5)[2]]).toEqual([255, 255, 255, 0]);
    // The costs are added up by their `n`, so two orders must also be logged as two pictures,
    // neither more nor fewer.
    expect([engine.calls.length, readCosts().reduce((sum, { n }) => sum + n, 0)]).toEqual([2, 2]);
    // A workflow goes on from there.
    expect(nodeKind('softplant')?.work?.ahead?.(card())).toMatchObject({ pictures: 0, awaits: undefined });
  },
);

test('without a box all is drawn anew, in the shape of the room, and neither mask nor marks are sent', async () => {
  await putCard([{ name: '沙发' }], { w: 300, h: 400 });
  engine.fates.push(makeBlue);
  const { ids } = await runSoftPlant(card());
  const { width, height } = await loadImageElement(sourceOf(ids[0]));
  expect([width, height]).toEqual([300, 400]);
  const [call] = engine.calls;
  const { pictures, mask } = sentIn(call as never);
  // The two pictures are the room and the product. With marks there would be a third between them,
  // and the prompt would have to call the product 图3 instead of 图2.
  expect([pictures.length, mask]).toEqual([2, '']);
});

test('a later product is placed in the last picture; the last one, placed again, does not stand there twice', async () => {
  await putCard([{ id: 'a', name: '沙发', box: LEFT }]);
  // Runs whatever is pending with a single answer queued, so it fits only when exactly one product
  // still has to be placed.
  const place = async () => {
    engine.fates.push(makeBlue);
    const { ids } = await runSoftPlant(card());
    return sourceOf(ids[0]);
  };
  const add = (item: Partial<SoftPlantItem>) => {
    const { items } = card().vdSoftPlant;
    card().vdSoftPlant.items = [...items, softPlantItemDefaults({ productThumb: SOFA, ...item })];
  };
  const first = await place();
  add({ id: 'b', name: '边几', box: RIGHT });
  const second = await place();
  expect(await changedAround([RIGHT], first, second)).toBe(0);
  // Puts the second product back to pending with another box and no result, as if it had been
  // moved after it was placed.
  Object.assign(card().vdSoftPlant.items[1] ?? {}, { box: [0.6, 0, 0.9, 0.2], status: 'pending', resultId: '' });
  const third = await place();
  // Compared with the first picture, not the second. Had the third been drawn on the second, the
  // product would still stand in RIGHT, and that area would differ from the first picture.
  expect(await changedAround([[0.6, 0, 0.9, 0.2]], first, third)).toBe(0);
  expect(engine.calls).toHaveLength(3);
});

test('nothing is bought twice: not by a second press, nor after a crash, nor by a copy', async () => {
  await putCard([
    { id: 'a', box: LEFT },
    { id: 'b', box: RIGHT },
  ]);
  // Replaced by the promise's `resolve` once the engine is asked; calling it earlier would release
  // nothing.
  let answer = () => {};
  const slowly = async (call: never) => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    return makeBlue(call);
  };
  engine.fates.push(slowly as never, makeBlue);
  const run = runSoftPlant(card());
  // The second press has to come while the first order is open: only then is the card busy and
  // `refuseIfBusy` the reason for the refusal.
  await expect.poll(() => engine.calls.length).toBe(1);
  expect((await runSoftPlant(card())).ending).toBe('refused');

  // What is on the disk when the application ends now.
  const stored = canvasNodes().flatMap((node) => nodeKind(node.vdType)?.write(node) ?? []);
  // Released only after `stored` was taken, so that record shows the card with its orders under
  // way. The ids of both results are already in it, because they are noted before the first order
  // is sent.
  answer();
  await run;
  expect([states(), engine.calls.length]).toEqual([['done', 'done'], 2]);

  // The finished pictures are written separately and later than the card, which gives the mix a
  // crash can leave: an old card beside new results.
  const results = canvasNodes().flatMap((node) =>
    node.vdToolKind === 'softplant' ? nodeKind('image')?.write(node) : [],
  );
  clearScene();
  openProject('别墅');
  for (const record of [...stored, ...results]) if (record) await putNode(record);
  // The node records are put back one by one, so the link from the room to the card is made again
  // here.
  connect({ from: 'room', to: 'card', port: 'source' });
  // The stored item itself still says pending, yet the card counts as done: the result ids noted
  // before the order lead to the pictures now on the canvas.
  expect([card().vdSoftPlant.items[0]?.status, states()]).toEqual(['pending', ['done', 'done']]);

  setSelection([card(), nodeById('room') as never]);
  await duplicateSelection();
  const copy = canvasNodes().filter(isSoftPlantNode).at(-1) as SoftPlantNode;
  expect([copy.vdId === 'card', states(copy)]).toEqual([false, ['done', 'done']]);
  // Both products of the copy are done, so nothing is pending and the run is refused before an
  // order is made. The count below stays at 2.
  expect((await runSoftPlant(copy)).ending).toBe('refused');
  expect(engine.calls).toHaveLength(2);
});

test('one that fails is told, and keeps no other from being placed; a stopped run ends with the one under way', async () => {
  // The second product has no thumbnail and a file that cannot be read. It drops out while the
  // product pictures are read, before anything is ordered, so two answers are enough for three
  // products.
  await putCard([
    { id: 'a', name: '沙发', box: LEFT },
    { id: 'b', name: '丢失的', productThumb: '', productImage: 'content-gone.jpg' },
    { id: 'c', name: '边几', box: RIGHT },
  ]);
  engine.fates.push(async () => refusal(400, 'no sofas today'), makeBlue);
  // `failed` is 1 although two products end as failed: the unreadable one never became a task, so
  // the tally knows only of the refused order.
  expect(await runSoftPlant(card())).toMatchObject({ ending: 'made', failed: 1 });
  expect(states()).toEqual(['failed', 'failed', 'done']);
  expect(plantingOf(card()).items[1]?.error).toBe('商品图读不到，请重新选择这张商品图');
  expect(toasts()[0]).toContain('丢失的');

  card().vdSoftPlant.items = ['d', 'e'].map((id) => softPlantItemDefaults({ id, productThumb: SOFA, box: LEFT }));
  // Stops the work from inside the first order, which is then answered all the same. The second
  // product is never sent, so one answer is enough, and it goes back to pending when the run ends.
  engine.fates.push(async (call) => {
    cancelNodeWork('card');
    return makeBlue(call);
  });
  expect(await runSoftPlant(card())).toMatchObject({ ending: 'cancelled' });
  // What had been sent comes by itself.
  await expect.poll(states).toEqual(['done', 'pending']);
});

test('boxes and what was placed belong to one picture of the space, and are there again with it', async () => {
  await putCard([{ id: 'a', box: LEFT }]);
  engine.fates.push(makeBlue);
  await runSoftPlant(card());
  const other = await putNode({ id: 'other', type: 'image', x: 0, y: 900, ow: 30, oh: 20, src: pictureURL(30, 20) });
  deleteNodes(new Set(['room']));
  connect({ from: other.vdId, to: 'card', port: 'source' });
  // The card shows the same product without box or result, because both were given for the other
  // picture.
  expect(plantingOf(card()).items).toMatchObject([{ status: 'pending', box: null }]);
  deleteNodes(new Set(['other']));
  // Brings the deleted picture back, and the next line removes it again, so what is remembered for
  // the first room has to outlast a step through the history too.
  await undo();
  deleteNodes(new Set(['other']));
  // The node id is new and only the picture is that of the first room. What is remembered must
  // therefore hang on the picture, not on the node.
  await putNode({ id: 'again', type: 'image', x: 0, y: 0, ow: 600, oh: 400, src: await chart(600, 400) });
  connect({ from: 'again', to: 'card', port: 'source' });
  expect(plantingOf(card()).items).toMatchObject([{ status: 'done', box: LEFT }]);
});

test('a place on a plan means nothing in the rendering that is made of it, and counts again without that', async () => {
  await putCard([
    { id: 'a', box: LEFT, productThumb: '', productImage: 'content-gone.jpg' },
    { id: 'b', name: '边几' },
  ]);
  // As a plan, a product without a box turns the space into a rendering, and the base is a
  // `concept` from then on.
  card().vdSoftPlant = { ...card().vdSoftPlant, spaceType: 'plan' };
  engine.fates.push(makeBlue);
  const { ids } = await runSoftPlant(card());
  // The first product fails because its picture is unreadable, but it keeps its stored box. Only
  // the view through `plantingOf` hides it while the rendering is the base, as the last check
  // shows once that is deleted.
  expect(plantingOf(card()).items).toMatchObject([{ status: 'failed', box: null }, { status: 'done' }]);
  deleteNodes(new Set(ids));
  expect(plantingOf(card()).items[0]?.box).toEqual(LEFT);
});

test.each<[what: string, step: (rendering: string) => void]>([
  ['its first picture is deleted, and a later one stays', (rendering) => deleteNodes(new Set([rendering]))],
  ['it is no longer called a plan', () => Object.assign(card().vdSoftPlant, { spaceType: 'concept' })],
])('a place on the rendering of a plan stays there when %s', async (_, step) => {
  await putCard([{ id: 'a' }]);
  Object.assign(card().vdSoftPlant, { spaceType: 'plan' });
  // Reads through `plantingOf` and writes the whole result back, so what is stored is the card as
  // it is seen at that moment, with the places that count then.
  const add = (id: string) => {
    const { items } = plantingOf(card());
    const next = softPlantItemDefaults({ id, productThumb: SOFA, box: RIGHT });
    card().vdSoftPlant = { ...plantingOf(card()), items: [...items, next] };
  };
  engine.fates.push(makeBlue, makeBlue);
  const { ids } = await runSoftPlant(card());
  add('b');
  await runSoftPlant(card());
  add('c');
  // By now the first run has made a rendering without a box and the second has placed `b` in it.
  // Deleting the first leaves the later one, which is still a rendering, so the box of `c` must
  // still count.
  step(ids[0] ?? '');
  expect(plantingOf(card()).items.at(-1)?.box).toEqual(RIGHT);
  expect(softPlantBase(card(), [])?.type).toBe('concept');
});

test('a card that is made of several pictures has the first as its space and the others as products, unopened', async () => {
  // The label doubles as the node id, so `sourceNodeId` can be compared with readable words.
  for (const label of ['客厅', '米白三人沙发', '落地灯'])
    await putNode({ id: label, type: 'image', x: 0, y: 0, ow: 30, oh: 20, label, src: pictureURL(30, 20) });
  // A label that only names a category, such as 落地灯, gives the category and an empty name; a
  // longer one is kept as the name as well.
  const products = [
    { category: '沙发', name: '米白三人沙发', sourceNodeId: '米白三人沙发', status: 'pending' },
    { category: '落地灯', name: '', sourceNodeId: '落地灯' },
  ];
  const [room, ...others] = canvasNodes();
  const itemsFrom = async (from: CanvasNode[]) =>
    plantingOf((await makeOffered('softplant', { from })) as SoftPlantNode).items;
  expect(await itemsFrom(canvasNodes())).toMatchObject(products);
  setSelection(others);
  toggleCollapseSelection();
  // The two products are now passed as what collapsing left selected, and the card must still find
  // the same items behind it.
  expect(await itemsFrom([room, ...selection()].flatMap((node) => node ?? []))).toMatchObject(products);
});

test('a product can be chosen that was put on the canvas after many photographs', async () => {
  const made = await makeOffered('softplant', {});
  for (let place = 0; place < 30; place += 1) {
    await putNode({ id: `${place}`, type: 'image', x: 0, y: 0, ow: 30, oh: 20, src: pictureURL(30, 20) });
  }
  const { others } = softPlantProductCandidates(made as SoftPlantNode);
  // Of 30 pictures 24 are offered, and the last is the newest, `29`: the limit has to cut off old
  // pictures, not those just added.
  expect([others.length, others.at(-1)?.vdId]).toEqual([24, '29']);
});

test('whatever a file says of products can be read, and what it says beside that stays', () => {
  const config = storedSoftPlant({
    mode: 'dance',
    later: 1,
    items: [
      { id: 'a', qty: '40', box: [1, 1, 0, 0], status: 'lost', tone: 'warm' },
      null,
      'sofa',
      { id: 'a', box: [0, 0, 'x'] },
    ],
    placed: [{ id: 3 }, {}],
  });
  expect(config).toMatchObject({ mode: 'implant', spaceType: 'auto', later: 1, placed: [], dropped: [] });
  // The quantity `'40'` is read as a number and limited to 9, and the box `[1, 1, 0, 0]` has its
  // corners put in order. `null` and `'sofa'` are dropped, since the array must match in length,
  // and a box with too few or wrong values becomes `null`.
  expect(config.items).toMatchObject([
    { id: 'a', qty: 9, box: [0, 0, 1, 1], status: 'pending', tone: 'warm' },
    { qty: 1, box: null },
  ]);
  // Both entries came with the id `a`. Results are assigned by item id, so two products sharing
  // one would be given the same picture.
  expect(config.items[1]?.id).not.toBe('a');
});
