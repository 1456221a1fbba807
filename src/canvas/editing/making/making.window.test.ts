/*
 * Makes nodes as a user does, through the canvas menu, a node's menu and the loose end of a
 * dragged line, and checks their place, room, edges and undo step. Three kinds are registered for
 * this: a palette that takes a picture and gives a material, a wall that takes either, and a board
 * that takes several pictures. Each test starts with a fresh project, an empty graph and a view in
 * which world and window coordinates agree.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import '../../../page/styles/index.css';
import { buildCard, cardRecord } from '../../cards/card';
import { connect, graphStore, newGraphStore } from '../../graph/open-graph';
import { FED_WITH_PICTURES } from '../../kinds/image/import/feed-pictures';
import type { CanvasNode } from '../../stage/canvas-node';
import { redo, undo } from '../../stage/history/history';
import { nodeKind, registerNodeKind } from '../../stage/node-kinds';
import { nodes } from '../../stage/node-list';
import { changeProject } from '../../stage/project-scope';
import { selection } from '../../stage/selection';
import { setCurrentRoom } from '../../stage/state-sections';
import { putCard } from '../../stage/test-canvas';
import { mouse } from '../../stage/test-mouse';
import { setView } from '../../stage/view/view';
import { openFreshProject, openTestNodes, toasts } from '../../test-nodes';
import { select, setSelection } from '../selection/selection';
import { makeNode } from './make-node';
import { offerNewNodes } from './offer-new-nodes';

await page.viewport(800, 600);
openTestNodes();
// The kinds below are registered after this call, and their entries are still expected in the
// menus. An offer that read the list of kinds once, here, would miss them.
offerNewNodes();

/** A kind that nothing else knows of, as a newcomer would write it. */
registerNodeKind({
  ...FED_WITH_PICTURES,
  type: 'palette',
  // Room and label are kept as text in fields of their own, so a missing one becomes the word
  // "undefined". `write` has to give both back under the names read here, or a rebuilt node would
  // lose them.
  build: ({ room, label, ...record }) =>
    buildCard(record, { width: 200, height: 100, fields: { vdRoom: `${room}`, vdLabel: `${label}` }, face: () => [] }),
  write: (node) => ({ ...cardRecord(node as never), room: node.vdRoom, label: node.vdLabel }),
  graph: {
    ports: {
      title: '色卡',
      inputs: [{ id: 'photo', type: 'media' }],
      outputs: [{ id: 'colours', type: 'material' }],
    },
  },
  create: { label: '色卡', icon: 'material' },
});
// Without `create` it is never offered in these tests. Its two inputs differ in type, so a
// palette's output fits `paint` and a picture fits `image`. The id is fixed: there can be one wall
// at a time.
registerNodeKind({
  type: 'wall',
  build: () => putCard('wall'),
  write: ({ vdId: id, vdType: type }) => ({ id, type }),
  graph: {
    ports: {
      title: '墙面',
      inputs: [
        { id: 'paint', type: 'material' },
        { id: 'image', type: 'media' },
      ],
      outputs: [],
    },
  },
});

/** One that shows several pictures, and in which the user goes on at once. */
let opened: string[] = [];
registerNodeKind({
  type: 'board',
  build: (record) => buildCard(record, { width: 200, height: 100, fields: {}, face: () => [] }),
  write: (node) => cardRecord(node as never),
  graph: { ports: { title: '看板', inputs: [{ id: 'photos', type: 'media', max: 8 }], outputs: [] } },
  create: { label: '看板', takesSeveral: true, besides: ['image'], isOpened: true },
  open: ({ vdId }) => opened.push(vdId),
});

// `open` reads the variable when it is called, so a new array is enough to forget the boards of
// the test before.
beforeEach(() => {
  opened = [];
  openFreshProject();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
});

const edges = () => [...graphStore().edges.values()].map(({ from, to, port }) => `${from} ${port} ${to}`);
const palette = () => nodes.find(({ type }) => type === 'palette')?.sceneNode;
/**
 * Exact, since 色卡 is also part of 色卡节点, and 看板节点 of 新建看板节点.
 */
const choose = (name: string) => page.getByRole('menuitem', { name, exact: true }).click();

async function rightClick(x: number, y: number): Promise<void> {
  await mouse.press(x, y, 'right');
  await mouse.release(x, y);
}

async function drag(fromX: number, fromY: number, toX: number, toY: number): Promise<void> {
  await mouse.press(fromX, fromY);
  await mouse.move((fromX + toX) / 2, toY);
  await mouse.move(toX, toY);
  await mouse.release(toX, toY);
}

test('a kind that says how it is made stands in the menu of the canvas, and its node is one undo step', async () => {
  const photo = putCard('photo', 50, 50, 100, 100, 'image');
  photo.vdRoom = '客厅';
  select(photo);
  await rightClick(700, 300);
  await choose('色卡节点');
  await expect.poll(() => edges().length).toBe(1);
  const made = palette();
  expect([toasts(), selection()]).toEqual([['已创建色卡节点'], [made]]);
  // All of it is in view.
  const { id, ...record } = nodeKind('palette')?.write(made as CanvasNode) ?? {};
  // At x = 700 a palette 200 wide would reach 900, beyond the window's 800. It is moved left to
  // 584, which leaves 16 free at the edge; y fits as it is. The room is that of the selected
  // photo.
  expect(record).toEqual({ type: 'palette', x: 584, y: 300, room: '客厅', label: '色卡' });
  await undo();
  expect([nodes.length, edges()]).toEqual([1, []]);
  await redo();
  // Redo must bring back the same id, or the restored edge would lead to no node.
  expect([palette()?.vdId, edges()]).toEqual([id, [`photo photo ${id}`]]);
});

test('it is made at the loose end of an edge, on either side of what it fits', async () => {
  putCard('photo', 50, 50, 100, 100, 'image');
  await drag(150, 100, 300, 300);
  await choose('色卡');
  await expect.poll(() => edges()).toEqual([`photo photo ${palette()?.vdId}`]);
  // The line ends at the middle of the palette's left side, where its input is: x stays 300, and y
  // is 300 less half its height of 100.
  expect(palette()?.position()).toEqual({ x: 300, y: 250 });
  await undo();

  putCard('wall', 500, 50, 100, 100, 'wall');
  await drag(500, 100, 400, 300);
  await choose('色卡');
  await expect.poll(() => edges()).toEqual([`${palette()?.vdId} paint wall`]);
  // Here the palette feeds the wall, so its right side meets the pointer: 400 - 200 = 200.
  expect(palette()?.position()).toEqual({ x: 200, y: 250 });
  await undo();
  expect([nodes.length, edges()]).toEqual([2, []]);
});

test('what is made for a node belongs to the room of the picture that it works on', async () => {
  putCard('photo', 50, 50, 100, 100, 'image').vdRoom = '客厅';
  putCard('wall', 500, 50, 100, 100, 'wall');
  connect({ from: 'photo', to: 'wall', port: 'image' });
  // The wall has no room of its own, and the user works in another one than the photo's. The
  // palette must get the photo's room by way of the wall, not the current one.
  setCurrentRoom('餐厅');
  await drag(500, 100, 400, 300);
  await choose('色卡');
  await expect.poll(() => palette()?.vdRoom).toBe('客厅');
});

test('selected nodes are connected by its menu, as by that of any other kind', async () => {
  const photo = putCard('photo', 50, 50, 100, 100, 'image');
  // Called without a message, `makeNode` leaves it to the caller to end the change. The palette
  // covers 300 to 500 by 300 to 400, so the right click below hits its middle.
  const made = makeNode(
    { type: 'palette', build: nodeKind('palette')?.build as never },
    { at: { x: 300, y: 300 }, step: '' },
  );
  setSelection([photo, made]);
  await rightClick(400, 350);
  await choose('将所选节点连接到此');
  expect(edges()).toEqual([`photo photo ${made.vdId}`]);
});

test('one that takes several pictures gets all that are selected, unless the menu is that of another one; its editor opens', async () => {
  const [one, two] = [putCard('one', 50, 50, 100, 100, 'image'), putCard('two', 50, 300, 100, 100, 'image')];
  setSelection([one, two]);
  await rightClick(700, 300);
  await choose('看板节点');
  await expect.poll(() => opened).toHaveLength(1);
  expect(edges()).toEqual([`one photos ${opened[0]}`, `two photos ${opened[0]}`]);

  // The click is on the second picture while the two are no longer selected together, so it alone
  // feeds the new board. Once both are selected again, the same click feeds the board with both.
  await rightClick(100, 350);
  await choose('新建看板节点');
  await expect.poll(() => opened).toHaveLength(2);
  expect(edges().slice(2)).toEqual([`two photos ${opened[1]}`]);

  setSelection([one, two]);
  await rightClick(100, 350);
  await choose('新建看板节点');
  await expect.poll(() => opened).toHaveLength(3);
  expect(edges().slice(3)).toEqual([`one photos ${opened[2]}`, `two photos ${opened[2]}`]);

  // So it does at the end of a line that is drawn from the second one.
  setSelection([one, two]);
  await drag(150, 350, 300, 500);
  await choose('看板');
  await expect.poll(() => opened).toHaveLength(4);
  // The earlier boards account for 2 + 1 + 2 = 5 edges. The new ones follow the order of the
  // selection, although the line was drawn from the second picture.
  expect(edges().slice(5)).toEqual([`one photos ${opened[3]}`, `two photos ${opened[3]}`]);
});

// `makeNode` itself does not look for a project, so the check must come before it. The entry stays
// in the menu and only tells the user what is needed.
test('without a project nothing is made', async () => {
  changeProject(null);
  await rightClick(400, 300);
  await choose('色卡节点');
  await expect.poll(toasts).toEqual(['请先打开项目']);
  expect(nodes).toEqual([]);
});
