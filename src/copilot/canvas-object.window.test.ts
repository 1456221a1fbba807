/*
 * Drives the object that the page offers as `window.VDCanvas` against a real graph in a browser
 * window. The parts of the application are started once for the file; before each test the
 * project, the graph and the view are set anew. Tests put nodes in through helpers, call the
 * object, and compare its answers with the graph store, the page's elements or the toasts.
 */
import { beforeEach, expect, test } from 'vitest';
import { connect, graphStore, newGraphStore } from '../canvas/graph/open-graph';
import { undo } from '../canvas/stage/history/history';
import { setView } from '../canvas/stage/view/view';
import { openFreshProject, openTestNodes, putNode, toasts } from '../canvas/test-nodes';
import { startGeneration } from '../generation/start-generation';
import { putGenerator, putPhotograph } from '../generation/test-photographs';
import { showPublished } from '../shell/publishing';
import { startTools } from '../tools/start-tools';
import { startCopilot } from './start-copilot';

openTestNodes();
startGeneration();
startTools();
startCopilot();
showPublished();
/**
 * A constant keeps what the window held at this moment, so it is read after the start calls.
 */
const { VDCanvas: canvas } = window;

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  setView({ x: 100, y: 50, scale: 0.5 });
});

test('nodes are connected by their ids as one undo step, and are found where the user sees them', async () => {
  await putGenerator(0);
  await putPhotograph({ id: 'photo', x: 0, y: 0, w: 600, h: 400 });
  const id = canvas.connectByIds('photo', 'generator');
  expect([...graphStore().edges.values()]).toMatchObject([{ id, from: 'photo', to: 'generator', port: 'structure' }]);
  // An unknown id and the wrong direction both answer null. Neither may leave an undo step, or the
  // single undo below would not take the edge away.
  expect([canvas.connectByIds('photo', 'gone'), canvas.connectByIds('generator', 'photo')]).toEqual([null, null]);
  await undo();
  expect(graphStore().edges.size).toBe(0);

  const box = canvas.nodeClientRect('photo');
  const port = canvas.graphPortClientPoint('photo', 'out');
  expect([port?.x, port?.y]).toEqual([100 + (box?.width ?? 0), 50 + (box?.height ?? 0) / 2]);
  const { left, top } = document.getElementById('canvas-wrap')?.getBoundingClientRect() ?? { left: 0, top: 0 };
  // The port's point counts from the corner of `canvas-wrap`, but the search takes window
  // coordinates, so the corner is added first.
  expect(canvas.graphPortAtClientPoint(left + (port?.x ?? 0), top + (port?.y ?? 0))).toEqual({
    nodeId: 'photo',
    side: 'out',
  });
});

test('the summary has what a node is and was made with, and nothing that can be changed', async () => {
  await putGenerator(1, { designMode: 'plan' });
  await putPhotograph({ id: 'large', x: 10.4, room: '客厅', label: '高清放大 2×', toolKind: 'upscale' });
  connect({ from: 'camera 0', to: 'generator', port: 'structure' });
  const { project, nodes, edges } = canvas.getCanvasState();
  expect([project?.name, edges.length]).toEqual(['别墅', 1]);
  // The first node is `camera 0`, which the generator helper has put there. The summary rounds
  // positions: 10.4 becomes 10.
  expect(nodes.slice(1)).toMatchObject([
    { id: 'generator', type: 'generator', designMode: 'plan' },
    { id: 'large', type: 'image', x: 10, room: '客厅' },
  ]);
  expect(canvas.getUpscaleStateById('large')).toMatchObject({ upscale: { resolution: '2k' }, badge: { text: '2×' } });
  expect([canvas.getUpscaleStateById('generator'), canvas.getUpscaleStateById('gone')]).toEqual([null, null]);
});

test('the look at faults has the first forty nodes, and tells a drawn canvas from an empty one', async () => {
  for (let place = 0; place < 41; place += 1) await putNode({ id: `note ${place}`, type: 'note', x: place * 300 });
  document.body.append(document.createElement('canvas'));
  const { nodeCount, nodes, canvases } = canvas.__debugState();
  expect([nodeCount, nodes.length]).toEqual([41, 40]);
  // An untouched canvas element measures 300 by 150 by default and has no ink. Appended last, it
  // is the last one listed.
  expect(Array.isArray(canvases) && canvases.at(-1)).toMatchObject({ w: 300, h: 150, inkRatio: 0 });
});

test('without a picture selected nothing is taken apart', async () => {
  // The array is filled from left to right, so the toasts are read after the call has ended.
  expect([await canvas.runLayerSeparationOnSelection(), toasts()]).toEqual([false, ['请先选中一张图片或变体卡']]);
});
