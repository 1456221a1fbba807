/*
 * Exercises generators in a real browser page: how they are made from pictures, prompts and the
 * recipe, then stored, read back and summed up. The modules under test share one node list, graph,
 * selection, recipe and view, so the setup at the top runs once and beforeEach starts each test
 * with a fresh project. Most expectations compare whole lists of edges, toasts or overlapping
 * pictures, so that an unexpected extra entry fails as much as a missing one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../page/styles/index.css';
import { setSelection } from '../../canvas/editing/selection/selection';
import { freePicturePort, graphPortForConnection } from '../../canvas/graph/connection-rules';
import { graphStore, newGraphStore, restoreGraphEdges } from '../../canvas/graph/open-graph';
import { buildImageNode, type ImageNode } from '../../canvas/kinds/image/image-node';
import { redo, undo } from '../../canvas/stage/history/history';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodes } from '../../canvas/stage/node-list';
import { changeProject } from '../../canvas/stage/project-scope';
import { selection } from '../../canvas/stage/selection';
import { setCurrentRoom } from '../../canvas/stage/state-sections';
import { fastVisualNodeRect, isWithin, sharedBox } from '../../canvas/stage/view/boxes';
import { seenWorld } from '../../canvas/stage/view/on-screen';
import { setView } from '../../canvas/stage/view/view';
import { openFreshProject, openTestNodes, toasts } from '../../canvas/test-nodes';
import type { NodeRecord } from '../../contract/canvas-state';
import { replaceRecipe } from '../recipes/current-recipe';
import { recipeDefaults } from '../recipes/recipe';
import { startGeneration } from '../start-generation';
import { createConceptNode, createGeneratorNode, createPlanNode, createTextToImageNode } from './create-generator';
import { buildGeneratorGroup, type GeneratorNode } from './generator-node';
import { generatorSummary, textToImageSummary } from './summary';

// The checks for being in view depend on this size: at scale 0.5 the window covers no more than
// 1600 by 1200 world units, at scale 1 only 800 by 600.
await page.viewport(800, 600);
openTestNodes();
startGeneration();

// Graph, recipe and view live in modules, not in the tests. Without this reset, edges or a recipe
// from one test would turn up in the lists that the next one compares.
beforeEach(() => {
  openFreshProject();
  newGraphStore();
  replaceRecipe(null);
  setView({ x: 0, y: 0, scale: 0.5 });
});

function pictures(count: number, record: Partial<NodeRecord> = {}): ImageNode[] {
  // The record is spread last and can override anything, the place too: an x given there puts all
  // the pictures on the same spot instead of 450 units apart.
  return Array.from({ length: count }, (_, place) =>
    buildImageNode({ id: `p${place}`, type: 'image', x: place * 450, ...record }, placeholderPicture()),
  );
}

/** What feeds the last node: from where, into which port, as what. */
const inputs = () =>
  graphStore()
    .serialize()
    .map(({ from, port, role }) => `${from} ${port} ${role}`);
const only = ([first]: ImageNode[]) => first;
const at = { x: 400, y: 200 };

// The makers are functions because the table is built while the tests are collected. Called there,
// they would build their pictures before beforeEach has opened the project that the test runs in.
test.each<[what: string, make: () => GeneratorNode | null, title: string, inputs: string[], toasts: string[]]>([
  [
    'a picture',
    () => createGeneratorNode(only(pictures(1)), at),
    '空间渲染',
    ['p0 structure source'],
    ['已创建图片生成节点（空间渲染）'],
  ],
  [
    'six selected pictures',
    () => {
      // The generator is asked for on p1, so p1 becomes the source although p0 was selected first.
      // The others follow in their order until four are connected: p0, p2 and p3 get in, p4 and p5
      // stay out.
      const all = pictures(6);
      setSelection(all, true);
      return createGeneratorNode(all[1], at);
    },
    '空间渲染',
    ['p1 structure source', 'p0 structure flow', 'p2 structure flow', 'p3 structure flow'],
    ['已创建图片生成节点 · 接入 4 张（空间渲染）'],
  ],
  [
    'a picture for graphic design',
    () => createGeneratorNode(only(pictures(1, { generationContext: { designMode: 'visual' } })), at),
    '视觉平面',
    ['p0 structure source'],
    ['已创建图片生成节点（视觉平面）'],
  ],
  [
    'five selected floor plans',
    () => {
      // No picture is handed over here, so the selection supplies them: p0 becomes the source and
      // the other four flow in. A plan takes all five, where the space render above stops at four.
      setSelection(pictures(5), true);
      return createPlanNode(null, at);
    },
    '平面表现',
    ['p0 structure source', ...['p1', 'p2', 'p3', 'p4'].map((id) => `${id} structure flow`)],
    ['已创建平面表现节点'],
  ],
  ['no picture', () => createConceptNode(null, at), '概念效果图', [], ['已创建概念效果图节点']],
  ['words', () => createTextToImageNode(), '文生图', [], ['已创建文生图节点']],
])('a generator for %s is one step, in view, and selected', async (_, make, title, fed, said) => {
  const generator = make();
  const count = nodes.length;
  expect([generator?.vdLabel, inputs(), toasts(), selection()]).toEqual([title, fed, said, [generator]]);
  // A maker that returned null makes this expression null, which is not true, so the check cannot
  // pass without a generator.
  expect(generator && isWithin({ ...generator.position(), ...generator.size() }, seenWorld(16))).toBe(true);
  // A single undo has to take the node and its edges together, and a single redo has to bring both
  // back. If the edges were a step of their own, the count would still be the old one after this
  // undo.
  await undo();
  expect([nodes.length, inputs()]).toEqual([count - 1, []]);
  await redo();
  expect([nodes.length, inputs()]).toEqual([count, fed]);
});

test('a new panel does not lie on its picture, and is seen as a whole, also where there is little room', () => {
  setView({ x: 0, y: 0, scale: 1 });
  // A picture of 612 units and the gap of 100 that the picture's menu leaves give 712. A plan
  // panel of 390 by 770 would end at 1102 and 770 there, outside a window of 800 by 600 at scale
  // 1. The position must still be kept exactly, so it is the view that has to give way.
  const beside = { x: 712, y: 0 };
  const plan = createPlanNode(only(pictures(1, { w: 612, h: 408 })), beside);
  expect(plan?.position()).toEqual(beside);
  expect(plan && isWithin({ ...beside, ...plan.size() }, seenWorld(12))).toBe(true);
});

test('a new panel hides none of the pictures around its own, nor any when it has none', () => {
  setView({ x: 300, y: 300, scale: 0.2 });
  const all = pictures(9);
  // Lays the nine pictures out as three rows of three. Picture 4 comes to 652, 448, in the middle,
  // with neighbours on all sides, so the places next to it are occupied.
  for (const [place, picture] of all.entries())
    picture.position({ x: (place % 3) * 652, y: Math.floor(place / 3) * 448 });
  // Neither call names a place, so the makers have to find a free one themselves, once near a
  // picture and once without any.
  for (const made of [createPlanNode(all[4]), createTextToImageNode()]) {
    const rect = made && fastVisualNodeRect(made);
    // Without a rectangle each picture counts as hidden. A generator that was not made therefore
    // fails the test instead of leaving an empty list.
    expect(all.filter((picture) => !rect || sharedBox(rect, fastVisualNodeRect(picture)))).toEqual([]);
  }
});

test('two pictures are connected to a new generator by keys alone', async () => {
  const sources = pictures(2);
  setSelection(sources);
  // Shift+F10 is the keyboard's way to a context menu, and End goes to the last entry. The test
  // therefore depends on the order of the menu: another entry behind that one would be taken
  // instead.
  await userEvent.keyboard('{Shift>}{F10}{/Shift}{End}{Enter}');
  await userEvent.keyboard('{Enter}');
  expect([toasts(), inputs()]).toEqual([
    ['已创建图片生成节点 · 接入 2 张（空间渲染）'],
    ['p0 structure source', 'p1 structure flow'],
  ]);
  const made = nodes.at(-1)?.sceneNode;
  const rect = made && fastVisualNodeRect(made);
  expect(sources.filter((picture) => !rect || sharedBox(rect, fastVisualNodeRect(picture)))).toEqual([]);
});

test('what is made from words is of no room, whatever the user has worked in', () => {
  setCurrentRoom('客厅');
  expect(createTextToImageNode()?.vdRoom).toBe('');
});

test('a new generator takes over how the user works, and no wish that was meant for other pictures', () => {
  const scene = { time: '阴天 · 漫射', view: '江景', people: '宠物', light: '烛光氛围' };
  const wishes = { constraint: '床头换成绿色软包', visualPrompt: '秋季新品海报', visualPalette: '雾蓝', blocks: scene };
  // Style, weather, size and the time of the scene are to pass to the new generator. The
  // constraint and the visual texts must go back to their defaults, and the view, people and light
  // of the scene must not be carried over.
  replaceRecipe({ styleId: 'wabi', styleName: '侘寂', weather: '雨天', size: '2K', ...wishes });
  const { constraint, visualPrompt, visualPalette } = recipeDefaults();
  // Its weather is seen on the panel, as the style is.
  const blocks = { time: '阴天 · 漫射', view: '无外景', people: '无', light: '自然柔光' };
  const own = { styleName: '侘寂', weather: '雨天', size: '2K', constraint, visualPrompt, visualPalette, blocks };
  for (const node of [createGeneratorNode(only(pictures(1)), at), createTextToImageNode()]) {
    expect(node?.vdParams).toMatchObject(own);
  }
});

test('two generators that are made within a millisecond have ids of their own, whatever chance says', () => {
  vi.spyOn(Date, 'now').mockReturnValue(1);
  const chance = vi.spyOn(Math, 'random');
  // Iterating over a string of four characters queues four zeros. Once they are used up, the spy
  // passes calls on to the real Math.random, which lets the second id become a different one.
  for (const _ of 'four') chance.mockReturnValueOnce(0);
  // With the clock at 1 and chance at 0 the first id is "txt", "1" and "00". The second would come
  // out the same, so newNodeId finds it taken and draws again.
  const ids = [createTextToImageNode()?.vdId, createTextToImageNode()?.vdId];
  // Restored before the expectations, so that a failing one does not leave the clock standing
  // still for the tests that follow.
  vi.restoreAllMocks();
  expect(ids[0]).toBe('txt100');
  expect(ids[1]).toMatch(/^txt1(?!00)..$/);
});

test('a picture feeds no generator that works from words alone; one that a stored canvas connects stays so', () => {
  const [picture] = pictures(1);
  const words = createTextToImageNode(at);
  // Narrows both for the type checker, and stops here with a clear message if one was not made.
  if (!picture || !words) throw new Error('both are there');
  expect([freePicturePort(words), graphPortForConnection(picture, words)]).toEqual([null, null]);
  // This edge goes straight to restoreGraphEdges. The two functions above would offer no port for
  // it, yet it has to stay, or opening an older canvas would lose connections.
  const stored = { id: 'e', from: picture.vdId, to: words.vdId, port: 'structure', role: 'flow' };
  expect([restoreGraphEdges([stored]), inputs()]).toEqual([[], ['p0 structure flow']]);
});

test('without a project there is nothing to make a generator in', () => {
  changeProject(null);
  // The elements are evaluated from left to right, so the node count is read after the three
  // attempts: 0 shows that none of them left a node behind.
  expect([createPlanNode(), createConceptNode(), createTextToImageNode(), nodes.length]).toEqual([null, null, null, 0]);
  expect(toasts()).toEqual(['请先打开项目', '请先打开项目', '请先打开项目']);
});

test('a stored generator comes back as it was, and is a space render where nothing else is said', () => {
  const stored = [
    { id: 'gen1', type: 'generator', x: 5, y: 6, params: {}, status: '已生成 2/2', room: '书房' },
    {
      id: 'txt1',
      type: 'generator',
      x: 1.5,
      params: { designMode: 'plan', from: 'a later version' },
      textOnly: true,
      prompt: '木屋',
      continuationContext: { baseResultId: 'n1', refinementRound: 2 },
    },
  ];
  replaceRecipe({ designMode: 'visual', weather: '雪天' });
  const [plain, words] = stored.map(buildGeneratorGroup);
  // Writing gives back what was read: the second record gets no y, although it had none, and keeps
  // a parameter that this code does not know.
  expect([plain, words].map((node) => node && nodeKind('generator')?.write(node))).toEqual(stored);
  // What a record leaves out is filled from the current recipe, here the weather, but the mode is
  // not: the recipe says "visual" and the node still becomes "space". Otherwise old generators
  // would change their kind with the user's latest choice.
  expect(plain?.vdParams).toMatchObject({ designMode: 'space', weather: '雪天' });
  // Once the node is moved, the record is no longer the stored one: a status is written that it
  // did not have. The unknown parameter and the round of refinement must survive that.
  words?.x(20);
  expect(words && nodeKind('generator')?.write(words)).toMatchObject({
    x: 20,
    status: '点击节点填写提示词',
    params: { from: 'a later version' },
    continuationContext: { refinementRound: 2 },
  });
});

test('of a damaged record, a generator takes over what can be parameters', () => {
  // Each value is broken in its own way. Numbers in strings are converted ("2" to 2), "much" gives
  // way to 85, and -3 is raised to 1. A model that is a number and a constraint that is an object
  // are dropped, while the unknown "later" is kept.
  const damaged = {
    designMode: 'plan',
    model: 5,
    batch: '2',
    strength: 'much',
    concurrency: -3,
    planWallHeight: '2800',
    planConstraint: {},
    styleId: 'warm',
    blocks: { time: '早', people: null },
    later: [1],
  };
  const { vdParams } = buildGeneratorGroup({ id: 'g', type: 'generator', params: damaged });
  expect(vdParams).toMatchObject({ batch: 2, strength: 85, concurrency: 1, planWallHeight: 2800, later: [1] });
  // The scene is mended block by block: the time that was stored stays, while the null and the two
  // missing blocks are filled in.
  expect(vdParams.blocks).toEqual({ time: '早', view: '小区园景', people: '无', light: '自然柔光' });
  expect([vdParams.model, vdParams.planConstraint]).toEqual([undefined, undefined]);
  // Parameters that are no plain record are dropped as a whole. The list is among them because
  // typeof calls it an object as well.
  for (const params of ['words', null, [1]]) {
    expect(buildGeneratorGroup({ id: 'g', type: 'generator', params }).vdParams).toEqual(recipeDefaults());
  }
});

// The parameters go through buildGeneratorGroup first, so a summary also shows what was filled in:
// the empty record is called 奶油风, a style name that comes from the defaults and not from
// generatorSummary.
test.each<[params: object, summary: string]>([
  [{ designMode: 'plan', planStyleId: 'gone' }, '彩平图 · 极简灰白 · 未选模型'],
  [{ designMode: 'visual' }, '视觉平面 · 主体居中 · 未选模型'],
  [{ designMode: 'concept', model: 'a/b' }, '概念 · 剖透视 · a/b'],
  [{}, '奶油风 · 未选模型'],
])('a generator with %o is summed up as %s', (params, summary) => {
  expect(generatorSummary(buildGeneratorGroup({ id: 'g', type: 'generator', params }))).toBe(summary);
});

test('a prompt is shown as far as it fits', () => {
  const shown = (prompt: string) =>
    textToImageSummary(buildGeneratorGroup({ id: 'g', type: 'generator', textOnly: true, prompt }));
  // 22 characters are the most that is shown: exactly 22 stay whole, and 23 are cut to 22 with an
  // ellipsis behind them.
  expect(['', '木'.repeat(22), '木'.repeat(23)].map(shown)).toEqual([
    '文生图 · 未填写提示词 · 未选模型',
    `文生图 · ${'木'.repeat(22)} · 未选模型`,
    `文生图 · ${'木'.repeat(22)}… · 未选模型`,
  ]);
});
