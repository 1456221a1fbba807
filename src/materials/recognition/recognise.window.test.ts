/*
 * Runs recognition from connected photographs to filled materials, against a test engine whose
 * replies are queued in engine.fates. A fate is a function, so a test can change the room, the
 * node or the open project while the question is still out. The checks then look at the materials
 * of the room, the calls that were made, the toasts and the cost log. Some tests start recognition
 * by connecting a picture and waiting, others call analyzeMaterialReferences themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { offerNewNodes } from '../../canvas/editing/making/offer-new-nodes';
import { selectNodeById, setSelection } from '../../canvas/editing/selection/selection';
import { connect, graphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { undo } from '../../canvas/stage/history/history';
import { canvasMenu } from '../../canvas/stage/menu/menu-offers';
import { nodeById } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { openProject, toasts } from '../../canvas/test-nodes';
import type { ServiceReply } from '../../contract/services';
import { putPhotograph } from '../../generation/test-photographs';
import { readCosts } from '../../orders/log/generation-log';
import { openTestEngine, refusal } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { materialReferenceNodes } from '../panel/material-node';
import { changeMaterials, materialPlace, materialsForRoom } from '../store/store';
import { openRooms, openTestMaterials, putMaterials } from '../test-materials';
import { analyzeMaterialReferences } from './recognise';

const engine = openTestEngine(openTestMaterials());

// With the openai settings emptied and a key for deepseek, deepseek is the engine that the cost
// log is expected to name.
beforeEach(() => {
  openRooms();
  saveConfig('openai', {});
  saveConfig('deepseek', { apiKey: 'any', baseURL: 'https://eyes.example' });
});

/**
 * The wall and the floor have boxes of a quarter and a half of their pictures, within the limits
 * for an area. The sofa has none, so it can get a name but no reference.
 */
const FOUND = [
  { key: 'wall', name: '木格栅', color: '#808080', image: 2, box: [0, 0, 0.5, 0.5] },
  { key: 'floor', name: '水磨石', color: '#cccccc', image: 1, box: [0, 0.5, 1, 1] },
  { key: 'sofa', name: '棕色皮沙发' },
];

/**
 * The list is encoded twice, since a chat reply carries the model's answer as a text within its
 * own JSON.
 */
function words(items: unknown): { ok: true; reply: ServiceReply } {
  const text = JSON.stringify({ choices: [{ message: { content: JSON.stringify(items) } }] });
  return { ok: true, reply: { status: 200, type: 'application/json', text, pictures: [] } };
}

/** A room with two photographs, a grey one and a green one. */
async function putRoom() {
  const node = putMaterials();
  await putPhotograph({ id: 'one', x: -900 }, '#777777');
  await putPhotograph({ id: 'two', x: -900, y: 500 }, '#00aa00');
  return node;
}

/**
 * Connecting is enough to start recognition after a short wait, without a call from the test.
 */
const see = (id: string, to: string) => connect({ from: id, to, port: 'reference' });

test('connected pictures are looked at once, and fill only what says nothing yet', async () => {
  const node = await putRoom();
  changeMaterials('客厅', { floor: { name: '我的地板' } }, '');
  // One reply is enough for both connections: the second restarts the wait of 650 ms, so a single
  // question carries the two pictures.
  engine.fates = [async () => words(FOUND)];
  see('one', node.vdId);
  see('two', node.vdId);
  // The floor already has a name and does not count. That leaves the wall and the sofa, and only
  // the wall has a box to cut out.
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('已识别 2 项材质，自动裁出 1 张参考图，可继续微调'));
  expect(engine.calls).toHaveLength(1);
  expect(readCosts().at(-1)).toMatchObject({ engine: 'deepseek', n: 0, what: '材质识别' });
  const { floor, wall, sofa } = materialsForRoom('客厅') ?? {};
  expect([floor, sofa]).toMatchObject([{ name: '我的地板' }, { name: '棕色皮沙发', ref: undefined }]);
  expect(wall).toMatchObject({ name: '木格栅', color: '#808080', ref: { name: 'AI · 墙面' } });
  // Cut out of the picture that the model has named, the green one.
  const image = new Image();
  image.src = wall?.ref?.src ?? '';
  await image.decode();
  const pen = new OffscreenCanvas(1, 1).getContext('2d');
  pen?.drawImage(image, 0, 0);
  const [red = 255, green = 0] = pen?.getImageData(0, 0, 1, 1).data ?? [];
  // JPEG does not keep colours exactly, hence a distance instead of a value: #00aa00 gives about
  // 170, the grey photograph about 0. The defaults above give -255, so a pixel that is missing
  // fails as well.
  expect(green - red).toBeGreaterThan(100);

  // All that was recognised goes in one step, while the floor that was written before it stays.
  await undo();
  expect(materialsForRoom('客厅')).toMatchObject({ floor: { name: '我的地板' } });
  expect(materialsForRoom('客厅')?.wall).toBeUndefined();
});

test('a node from the menu of the canvas is not shown the selected photograph: nobody has asked for what that costs', async () => {
  offerNewNodes();
  await putPhotograph({ id: 'one', room: '客厅' }, '#777777');
  selectNodeById('one');
  const entry = canvasMenu().find((each) => typeof each === 'object' && each.id === 'material');
  if (typeof entry === 'object') await entry.run();
  expect(selection()).toMatchObject([{ vdType: 'material', vdRoom: '客厅' }]);
  // The new node takes over the room of the photograph but gets no connection, as that would start
  // a recognition.
  expect(graphStore().edges.size).toBe(0);
});

test('pictures that come out of a merged card, which has been looked at, are not looked at by themselves', async () => {
  const node = await putRoom();
  const photographs = ['one', 'two'].flatMap((id) => nodeById(id) ?? []);
  setSelection(photographs);
  // The first call merges the two photographs into one card, which is selected then; the second
  // call below takes them out again.
  await toggleCollapseSelection();
  engine.fates = [async () => words(FOUND)];
  see(selection()[0]?.vdId ?? '', node.vdId);
  await vi.waitFor(() => expect(materialsForRoom('客厅')?.wall?.name).toBe('木格栅'));
  await toggleCollapseSelection();
  expect(materialReferenceNodes(node)).toHaveLength(2);
  // Longer than the 650 ms after which a new connection would be looked at, so a second question
  // would have shown up by now.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(engine.calls).toHaveLength(1);
});

test('asked for, it takes the place of earlier names, but not of what is written meanwhile, nor beside a sample of the user', async () => {
  const node = await putRoom();
  const picture = { src: 'velvet.png', w: 30, h: 20, at: 1 };
  // This sample has no "shows" and its name does not begin with the mark of a cut-out, so it
  // counts as the user's own and its surface is left alone, even when asked.
  const sofa = { name: '', ref: { ...picture, name: '墨绿丝绒' } };
  // As earlier versions have recognised it.
  const floor = { name: '旧地板', ref: { ...picture, name: 'AI · 地面' } };
  changeMaterials('客厅', { floor, wall: { name: '旧墙面' }, sofa }, '');
  see('one', node.vdId);
  engine.fates = [
    async () => {
      // Written while the question is out: the wall no longer equals what was noted at the start,
      // so the answer must not replace it.
      changeMaterials('客厅', { wall: { name: '新写的' } }, '');
      return words(FOUND);
    },
  ];
  // Not awaited, so that the next call comes while this one is still at work on the node and is
  // refused.
  const asked = analyzeMaterialReferences(node, true);
  expect(await analyzeMaterialReferences(node, true)).toMatchObject({ ending: 'refused' });
  expect(await asked).toMatchObject({ ending: 'made' });
  expect(materialsForRoom('客厅')).toMatchObject({ floor: { name: '水磨石' }, wall: { name: '新写的' }, sofa });
  expect(engine.calls).toHaveLength(1);
});

test('recognised anew, a material keeps the tone that the user has chosen; renamed, it has no picture of the old one', async () => {
  const node = await putRoom();
  see('one', node.vdId);
  see('two', node.vdId);
  // The second answer has no box, so nothing new is cut out: the wall keeps its earlier picture
  // and only gets another name.
  engine.fates = [async () => words(FOUND), async () => words([{ key: 'wall', name: '石材墙面', color: '#999999' }])];
  await analyzeMaterialReferences(node, true);
  const wall = materialPlace('客厅', 'wall');
  // With tintFollow set, the #999999 of the second answer is passed over and #123456 stays.
  wall.write({ color: '#123456', tintFollow: true });
  await analyzeMaterialReferences(node, true);
  const found = { name: '石材墙面', color: '#123456', ref: { name: 'AI · 墙面' } };
  expect(wall.read()).toMatchObject(found);
  // A name that was not recognised takes picture and colour away; writing the recognised one again
  // brings both back.
  wall.write({ name: '白色乳胶漆' });
  expect(wall.read()).toMatchObject({ color: '', ref: undefined });
  wall.write({ name: '石材墙面' });
  expect(wall.read()).toMatchObject(found);
});

test('a room that is renamed meanwhile has its materials under the new name', async () => {
  const node = await putRoom();
  see('one', node.vdId);
  changeMaterials('起居室', { floor: { name: '我的地板' } }, '');
  engine.fates = [
    async () => {
      // Renamed after the question was put. The answer has to go by the node's room at the time of
      // filling, and to spare the floor that the other room has already.
      node.vdRoom = '起居室';
      return words(FOUND);
    },
  ];
  await analyzeMaterialReferences(node, true);
  expect(materialsForRoom('起居室')).toMatchObject({ floor: { name: '我的地板' }, sofa: { name: '棕色皮沙发' } });
  expect(materialsForRoom('客厅')).toBeNull();
});

test('the answer waits for its project', async () => {
  const node = await putRoom();
  see('one', node.vdId);
  engine.fates = [
    async () => {
      // Another project is open when the reply arrives, so nothing may be filled until the first
      // one is back.
      openProject('公寓');
      return words(FOUND);
    },
  ];
  const asked = analyzeMaterialReferences(node, true);
  await vi.waitFor(() => expect(engine.calls).toHaveLength(1));
  // Gives a filling that comes too early the time to show itself before the check.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(materialsForRoom('客厅')).toBeNull();
  openProject('别墅');
  dispatchEvent(new Event('project-ready'));
  await asked;
  expect(materialsForRoom('客厅')?.floor?.name).toBe('水磨石');
});

test('after a crash, an answer fills what still says nothing, with references cut out anew', async () => {
  const node = await putRoom();
  see('one', node.vdId);
  see('two', node.vdId);
  engine.fates = [async () => words(FOUND)];
  await analyzeMaterialReferences(node, false);
  // The note that was kept with the first order is all that the later recovery gets, next to the
  // reply.
  const [{ note = '' } = {}] = engine.kept.values();

  openRooms();
  // The first run was not asked for by the user, so the recovered answer has to respect this name,
  // too.
  changeMaterials('客厅', { floor: { name: '我的地板' } }, '');
  engine.kept.clear();
  // An order with its reply still kept is what a page leaves behind when it ends before the answer
  // is used.
  engine.kept.set('left', { note, reply: words(FOUND).reply });
  dispatchEvent(new Event('project-ready'));
  await vi.waitFor(() => expect(materialsForRoom('客厅')?.sofa?.name).toBe('棕色皮沙发'));
  const { floor, wall } = materialsForRoom('客厅') ?? {};
  expect([floor, wall]).toMatchObject([{ name: '我的地板', ref: undefined }, { ref: { name: 'AI · 墙面' } }]);
  expect(readCosts().at(-1)).toMatchObject({ engine: 'deepseek', what: '材质识别', orders: ['left'] });
});

test('a service that names another model is asked for that one; what fails is told', async () => {
  const node = await putRoom();
  see('one', node.vdId);
  const models = () => engine.calls.map(({ body }) => body?.model);
  // Two models are named, and the one with "vl" in its name is preferred to the first. The full
  // stop at the end must not become part of it.
  const refused = async () => refusal(400, 'use deepseek-chat or deepseek-vl2.');
  engine.fates = [refused, refused, async () => words([])];
  await analyzeMaterialReferences(node, true);
  // Compared as sets, so that it does not matter how often each model was asked.
  expect(new Set(models())).toEqual(new Set(['deepseek-flash', 'deepseek-vl2']));
  // An empty list can be read, but is told as a failure, since it fills nothing.
  expect(toasts().at(-1)).toBe('材质识别失败：没有识别到置信度足够的材质');
  saveConfig('deepseek', {});
  saveConfig('dazevi', {});
  // Forgets the earlier calls, so that the check below proves that nothing is sent without a
  // service set up.
  engine.calls.length = 0;
  expect(await analyzeMaterialReferences(node, true)).toMatchObject({ ending: 'refused' });
  expect([engine.calls, toasts().at(-1)]).toEqual([[], expect.stringContaining('API Key')]);
});
