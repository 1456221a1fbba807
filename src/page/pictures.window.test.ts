/*
 * Tests that whatever takes pictures from a source works with the same ones while that source is
 * merged, expanded, undone, stored and copied. The main test builds a source from SOURCES,
 * connects it to all TAKERS, and after each change compares taken() with one fixed expectation and
 * lets hitsCorner() look at the pixels. The shorter tests go through refining results, copying
 * workflows, pasting pictures and work already begun. Nodes go by their ids, which are plain
 * names; copies leads from these to the duplicates, and stays empty until the last step of the
 * main test.
 */
import { beforeEach, expect, test } from 'vitest';
import { structureCameraAssignments } from '../canvas/editing/badges/camera-numbers';
import { duplicateSelection } from '../canvas/editing/copies/duplicate';
import { setSelection } from '../canvas/editing/selection/selection';
import { picturesGiven } from '../canvas/graph/given-pictures';
import { connect, graphStore, newGraphStore, restoreGraphEdges } from '../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../canvas/kinds/groups/collapse';
import { expandCollapsedCard } from '../canvas/kinds/groups/expand';
import { isGroupNode } from '../canvas/kinds/groups/group-node';
import { copySelectedImages, pasteLastCopied } from '../canvas/kinds/image/image-clipboard';
import { afterMutation, refreshCanvas } from '../canvas/stage/after-mutation';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { clearScene } from '../canvas/stage/clearing';
import { redo, undo } from '../canvas/stage/history/history';
import { mediaOutputDataURL } from '../canvas/stage/media/outputs';
import { loadDataURLImage } from '../canvas/stage/media/pictures';
import { colorAt, dataURLOf, photographFile } from '../canvas/stage/media/test-photographs';
import { nodeKind } from '../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../canvas/stage/node-list';
import { selection } from '../canvas/stage/selection';
import { openFreshProject, openTestNodes, putNode } from '../canvas/test-nodes';
import type { NodeRecord } from '../contract/canvas-state';
import { isLayoutNode } from '../deliverables/books/card/layout-node';
import { startBooks } from '../deliverables/books/start-books';
import { softInputSources } from '../deliverables/furnishing/sources';
import { startFurnishing } from '../deliverables/furnishing/start-furnishing';
import { changePlanting, softPlantSourceNode } from '../deliverables/planting/soft-plant-node';
import { startPlanting } from '../deliverables/planting/start-planting';
import { camerasAt, styleInput } from '../generation/cameras';
import { isCompareNode } from '../generation/comparing/compare-node';
import { isGeneratorNode } from '../generation/generator/generator-node';
import { DESIGN_MODE_SPACE } from '../generation/recipes/design-modes';
import { canContinueMark, continueMarkFromResult } from '../generation/results/continue-mark';
import { takeInputs } from '../generation/runs/run-inputs';
import { pictureCount } from '../generation/runs/run-size';
import { startGeneration } from '../generation/start-generation';
import { materialReferenceNodes } from '../materials/panel/material-node';
import { startMaterials } from '../materials/start-materials';
import { changeDrawing } from '../tools/drawing/drawing';
import type { DrawOp } from '../tools/drawing/shapes';
import { takeAreas } from '../tools/inpainting/area-mask';
import { isMarkNode } from '../tools/marking/cameras';
import { markDrawing } from '../tools/marking/mark-tool';
import { startTools } from '../tools/start-tools';
import { isToolNode } from '../tools/tool-node';
import { sourceOf } from '../tools/tool-source';
import type { Drawing } from '../tools/tools';
import { toolOf } from '../tools/tools';

openTestNodes();
startGeneration();
startTools();
startMaterials();
startBooks();
startFurnishing();
startPlanting();

beforeEach(() => {
  // The variable is declared further down, which works because this runs after the whole module
  // has been evaluated. Without the reset, taken() would look for duplicates of the test before,
  // which are not on the fresh canvas.
  copies = new Map();
  openFreshProject();
  newGraphStore();
});

/** Red above, blue below, and a green corner, around which the user has drawn. */
const photograph = async (width = 300, height = 200) =>
  dataURLOf(await photographFile(width, height, { type: 'image/png' }));
/**
 * The corners in an order that goes round: for 0.25 they are (0, 0), (0, 0.25), (0.25, 0.25) and
 * (0.25, 0). The second pair runs the other way, or the outline would cross itself.
 */
const around = (to: number) => [0, to].flatMap((x) => (x ? [to, 0] : [0, to]).map((y) => ({ x, y })));
const CORNER: DrawOp = { type: 'rect', points: around(0.25), on: 'picture' };

const image = async (id: string, more: object = {}): Promise<string> => {
  await putNode({ id, type: 'image', src: await photograph(), ow: 300, oh: 200, ...more });
  return id;
};

/**
 * Results made with this share one run, so cameraIndex is what tells those of one generator apart
 * and gives them their order.
 */
const made = (generatorId: string, cameraIndex = 0) => ({
  generationContext: { version: 1, generatorId, generationRunId: 'run', cameraIndex },
});

/**
 * The kind serves as the id of the card, which is how the tests find it again as inpaint, mark or
 * panorama.
 */
async function tool(toolKind: string, more: object = {}): Promise<string> {
  await image('照片');
  await putNode({ id: toolKind, type: 'tool', toolKind, inlineVersion: 2, y: 900, ...more });
  connect({ from: '照片', to: toolKind, port: 'image' });
  return toolKind;
}

/** Each answers what is connected. */
const SOURCES: Record<string, () => Promise<string>> = {
  照片: () => image('照片'),
  // Turned by a quarter and mirrored, so an area drawn on the picture has to go through the same
  // change as the picture that leaves the canvas, or hitsCorner() fails.
  转过的照片: () => image('照片', { rotation: 90, sx: -1 }),
  async 竖图结果() {
    // Higher than wide, unlike the other pictures, which brings out any mix-up of width and
    // height.
    const results = [await photograph(200, 300)];
    await putNode({ id: '照片', type: 'variant', vdW: 300, vdH: 408, results, cur: 0 });
    return '照片';
  },
  async 合并卡() {
    await image('照片');
    await image('另一张', { x: 2000 });
    // It shows both, and gives none.
    await putNode({ id: '对比', type: 'compare', x: 4000, refId: '照片', genId: '另一张' });
    await merge(['照片', '另一张', '对比']);
    // Merging leaves the new card selected, and its id is read from there.
    return selection()[0]?.vdId ?? '';
  },
  // The tool has made nothing yet, so the merged card is expected to give the photograph that went
  // into it.
  async 和未用的工具合并() {
    await tool('inpaint');
    await merge(['照片', 'inpaint']);
    return selection()[0]?.vdId ?? '';
  },
  async 和文生图合并() {
    await putNode({ id: '文生图', type: 'generator', textOnly: true, x: -900, params: {} });
    await putNode({ id: '照片', type: 'variant', results: [await photograph()], cur: 0, source: '文生图' });
    await merge(['照片', '文生图']);
    return selection()[0]?.vdId ?? '';
  },
  async 生成节点() {
    await putNode({ id: '生成', type: 'generator', x: -900, params: {} });
    // The second one has come first.
    await image('另一张', { y: 900, src: await photograph(240, 160), ...made('生成', 1) });
    // Put on the canvas last but with camera 0, so it is expected first: the pictures of a run go
    // by cameraIndex and not by arrival.
    await image('照片', made('生成'));
    return '生成';
  },
  标记卡: () => tool('mark'),
  async 局部重绘卡() {
    await tool('inpaint');
    // Once a result names the tool as its source, the card gives that result in place of the
    // photograph it works on.
    await image('重绘', { y: 1900, source: 'inpaint', toolKind: 'inpaint' });
    return 'inpaint';
  },
  async 全景卡() {
    await tool('panorama');
    await image('重绘', { y: 1900, source: 'panorama', toolKind: 'panorama-repair' });
    return 'panorama';
  },
};

/**
 * The port is no part of the record that is put on the canvas: the tests split it off and use it
 * for the connection.
 */
const TAKERS: readonly (NodeRecord & { port: string })[] = [
  { id: 'generator', type: 'generator', port: 'structure', params: { batch: 1 } },
  { id: 'repaint', type: 'tool', toolKind: 'inpaint', inlineVersion: 2, port: 'image' },
  { id: 'words', type: 'tool', toolKind: 'reverse', inlineVersion: 2, port: 'image' },
  { id: 'marks', type: 'tool', toolKind: 'mark', inlineVersion: 2, port: 'image' },
  { id: 'compare', type: 'compare', port: 'a' },
  { id: 'book', type: 'layout', port: 'media' },
  { id: 'furnishing', type: 'soft', port: 'image' },
  { id: 'planting', type: 'softplant', port: 'source' },
  { id: 'material', type: 'material', room: '客厅', port: 'reference' },
];

/** The copies of nodes, by the ids of their originals. */
let copies: ReadonlyMap<string, string> = new Map();

/** What each of them works with now, by the names of the pictures. */
function taken() {
  // Turned round, from copy to original, so that what the duplicates work with can be compared
  // with the same expected names as before.
  const names = new Map([...copies].map(([id, copy]) => [copy, id]));
  const nameOf = (node?: { vdId: string }) => node && (names.get(node.vdId) ?? node.vdId);
  const of = (id: string) => nodeById(copies.get(id) ?? id);
  const [generator, furnishing, planting, material] = ['generator', 'furnishing', 'planting', 'material'].map(of);
  const [marks, compare, book] = ['marks', 'compare', 'book'].map(of);
  if (!isGeneratorNode(generator) || !furnishing || !planting || !material) throw new Error('not there');
  if (!isMarkNode(marks) || !isCompareNode(compare) || !isLayoutNode(book)) throw new Error('not there');
  const shownOn = (card?: CanvasNode) => (isToolNode(card) ? nameOf(sourceOf(card)) : undefined);
  const cameras = camerasAt(generator).nodes;
  // The generator has a batch of 1, so two pictures given to it must make a run of two, and each
  // of them must have its number.
  const numbers = structureCameraAssignments();
  return {
    generator: cameras.map(nameOf),
    isNumbered: cameras.every(({ vdId }) => numbers.has(vdId)) && pictureCount(generator) === cameras.length,
    repaint: shownOn(of('repaint')),
    words: shownOn(of('words')),
    marks: marks.vdMarkCameras.map(({ sourceId, ops }) => `${nameOf({ vdId: sourceId })} ${ops.length}`),
    compare: nameOf({ vdId: compare.vdCompare.refId }),
    book: book.vdLayout.items.map(({ sourceNodeId = '' }) => nameOf({ vdId: sourceNodeId })),
    furnishing: softInputSources(furnishing).map(nameOf),
    planting: nameOf(softPlantSourceNode(planting)),
    material: materialReferenceNodes(material).map(nameOf),
  };
}

/** Whether what is repainted is what was drawn around, in the picture as it leaves the canvas. */
async function hitsCorner(): Promise<boolean> {
  const card = nodeById(copies.get('repaint') ?? 'repaint');
  const source = isToolNode(card) && sourceOf(card);
  if (!source) return false;
  const [picture, mask] = await Promise.all(
    [await mediaOutputDataURL(source), await takeAreas(source, [CORNER])()].map(loadDataURLImage),
  );
  // The spots keep clear of the drawn edge: 0.25 falls between 0.2 and 0.35, and its mirror image
  // 0.75 between 0.65 and 0.8. In an unturned picture (0.1, 0.2) must be green with the mask open
  // there, and (0.35, 0.2) neither.
  const spots = [0.1, 0.2, 0.35, 0.5, 0.65, 0.8, 0.9].flatMap((x) =>
    [0.1, 0.2, 0.35, 0.65, 0.8, 0.9].map((y) => [x, y] as const),
  );
  // Picture and mask have to agree at all 42 spots, so a mask that is too large fails just as one
  // that is too small or in the wrong corner.
  return (
    !!picture &&
    !!mask &&
    spots.every(([x, y]) => (colorAt(picture, x, y) === 'g') === (colorAt(mask, x, y) === 'none'))
  );
}

/**
 * The selection has to be set first, since that is what gets merged. Ids that are not on the
 * canvas are passed over.
 */
async function merge(ids: readonly string[]): Promise<void> {
  setSelection(ids.flatMap((id) => nodeById(id) ?? []));
  toggleCollapseSelection();
}

async function expand(): Promise<void> {
  // The list is made before the first card opens, so a card that came out of another one would not
  // be opened in turn.
  for (const card of canvasNodes().filter(isGroupNode)) await expandCollapsedCard(card);
}

/** As after a restart: nothing is left but what is stored. */
async function reopen(): Promise<void> {
  // Written while the nodes are still there, and cloned so that nothing that happens to them in
  // clearing reaches the records.
  const records = canvasNodes().map((node) => structuredClone(nodeKind(node.vdType)?.write(node)));
  const edges = graphStore().serialize();
  clearScene();
  newGraphStore();
  // One after another, in the order they had on the canvas, and before the edges that lead between
  // them.
  for (const record of records) if (record) await nodeKind(record.type)?.build(record, { deferMedia: true });
  restoreGraphEdges(edges);
  refreshCanvas();
}

test('a generator that is merged still refines what it has made, by all that it works with', async () => {
  await putNode({ id: '生成', type: 'generator', x: -900, params: {} });
  const [room, style, result] = [
    await image('房间'),
    await image('风格', { y: 900 }),
    await image('照片', made('生成')),
  ];
  connect({ from: room, to: '生成', port: 'structure' });
  connect({ from: style, to: '生成', port: 'style' });
  connect({ from: '生成', to: result, port: 'source', role: 'result' });
  // The result stays outside, so the way back from it to its generator, and on to the style, leads
  // into the merged card.
  await merge(['生成', style]);
  const node = nodeById(result);
  expect(canContinueMark(node)).toBe(true);
  const branch = node && (await continueMarkFromResult(node));
  await expand();
  // The branch has to work with the same style, and the old generator must have kept its one style
  // input after it came out of the card.
  expect([branch?.generator && styleInput(branch.generator)?.vdId, graphStore().inputCount('生成', 'style')]).toEqual([
    style,
    1,
  ]);
});

test('a result is refined with those of its run, also while they are merged', async () => {
  await putNode({ id: '生成', type: 'generator', x: -900, params: {} });
  const other = { y: 900, src: await photograph(240, 160), ...made('生成', 1) };
  const results = [await image('照片', made('生成')), await image('另一张', other)];
  for (const to of results) connect({ from: '生成', to, port: 'source', role: 'result' });
  const branch = await continueMarkFromResult(nodeById('照片') as CanvasNode);
  // Reads the inputs anew at each call, so the second reading shows what the same branch goes by
  // once its pictures are merged. The refined result is the base itself, which is why the siblings
  // are 另一张 alone.
  const goesBy = () => {
    if (!branch) return [];
    const { base, siblingIds } = takeInputs(branch.generator, branch.generator.vdParams, DESIGN_MODE_SPACE);
    return [base?.generatorId, siblingIds];
  };
  expect(goesBy()).toEqual(['生成', ['另一张']]);
  await merge(results);
  expect(goesBy()).toEqual(['生成', ['另一张']]);
});

/** The copies of these nodes, in their order. */
async function duplicate(ids: readonly string[]): Promise<string[]> {
  setSelection(ids.flatMap((id) => nodeById(id) ?? []));
  await duplicateSelection();
  return selection().map(({ vdId }) => vdId);
}

const inputsOf = (id = '') => [...graphStore().edges.values()].filter(({ to }) => to === id).map(({ from }) => from);

test('a copied workflow waits for pictures of its own, and takes no old ones beside them', async () => {
  await SOURCES.生成节点?.();
  await putNode({ id: 'mark', type: 'tool', toolKind: 'mark', inlineVersion: 2 });
  await putNode({ id: '下一个', type: 'generator', x: 900, params: {} });
  connect({ from: '生成', to: 'mark', port: 'image' });
  connect({ from: 'mark', to: '下一个', port: 'structure' });
  afterMutation();
  const camerasOf = (id = '') => camerasAt(nodeById(id) as CanvasNode).nodes.length;
  expect(camerasOf('下一个')).toBe(2);
  const [maker, mark, next] = await duplicate(['生成', 'mark', '下一个']);
  // Copied together, the duplicates are connected with one another and not with the originals. The
  // new generator has made nothing yet, so the two cameras of the original become none.
  expect([inputsOf(mark), inputsOf(next), camerasOf(next)]).toEqual([[maker], [mark], 0]);
  // Alone, it goes on with what it is for.
  const [alone] = await duplicate(['mark']);
  // The generator was not copied along, so this copy is connected straight to the two pictures
  // that its original got through it, in the order of their cameras.
  expect(inputsOf(alone)).toEqual(['照片', '另一张']);
});

test('a tool that comes out of a copied card works on what it is connected with next', async () => {
  await tool('inpaint');
  await image('另一张', { x: -2000 });
  await putNode({ id: '下一个', type: 'generator', x: 900, params: {} });
  connect({ from: 'inpaint', to: '下一个', port: 'structure' });
  // The photograph that the tool works on stays outside the card. The tool in the copy must not
  // hold on to it once 另一张 is connected.
  await merge(['inpaint', '下一个']);
  await duplicate(selection().map(({ vdId }) => vdId));
  const [copy] = selection();
  if (isGroupNode(copy)) await expandCollapsedCard(copy);
  const repaint = selection().find(isToolNode);
  connect({ from: '另一张', to: repaint?.vdId, port: 'image' });
  expect(repaint && sourceOf(repaint)?.vdId).toBe('另一张');
});

test('a pasted picture is no newer than what it was copied from', async () => {
  await tool('inpaint');
  const ids = ['n1767225600000abcd', 'n1767225700000abcd'];
  for (const [place, id] of ids.entries()) {
    await image(id, { x: 900 * place, src: await photograph(240 + place), source: 'inpaint', toolKind: 'inpaint' });
  }
  const given = () => picturesGiven(nodeById('inpaint')).map(({ vdId }) => vdId);
  // Of its two results the tool gives the later one alone.
  expect(given()).toEqual(ids.slice(1));
  for (const id of ids) {
    setSelection([nodeById(id) as CanvasNode]);
    await copySelectedImages();
    await pasteLastCopied();
  }
  // The six are the photograph, the tool, two results and two pasted copies. Though the copies
  // were added last, the tool must go on giving the second result.
  expect([canvasNodes().length, given()]).toEqual([6, ids.slice(1)]);
});

const [PHOTO, BOTH, REPAINTED] = [['照片'], ['照片', '另一张'], ['重绘']];

test.each([
  ['照片', PHOTO],
  ['转过的照片', PHOTO],
  ['竖图结果', PHOTO],
  ['合并卡', BOTH],
  ['和未用的工具合并', PHOTO],
  ['和文生图合并', PHOTO],
  ['生成节点', BOTH],
  ['标记卡', PHOTO],
  ['局部重绘卡', REPAINTED],
  ['全景卡', REPAINTED],
])('all that take pictures work with the same ones of a source, whatever becomes of it: %s', async (name, pictures) => {
  const source = (await SOURCES[name]?.()) ?? '';
  for (const [place, { port, ...record }] of TAKERS.entries()) {
    await putNode({ x: 3000, y: place * 900, ...record });
    connect({ from: source, to: record.id, port });
  }
  afterMutation();
  const [first] = pictures;
  // What is marked for others is seen by those that look, and not by those that repaint.
  const [seen, all] = name === '标记卡' ? ['mark', ['mark']] : [first, pictures];
  // Settled before any change is made, and the same for every step. With two pictures, marks reads
  // 照片 1 and 另一张 0, because the one area drawn below lies on the first picture.
  const expected = {
    generator: pictures,
    isNumbered: true,
    repaint: first,
    words: seen,
    marks: all.map((id, place) => `${id} ${place ? 0 : 1}`),
    compare: seen,
    book: all,
    furnishing: pictures,
    planting: first,
    material: pictures,
  };
  // The step is part of both compared values, so that a failure tells after which change it came.
  const holds = async (when: string) => {
    expect({ when, ...taken() }).toEqual({ when, ...expected });
    expect([when, await hitsCorner()]).toEqual([when, true]);
  };
  const marks = nodeById('marks');
  if (isMarkNode(marks)) changeDrawing(marks, markDrawing, () => [CORNER]);
  await holds('连接后');
  // Whatever is no taker belongs to the source. If it holds a merged card, the change to be tested
  // is expanding, otherwise it is merging.
  const givers = canvasNodes().filter(({ vdId }) => !TAKERS.some(({ id }) => id === vdId));
  if (givers.some(isGroupNode)) await expand();
  else {
    // A source can be a single card, so another picture is merged with it. No taker was connected
    // with that one, so it must not turn up in what they work with.
    await merge([...givers.map(({ vdId }) => vdId), await image('旁边', { x: -3000 })]);
    expect(canvasNodes().filter(isGroupNode)).toHaveLength(1);
  }
  await holds('合并或展开后');
  await undo();
  await holds('撤销后');
  await redo();
  // After the redo the source is either expanded already, and this does nothing, or merged, and
  // this opens it. Both kinds go on from single nodes.
  await expand();
  await holds('再展开后');
  await reopen();
  await holds('重新打开后');
  const originals = canvasNodes();
  setSelection(originals);
  await duplicateSelection();
  // Relies on the duplicates being selected in the order of their originals. From here on taken()
  // and hitsCorner() look at the copies.
  copies = new Map(originals.map(({ vdId }, place) => [vdId, selection()[place]?.vdId ?? '']));
  await holds('在副本中');
});

test('what was begun on one picture of a run stays on it while the others come', async () => {
  await putNode({ id: '生成', type: 'generator', x: -900, params: {} });
  // The picture of camera 1 is there alone at first, so it is the one that all three takers start
  // with.
  await image('另一张', { y: 900, src: await photograph(240, 160), ...made('生成', 1) });
  for (const { port, ...taker } of TAKERS.filter(({ id }) => ['repaint', 'words', 'planting'].includes(id))) {
    await putNode({ ...taker, x: 3000, y: 0 });
    connect({ from: '生成', to: taker.id, port });
  }
  const cards = () => ['repaint', 'words', 'planting'].flatMap((id) => nodeById(id) ?? []);
  const [repaint] = cards();
  if (!isToolNode(repaint)) throw new Error('it repaints');
  changeDrawing(repaint, toolOf('inpaint')?.drawing as Drawing, () => [CORNER]);
  // A change that alters nothing is enough for the planting to stay with its picture.
  changePlanting('planting', (now) => now);
  await image('照片', made('生成'));
  const shown = cards().map((card) => (isToolNode(card) ? sourceOf(card) : softPlantSourceNode(card))?.vdId);
  // Nothing was begun on words, so it goes over to the picture of camera 0 when that arrives,
  // while the two that were worked on stay with camera 1.
  expect(shown).toEqual(['另一张', '照片', '另一张']);
});
