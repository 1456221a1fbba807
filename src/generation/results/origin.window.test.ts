/*
 * Checks `originOf` and `madeWith` on one small canvas that holds the different ways in which a
 * picture can point to what it was made from. `WAYS` lists the expected answers and
 * `expectOrigins` compares them all at once, first on the plain canvas and then with the pictures
 * merged and a tool's card deleted. The remaining tests cover pictures that have gone and a style
 * without a scene.
 */
import { beforeEach, expect, test } from 'vitest';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect, newGraphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { canvasNodes } from '../../canvas/stage/node-list';
import { putCard } from '../../canvas/stage/test-canvas';
import { openFreshProject, openTestNodes, putNode } from '../../canvas/test-nodes';
import type { NodeRecord } from '../../contract/canvas-state';
import { startGeneration } from '../start-generation';
import { madeWith, originOf } from './origin';

openTestNodes();
startGeneration();

const put = (id: string, record: Partial<NodeRecord> = {}) =>
  putNode({ id, type: 'image', src: `${id}.png`, ...record });
/**
 * `more` is spread last, so it can replace the fields before it, as the poster below does with
 * version and mode.
 */
const made = (styleId: string, more: object = {}) => ({
  generationContext: { version: 1, generatorId: 'g', designMode: 'space', paramsSnapshot: { styleId }, ...more },
});

function tool(id: string, fields: object): void {
  Object.assign(putCard(id, 0, 0, 100, 100, 'tool'), fields);
}

/** Two photographs, and what was made of the first one, each from the one before or as its name says. */
beforeEach(async () => {
  openFreshProject();
  newGraphStore();
  await put('照片');
  // No expected way contains this one: it turns up only if a step wrongly follows what a card
  // holds now.
  await put('另一张');
  await putNode({ id: 'g', type: 'generator', params: {} });
  await putNode({ id: '文生图', type: 'generator', textOnly: true, params: {} });
  await put('效果图', { source: 'g', ...made('wabi', { sourceNodeId: '照片' }) });
  await putNode({ id: '配方', type: 'variant', source: '照片', results: ['a.png'], recipe: { styleId: 'industrial' } });
  // Its source is a generator, which shows no picture and is filtered out, so the way is this node
  // alone.
  await putNode({
    id: '文字',
    type: 'variant',
    source: '文生图',
    results: ['b.png'],
    recipe: { styleId: 'industrial' },
  });
  // Has no record of its own, so its style is that of the nearest picture on the way that has one:
  // `industrial`, from `配方`.
  await put('正稿', { workedOn: '配方' });
  await put('放大', { source: '效果图', toolKind: 'upscale' });
  // The card holds `另一张`, but `重绘` notes that it was worked on `放大`. The note wins over the
  // source.
  tool('重绘卡', { vdSourceId: '另一张' });
  await put('重绘', { source: '重绘卡', workedOn: '放大', toolKind: 'inpaint' });
  // `早先的重绘` has no such note, so the way goes through its card, and on from there by `vdDrawnOnId`
  // to `效果图`, not by `vdSourceId` to the generator.
  tool('早先的卡', { vdSourceId: 'g', vdDrawnOnId: '效果图' });
  await put('早先的重绘', { source: '早先的卡', toolKind: 'inpaint' });
  await put('去背景', { toolKind: 'removebg' });
  connect({ from: '照片', to: '去背景', port: 'source', role: 'flow' });
  // Gets the same kind of line as `去背景`, but is not a cut-out, so the line counts for nothing and
  // the way ends here.
  await put('连过线', { label: '照片' });
  connect({ from: '效果图', to: '连过线', port: 'source', role: 'flow' });
  // For a visual design the style is looked up by `styleName`, which replaces the `styleId` of the
  // snapshot.
  const { generationContext } = made('', { version: undefined, designMode: 'visual', styleName: '艺术海报' });
  await put('海报', { toolKind: 'visual-plane', generationContext });
  await put('放大的海报', { source: '海报', toolKind: 'upscale' });
  // Each names the other. The way stops at a node already passed, which gives `绕圈 绕回` instead of
  // an endless loop.
  await put('绕圈', { workedOn: '绕回' });
  await put('绕回', { workedOn: '绕圈' });
  afterMutation();
});

/**
 * The first name is also the picture to start from. A null style means that nothing on the way
 * knows how it was made; the mode is `space` unless given.
 */
const WAYS: [way: string, style: string | null, mode?: string][] = [
  ['照片', null],
  ['效果图 照片', 'wabi'],
  ['配方 照片', 'industrial'],
  ['文字', 'industrial'],
  ['正稿 配方 照片', 'industrial'],
  ['放大 效果图 照片', 'wabi'],
  ['重绘 放大 效果图 照片', 'wabi'],
  ['早先的重绘 效果图 照片', 'wabi'],
  ['去背景 照片', null],
  ['连过线', null],
  ['海报', 'visual-poster', 'visual'],
  ['放大的海报 海报', 'visual-poster', 'visual'],
  ['绕圈 绕回', null],
];

function expectOrigins(): void {
  const seen = WAYS.map(([way]) => {
    const node = presentNode(way.split(' ')[0]);
    if (!node) throw new Error(`${way} has gone`);
    const origin = originOf(node);
    const ids = origin.way.map(({ vdId }) => vdId).join(' ');
    return [ids, origin.made && madeWith(origin.made).styleId, origin.mode];
  });
  expect(seen).toEqual(WAYS.map(([way, style, mode = 'space']) => [way, style, mode]));
}

test('each picture knows the way from its photograph, and with what it was made on it', () => {
  expectOrigins();
});

test('so it does when it is merged, and without the card of its tool', () => {
  deleteNodes(new Set(['重绘卡']));
  // Tools stay out of the merge, and so does `早先的卡`, through which `早先的重绘` finds its way.
  setSelection(canvasNodes().filter(({ vdType }) => vdType !== 'generator' && vdType !== 'tool'));
  toggleCollapseSelection();
  // Proves that the photograph has really left the stage, while `presentNode` still finds it.
  expect(presentNode('照片')?.getStage()).toBeNull();
  expectOrigins();
});

test('a picture that has gone ends the way: its tool can have another one by now', () => {
  // `重绘` must now end at itself, although its card could still lead to `另一张`.
  deleteNodes(new Set(['放大', '照片']));
  const ways = ['重绘', '早先的重绘', '效果图'].map((id) => originOf(presentNode(id) as CanvasNode).way);
  expect(ways.map((way) => way.map(({ vdId }) => vdId))).toEqual([['重绘'], ['早先的重绘', '效果图'], ['效果图']]);
  // Here the card is the starting point, so `vdDrawnOnId` is passed over and `vdSourceId` leads to
  // the poster, whose mode is `visual`.
  tool('画过的卡', { vdSourceId: '海报', vdDrawnOnId: '照片' });
  afterMutation();
  expect(originOf(presentNode('画过的卡') as CanvasNode).mode).toBe('visual');
});

test('a picture that was made of words alone has the scene of its style, whatever the recipe says by now', () => {
  const node = presentNode('文字');
  // The recipe was stored with a `styleId` alone, so `ofStyle` supplies the weather and the
  // blocks; the pattern asks for a time that is not empty.
  expect(node && madeWith(node)).toMatchObject({ weather: '晴天', blocks: { time: expect.stringMatching(/./) } });
});
