/*
 * Checks the two ways in which a node gets pictures as inputs: a file dropped on it, and a choice
 * among the pictures on the canvas. A small kind of node, registered here, plays the one that is
 * fed. The tests act through drops, clicks and keys, then compare the edges in the graph store,
 * the list of nodes and the toasts. Since edges are made some time after a drop, they wait for the
 * count to change.
 */
import { html } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { nextFrame } from '../../stage/test-canvas';
import '../../../page/styles/index.css';
import { KIND_TRAITS } from '../../cards/kind-traits';
import { graphStore, newGraphStore } from '../../graph/open-graph';
import { buildImageNode, type ImageNode } from '../../kinds/image/image-node';
import { FED_WITH_PICTURES } from '../../kinds/image/import/feed-pictures';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { undo } from '../../stage/history/history';
import { placeholderPicture } from '../../stage/media/pictures';
import { registerNodeKind } from '../../stage/node-kinds';
import { nodes } from '../../stage/node-list';
import { setView } from '../../stage/view/view';
import { hands } from '../../test-hands';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { chooseCanvasImageForPort } from './image-picker';
import { buildPanelNode } from './panel-node';

await page.viewport(800, 600);
openTestNodes();

/** Stands in for a generator, which takes five pictures. */
registerNodeKind({
  ...KIND_TRAITS.generator,
  ...FED_WITH_PICTURES,
  type: 'generator',
  build: (record) => buildPanelNode(record, {}),
  write: ({ vdId: id, vdType: type }) => ({ id, type }),
  panel: {
    class: () => 'generator-panel',
    size: () => ({ width: 300, height: 400 }),
    render: () => ({ title: '空间渲染', body: html`` }),
  },
});

let generator: CanvasNode;

beforeEach(() => {
  openFreshProject();
  // The edges are kept in a store of their own, so it is renewed along with the project. Edges
  // left from an earlier test would fill the inputs.
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
  generator = buildPanelNode({ id: 'generator', type: 'generator', x: 450, y: 100 }, { vdLabel: '空间渲染' });
});

/**
 * An edge reads as its source, port and role, such as "p1 style style".
 */
const inputs = () =>
  graphStore()
    .serialize()
    .map(({ from, port, role }) => `${from} ${port} ${role}`);

/** Small pictures in a row, each 40 wide. */
async function put(count: number): Promise<ImageNode[]> {
  const made = Array.from({ length: count }, (_, place) => {
    const record = {
      id: `p${place}`,
      type: 'image',
      x: 50 * place,
      y: 200,
      sx: 0.1,
      sy: 0.1,
      label: `<i>${place}</i>`,
    };
    const node = buildImageNode(record, placeholderPicture());
    node.scale({ x: 0.1, y: 0.1 });
    return node;
  });
  afterMutation();
  await nextFrame();
  return made;
}

test('a picture file that is dropped on a node comes to its left and feeds it, until that has all that it takes', async () => {
  // No picture is made, but the generator gets its update and a frame before something is dropped
  // on it.
  await put(0);
  const bytes = await (await fetch(pictureURL(30, 20))).blob();
  const drop = () => hands.drop([new File([bytes], '阳台.png', { type: 'image/png' })], { x: 600, y: 450 });
  // The next file is dropped only when the last one has its edge, so each drop finds the inputs as
  // the one before left them.
  for (const count of [1, 2, 3, 4, 5]) {
    drop();
    await vi.waitFor(() => expect(inputs().length).toBe(count));
  }
  // All five inputs are taken, so the sixth file is refused without leaving a node: the generator
  // and five pictures make 6.
  drop();
  await vi.waitFor(() => expect(toasts()).toContain('这个节点当前不需要再添加图片'));
  expect([nodes.length, inputs().at(-1)?.split(' ').slice(1), toasts()[0]]).toEqual([
    6,
    ['style', 'style'],
    '图片已拖入「空间渲染」',
  ]);
  // The first node is the generator. The five pictures after it must all lie at different places,
  // the first of them left of 450 - 612 = -162.
  const places = nodes.slice(1).map(({ sceneNode }) => `${sceneNode.x()} ${sceneNode.y()}`);
  expect([new Set(places).size, Number(places[0]?.split(' ')[0]) < 450 - 612]).toEqual([5, true]);
  // One undo takes back the last drop as a whole, both the picture and its edge: 6 and 5 become 5
  // and 4.
  await undo();
  expect([nodes.length, inputs().length]).toEqual([5, 4]);
});

test('the canvas offers its pictures for an input, as text and thumbnails', async () => {
  chooseCanvasImageForPort(generator, 'style');
  // The generator itself is no choice, so there is nothing to offer and a toast comes instead of
  // the dialog.
  expect([toasts(), document.querySelector('.modal-mask')]).toEqual([['画布上还没有可用的图片节点'], null]);
  await put(2);
  chooseCanvasImageForPort(generator, 'style');
  // The button is found by the label with its angle brackets, which shows that the label is not
  // read as markup.
  await page.getByRole('button', { name: '<i>1</i>' }).click();
  expect([inputs(), toasts().at(-1)]).toEqual([['p1 style style'], '已选择画布图片作为风格参考']);
  expect(document.querySelector('.modal-mask')).toBeNull();
  chooseCanvasImageForPort(generator, 'structure');
  await userEvent.keyboard('{Escape}');
  // Escape closes the dialog without a choice, so the edge from before is still the only one.
  expect([inputs().length, document.querySelector('.modal-mask')]).toEqual([1, null]);
});
