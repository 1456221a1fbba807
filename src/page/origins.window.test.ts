/*
 * Checks that the parts of the program that ask where a picture comes from agree on its style,
 * room, caption and mode. The table `KINDS` makes a picture in each of many ways, and `answersFor`
 * collects what the askers say of it; the same answers are expected after reopening, deleting
 * tools, merging and expanding. The later tests apply the same origins to plans from sentences and
 * to captions in books. Services are replaced by answers that draw small pictures, and `madeBy`
 * finds the picture that each piece of work adds to the canvas.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deleteNodes } from '../canvas/editing/history/deletion';
import { select, setSelection } from '../canvas/editing/selection/selection';
import { graphStore, newGraphStore, restoreGraphEdges } from '../canvas/graph/open-graph';
import { newestResults } from '../canvas/graph/results';
import { toggleCollapseSelection } from '../canvas/kinds/groups/collapse';
import { expandCollapsedCard } from '../canvas/kinds/groups/expand';
import { groupsOnCanvas } from '../canvas/kinds/groups/group-node';
import { copySelectedImages, pasteLastCopied } from '../canvas/kinds/image/image-clipboard';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { clearScene } from '../canvas/stage/clearing';
import { loadImageElement } from '../canvas/stage/media/pictures';
import { presentNode } from '../canvas/stage/merged-nodes';
import { nodeKind } from '../canvas/stage/node-kinds';
import { canvasNodes } from '../canvas/stage/node-list';
import { requireProject } from '../canvas/stage/project-scope';
import { openFreshProject, openProject, putNode } from '../canvas/test-nodes';
import type { ServiceCall } from '../contract/services';
import { clearPictures, followSelected, nodeInfo } from '../copilot/context/image-context';
import { type Request, readSentence } from '../copilot/intents/read-request';
import { detectPlan } from '../copilot/plans/detect-plan';
import { lastMadeWith } from '../copilot/plans/last-made';
import { bookOf } from '../deliverables/books/card/connected-items';
import { captionOf, captionsOf, withCurrentItems } from '../deliverables/books/config/items';
import type { LayoutItem } from '../deliverables/books/config/layout-config';
import { layoutPageCopy } from '../deliverables/books/plan/page-copy';
import { layoutMediaPages } from '../deliverables/books/plan/page-plan';
import { pageQuestion } from '../deliverables/copywriting/questions';
import { runSoftPlant } from '../deliverables/planting/run-planting';
import { LEFT, openTestPlanting, SOFA } from '../deliverables/planting/test-planting';
import { runGenerate } from '../generation/drawer/runs/run-generate';
import { createGeneratorNode } from '../generation/generator/create-generator';
import { wholeRecipe } from '../generation/recipes/recipe';
import { runGeneratorNode } from '../generation/runs/run-generator';
import { startGeneration } from '../generation/start-generation';
import { putPhotograph } from '../generation/test-photographs';
import { runHdUpscale } from '../generation/upscaling/run-upscale';
import { promoteCard } from '../generation/variants/promote';
import { isVariantNode } from '../generation/variants/variant-node';
import { saveConfig } from '../providers/engine-configs';
import { runCommand } from '../shell/keys/commands';
import { createToolNode } from '../tools/create-tool';
import { runInlineUpscale } from '../tools/enlarging/run-enlarging';
import { isInpaintNode } from '../tools/inpainting/inpaint-card';
import { runInlineInpaint } from '../tools/inpainting/run-inpaint';
import { addMarkedCopy } from '../tools/marking/editor/marked-copy';
import { sentIn } from '../tools/masked-edit/test-pictures';
import { startTools } from '../tools/start-tools';

const { answers, engine } = openTestPlanting();
startGeneration();
startTools();

const SIZE = { width: 600, height: 400 };
const ENGINE = { engineId: 'custom', model: 'flux-pro', batch: 1 };

// An engine of `openTestEngine` gets its usual fate back before each test, so this one is set in a
// hook as well and not once for the file.
beforeEach(() => {
  newGraphStore();
  saveConfig('topaz302', { apiKey: 'any' });
  engine.usual = async (call: ServiceCall) => {
    const [sent] = sentIn(call).pictures;
    // The answer is as large as the first picture sent, or 600 × 400 when none was sent, as with a
    // rendering from words alone.
    const size = sent ? await loadImageElement(sent) : SIZE;
    return {
      ok: true,
      reply: { status: 200, type: 'image/png', text: '', pictures: [{ address: rendering(size), size: null }] },
    };
  };
  // The picture's own data serves as its file name, so two different pictures do not share a name.
  // The size told is 600 × 400 whatever was written.
  answers['img:write'] = ({ dataURL }: { dataURL: string }) => ({
    ok: true,
    name: dataURL,
    w: SIZE.width,
    h: SIZE.height,
  });
  // Twice the width and height of `SIZE`.
  answers['topaz302:upscale'] = () => ({ ok: true, dataURL: rendering({ width: 1200, height: 800 }), taskId: '1' });
  answers['clipboard:writeImage'] = () => ({ ok: true, mark: '' });
  answers['img:copy'] = ({ sourceName }: { sourceName: string }) => ({ ok: true, name: sourceName });
});

/**
 * Shared by `rendering` and `photograph` and not set back between tests, so that pictures made one
 * after the other differ.
 */
let number = 0;

/** A dark piece of furniture before a light wall. */
function rendering({ width, height }: { width: number; height: number }): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no canvas');
  number += 1;
  context.fillStyle = '#f4f2ee';
  context.fillRect(0, 0, width, height);
  // The red part tells pictures apart: number 7 gives rgb(107, 0, 0). The shades repeat after 100
  // steps.
  context.fillStyle = `rgb(${100 + (number % 100)}, 0, 0)`;
  context.fillRect(width / 3, height / 3, width / 3, height / 3);
  return canvas.toDataURL();
}

/** Does this, and answers the picture that has come by it. */
async function madeBy(work: () => unknown): Promise<CanvasNode> {
  // The nodes are noted before the work starts, since the new picture is known only by not being
  // among them. Two calls at the same time could therefore take each other's picture.
  const before = new Set(canvasNodes());
  // Cards that come along, such as generators, have other types and are passed over. Of several
  // new pictures the first in the canvas's order is answered.
  const made = () => canvasNodes().find((node) => !before.has(node) && /image|variant/.test(node.vdType));
  await work();
  // The picture may come after the work has ended. Work that makes none, such as promoting a card
  // that is no variant, fails here after ten seconds.
  await vi.waitFor(() => expect(made()).toBeDefined(), { timeout: 10_000 });
  return made() as CanvasNode;
}

const photograph = (id: string, label: string) => {
  number += 1;
  // Counting from 100 000 keeps the colour at six digits: number 1 gives #100001.
  return putPhotograph({ id, label }, `#${100_000 + number}`, SIZE);
};

async function render(source: CanvasNode, params: object): Promise<CanvasNode> {
  // The params given come last, so they win over those of `ENGINE`.
  const generator = createGeneratorNode(source, null, { ...ENGINE, ...params }, { sources: [source] });
  return madeBy(() => runGeneratorNode(generator));
}

const wabi = { styleId: 'wabi', styleName: '侘寂', constraint: '保留壁炉' };
const rendered = async () => render(await photograph('照片', '客厅'), wabi);

/**
 * The same photograph and style as `rendered`, but by way of a recipe and without a generator made
 * here. 正稿 starts from this one because promoting needs a variant card.
 */
const byRecipe = async () => {
  const image = await photograph('照片', '客厅');
  return madeBy(() => runGenerate([image], wholeRecipe({ ...ENGINE, ...wabi })));
};

/**
 * The corners (0.1, 0.6), (0.1, 0.9), (0.4, 0.6) and (0.4, 0.9).
 */
const DRAWN = [0.1, 0.4].flatMap((x) => [0.6, 0.9].map((y) => ({ x, y })));

async function repainted(source: CanvasNode): Promise<CanvasNode> {
  const card = createToolNode('inpaint', source);
  if (!isInpaintNode(card)) throw new Error('it repaints');
  // The card gets its rectangle directly, in place of a user who draws it.
  card.vdInlineOps = [{ type: 'rect', points: DRAWN, on: 'picture' }];
  return madeBy(() => runInlineInpaint(card, '换成绿植'));
}

async function planted(source: CanvasNode): Promise<CanvasNode> {
  const items = [{ id: 'a', name: '沙发', box: LEFT, productThumb: SOFA }];
  const card = await putNode({ id: '植入', type: 'softplant', x: 5000, softPlant: { engine: 'custom', items } });
  // Nothing in the card's record names the picture, so this edge is what ties the two together.
  restoreGraphEdges([{ id: 'to plant', from: source.vdId, to: card.vdId, port: 'source', role: 'flow' }]);
  return madeBy(() => runSoftPlant(card as never));
}

function pasted(source: CanvasNode, project?: string): Promise<CanvasNode> {
  return madeBy(async () => {
    select(source);
    // Copying has to come before the canvas is cleared, because it takes the selected node, which
    // goes with the old project.
    await copySelectedImages();
    if (project) {
      clearScene();
      openProject(project);
    }
    await pasteLastCopied();
  });
}

/**
 * What a plain rendering of the living room answers. Entries of `KINDS` state in `is` only where
 * they differ, so a wrong value here fails many of them at once.
 */
const OWN = { style: '侘寂', keeps: '保留壁炉', room: '客厅', caption: '客厅', mode: 'space' };

const KINDS: Record<string, { make(): Promise<CanvasNode>; is?: Partial<typeof OWN> }> = {
  照片: {
    async make() {
      await rendered();
      // The photograph itself is asked here, not the rendering: it answers with the style that was
      // last made of it.
      return presentNode('照片') as CanvasNode;
    },
  },
  效果图: { make: rendered },
  改过名的效果图: {
    make: async () => Object.assign(await rendered(), { vdLabel: '从餐厅看过去' }),
    is: { caption: '从餐厅看过去' },
  },
  配方生成: { make: byRecipe },
  文生图: {
    // The params carry the constraint, and still `keeps` is expected to be empty, as are room and
    // caption: there is no photograph that they could be about.
    async make() {
      const params = { ...ENGINE, ...wabi };
      const generator = await putNode({ id: '文', type: 'generator', textOnly: true, prompt: '木屋', params });
      return madeBy(() => runGeneratorNode(generator as never));
    },
    is: { keeps: '', room: '', caption: '' },
  },
  视觉平面: {
    // `wabi` is left out, so nothing was to be kept. The photograph's name 花瓶 is no room, and the
    // caption comes from the style instead.
    make: async () =>
      render(await photograph('照片', '花瓶'), {
        designMode: 'visual',
        styleId: 'visual-poster',
        styleName: '艺术海报',
      }),
    is: { style: '艺术海报', keeps: '', room: '', caption: '艺术海报 · 1', mode: 'visual' },
  },
  概念效果图: {
    // The picture was made in the mode 'concept', yet a generator created from it is expected to
    // start in 'space', as `OWN` has it.
    make: async () => render(await photograph('照片', '客厅'), { ...wabi, designMode: 'concept' }),
    // What was wished for a free view does not hold for the room.
    is: { keeps: '', caption: '概念效果图' },
  },
  正稿: {
    async make() {
      const card = await byRecipe();
      return madeBy(() => isVariantNode(card) && promoteCard(card));
    },
  },
  高清放大: {
    async make() {
      const source = await rendered();
      return madeBy(() => runHdUpscale([source], '2k', () => {}, { engineId: 'topaz302' }));
    },
  },
  本地放大: {
    async make() {
      const card = createToolNode('upscale-local', await rendered());
      return madeBy(() => runInlineUpscale(card, 2));
    },
  },
  局部重绘: { make: async () => repainted(await rendered()) },
  软装植入: { make: async () => planted(await rendered()) },
  去背景: {
    async make() {
      // The command is given no picture and works on the selection.
      select(await rendered());
      return madeBy(() => runCommand('removebg'));
    },
  },
  标记图: {
    async make() {
      const source = await rendered();
      const scope = requireProject();
      if (!scope) throw new Error('no project');
      // Stands in for reading the source's file. The list of marks is empty, since only the origin
      // of the copy matters here.
      const read = async () => rendering(SIZE);
      return madeBy(() => addMarkedCopy({ scope, source, read, previewHeight: 0 }, []));
    },
  },
  复制: { make: async () => pasted(await rendered()) },
  '局部重绘，再植入，再放大': {
    async make() {
      // Three steps lie between the result and the first rendering, and the answers of `OWN` have
      // to come through each of them.
      const source = await planted(await repainted(await rendered()));
      return madeBy(() => runHdUpscale([source], '2k', () => {}, { engineId: 'topaz302' }));
    },
  },
  早先的正稿: {
    // Nothing of it tells how it was made: it is like the other room, without what was to be kept there.
    make: () => photograph('早先', '侘寂 · 正稿'),
    is: { style: '新中式', keeps: '', room: '', caption: '' },
  },
  // Neither its photograph nor its room is there.
  来自别的项目的放大图: {
    // `KINDS` is read only when the test runs, and is complete by then. Style and constraint are
    // still expected after the paste, so they have to travel with the picture; the caption came
    // from the photograph and is lost.
    make: async () => pasted(await (KINDS.高清放大 as (typeof KINDS)[string]).make(), '公寓'),
    is: { room: '', caption: '' },
  },
  来自别的项目的视觉平面: {
    // Here the caption stays, because it was built from the style and not from a photograph's
    // name.
    make: async () => pasted(await (KINDS.视觉平面 as (typeof KINDS)[string]).make(), '公寓'),
    is: { style: '艺术海报', keeps: '', room: '', caption: '艺术海报 · 1', mode: 'visual' },
  },
};

/** What each says who asks for a picture. */
function answersFor(id: string): typeof OWN {
  // Also finds a picture that is merged into a group, which the later steps of the test need.
  const node = presentNode(id);
  if (!node) throw new Error(`${id} has gone`);
  const { styleName = '', constraint = '' } = lastMadeWith([id]) ?? {};
  const book = bookOf([node]);
  // A generator is created only to see which mode it would start in. It is deleted at once, or it
  // would be written, merged and counted along with the other nodes.
  const generator = createGeneratorNode(node, null, {}, { sources: [], allowEmpty: true });
  const mode = generator.vdParams.designMode;
  deleteNodes(new Set([generator.vdId]));
  const [caption = ''] = captionsOf(book.items).values();
  // Checked in one direction only: a visual picture needs a visual book, while for other modes the
  // book is compared with itself. The marked poster further down has 'space' for the generator and
  // 'visual' for the book.
  expect(book.designMode).toBe(mode === 'visual' ? 'visual' : book.designMode);
  return { style: styleName, keeps: constraint, room: nodeInfo(node)?.room ?? '', caption, mode };
}

async function openAnew(): Promise<void> {
  // Nodes and edges are written down before the fresh project replaces them.
  const records = canvasNodes().flatMap((node) => nodeKind(node.vdType)?.write(node) ?? []);
  const edges = graphStore().serialize();
  openFreshProject();
  newGraphStore();
  // The detour through JSON leaves what a file could hold: undefined members and shared objects do
  // not survive it. The nodes come before the edges that join them.
  for (const record of JSON.parse(JSON.stringify(records))) await putNode(record);
  restoreGraphEdges(edges);
}

test.each(Object.entries(KINDS))(
  'all who ask what a picture is hear the same of it, whatever becomes of it: %s',
  async (_, kind) => {
    // Only the id is kept, since reopening builds new nodes and the old ones are no longer on the
    // canvas.
    const { vdId: id } = await kind.make();
    // The room rendered next gives 早先的正稿 its expected 新中式, as that picture knows no style of its
    // own. The constraint 保留书架 must turn up in no answer.
    const expected = { ...OWN, ...kind.is };
    // Another room, rendered since.
    await render(await photograph('别处', '主卧'), { styleId: 'neoch', styleName: '新中式', constraint: '保留书架' });
    expect(answersFor(id)).toEqual(expected);
    await openAnew();
    expect(answersFor(id)).toEqual(expected);
    // The cards that did the work go, so the answers may not depend on them. Generators match
    // neither word and stay.
    deleteNodes(new Set(canvasNodes().flatMap(({ vdId, vdType }) => (/tool|softplant/.test(vdType) ? vdId : []))));
    expect(answersFor(id)).toEqual(expected);
    setSelection(canvasNodes(), true);
    toggleCollapseSelection();
    // Shows that merging has really taken the node off the stage, while `presentNode` still finds
    // it.
    expect(presentNode(id)?.getStage()).toBeNull();
    expect(answersFor(id)).toEqual(expected);
    for (const group of groupsOnCanvas()) await expandCollapsedCard(group);
    expect(answersFor(id)).toEqual(expected);
  },
);

test('marks on graphic design change the picture, and a book of it is still one of graphic design', async () => {
  const poster = await putPhotograph({ id: '海报', generationContext: { designMode: 'visual' } });
  const card = createToolNode('mark', poster);
  // The generator is asked about the marked card and the book about the same card, and their modes
  // may differ.
  expect([createGeneratorNode(card).vdParams.designMode, bookOf([card]).designMode]).toEqual(['space', 'visual']);
});

function requestIn(said: string): Request {
  const { request } = readSentence(said);
  if (!request) throw new Error(`${said} orders nothing`);
  return request;
}

// The mode is 'plan', a drawing. Both the weather and the note that it was chosen have to come
// back, not only the first.
test('a fine day that was chosen for a drawing stays chosen for what is made after it', async () => {
  const fine = { weather: '晴天', weatherChosen: true };
  const drawn = await render(await photograph('照片', '客厅'), { ...wabi, ...fine, designMode: 'plan' });
  expect(lastMadeWith([drawn.vdId])).toMatchObject(fine);
});

test('渲染全部 is of the photographs, each once, whatever was made of them', async () => {
  const source = await rendered();
  // The one photograph that `rendered` has put on the canvas. What follows adds a variant and its
  // promotion, a visual, enlargements and a pasted copy, none of which may count as a further
  // photograph.
  const photo = presentNode('照片') as CanvasNode;
  const others = [await photograph('主卧', '主卧'), await photograph('厨房', '微信图片_20260614101122(1)')];
  const card = await madeBy(() => runGenerate([photo as never], wholeRecipe({ ...ENGINE, ...wabi })));
  await madeBy(() => isVariantNode(card) && promoteCard(card));
  await render(photo, { designMode: 'visual' });
  // Enlargements of the rendering and of the photograph itself, each by the service and locally:
  // four pictures more.
  for (const picture of [source, photo]) {
    await madeBy(() => runHdUpscale([picture], '2k', () => {}, { engineId: 'topaz302' }));
    await madeBy(() => runInlineUpscale(createToolNode('upscale-local', picture), 2));
  }
  await pasted(photo);
  // Nothing is selected and no pictures are handed over, so the sentence has to find them on the
  // whole canvas.
  setSelection([]);
  const detected = await detectPlan(requestIn('渲染全部'), []);
  expect('plan' in detected && detected.plan.pictures.map(({ id }) => id)).toEqual([
    '照片',
    ...others.map(({ vdId }) => vdId),
  ]);
});

// The number picks the expected pictures: 1 means the first room, 2 the two bedrooms after it, and
// null that no plan comes of it, as there is no kitchen.
test.each([
  ['把客厅放大到4K', 1],
  ['卧室都渲一下', 2],
  ['渲染厨房', null],
])('results are of the rooms that their photographs are called by: %s', async (said, place) => {
  const names = ['客厅', '主卧', '次卧 01'];
  const photographs = await Promise.all(names.map((name) => photograph(name, name)));
  const results: CanvasNode[] = [];
  // One after the other, because `madeBy` takes whatever picture is new.
  for (const each of photographs) results.push(await render(each, wabi));
  const of = (nodes: CanvasNode[]) => (place === 1 ? nodes.slice(0, 1) : nodes.slice(1)).map(({ vdId }) => vdId);
  // With results alone selected, they are meant in either case. With photographs selected too, a
  // sentence with 渲 means the photographs and one about enlarging means the results.
  for (const [selected, meant] of [
    [results, results],
    // Who names a room with both at hand means one of them.
    [[...photographs, ...results], said.includes('渲') ? photographs : results],
  ] as const) {
    setSelection(selected, true);
    // Empties what the round before has left, so that only the present selection is taken up.
    clearPictures();
    followSelected();
    const detected = await detectPlan(requestIn(said), []);
    // For null the right side stays null, and `of` is not called.
    expect('plan' in detected ? detected.plan.pictures.map(({ id }) => id) : null).toEqual(place && of([...meant]));
  }
});

test('a client can compare two styles of a room that has no name', async () => {
  const camera = await photograph('照片', 'IMG_2043');
  const results = [await render(camera, wabi), await render(camera, { styleId: 'cream', styleName: '奶油风' })];
  const captions = (...nodes: CanvasNode[]) => [...captionsOf(bookOf(nodes).items).values()];
  // The photograph's name is that of a camera file, so it gets no caption, and the two styles tell
  // the results apart.
  expect(captions(camera, ...results)).toEqual(['', '侘寂', '奶油风']);
  // With one result there is nothing to compare, and the style is left out.
  expect(captions(camera, ...results.slice(1))).toEqual(['', '']);
  // Beside rooms that are called by their names, a style would read as one.
  const bedroom = await render(await photograph('别处', '01-主卧'), wabi);
  // 主卧 is found in 01-主卧, and beside it the two results go without a caption.
  expect(captions(bedroom, ...results)).toEqual(['主卧', '', '']);
});

test('renderings are called in a book as before when whoever tidies up deletes what they were made from', async () => {
  const names = ['客厅', '01 主卧', '毛坯厨房'];
  const cameras: CanvasNode[] = [];
  for (const [place, name] of names.entries()) cameras.push(await photograph(`照片 ${place}`, name));
  const results: CanvasNode[] = [];
  for (const camera of cameras) results.push(await render(camera, wabi));
  const [first, second] = results as [CanvasNode, CanvasNode];
  const large = await madeBy(() => runHdUpscale([first], '2k', () => {}, { engineId: 'topaz302' }));
  const card = await madeBy(() => runGenerate([cameras[0] as never], wholeRecipe({ ...ENGINE, ...wabi })));
  const changed = await repainted(first);
  const book = bookOf([...results, large, card, changed]);
  // The items are brought up to date at each call, so the same book can be asked again after nodes
  // were deleted or renamed.
  const captions = (of = book) => withCurrentItems(of).items.map(captionOf);
  // In the order of the book: 01 主卧 loses its number, 毛坯厨房 gives no caption, and the last three
  // were made from the first room.
  const called = ['客厅', '主卧', '', '客厅', '客厅', '客厅'];
  expect(captions()).toEqual(called);
  // The photographs go first and then the rendering that `large` and `changed` were made from,
  // with a check after each.
  for (const gone of [...cameras, first]) {
    deleteNodes(new Set([gone.vdId]));
    expect(captions()).toEqual(called);
  }
  // Earlier versions have noted there what the rendering itself is called.
  const items = book.items.map((item) => ({
    ...item,
    label: presentNode(item.sourceNodeId)?.vdLabel ?? '侘寂 · 机位 1',
    photograph: undefined,
  }));
  // Without the noted photograph, and with the photographs deleted, these five have no name left
  // to show. The first item is not compared.
  expect(captions({ ...book, items }).slice(1)).toEqual(['', '', '', '', '']);
  // Who gives one a name, or a room, means that.
  second.vdLabel = '主卧夜景';
  for (const each of [large, changed]) each.vdRoom = '起居室';
  // The second goes by its new label. The enlargement and the repainted picture follow their new
  // room, while the variant between them keeps 客厅.
  expect(captions()).toEqual(['客厅', '主卧夜景', '', '起居室', '客厅', '起居室']);
});

const FILES = ['客厅', '01 主卧', '毛坯厨房', 'IMG_2041', '微信图片_20260614101122', '10 书房'];

// Each row gives the rooms set on the photographs, the captions expected and the titles of the two
// pages. Without rooms the file names have to do, and camera names yield nothing. With rooms, 客厅
// occurs three times and is numbered 机位 1 to 3, while rooms that occur once get no number.
test.each([
  ['in no rooms', FILES.map(() => ''), ['客厅', '主卧', '', '', '', '10 书房'], ['空间叙事', '空间叙事']],
  [
    'in rooms, of which one was rendered from three angles',
    ['客厅', '客厅', '客厅', '书房', '主卧', '厨房'],
    ['客厅 · 机位 1', '客厅 · 机位 2', '客厅 · 机位 3', '书房', '主卧', '厨房'],
    ['客厅 / 书房', '主卧 / 厨房'],
  ],
])('a client reads of rooms, and not of styles, cameras and files: %s', async (_, rooms, captions, titles) => {
  const cameras: CanvasNode[] = [];
  for (const [place, name] of FILES.entries()) {
    const camera = await photograph(`${place}`, name);
    camera.vdRoom = rooms[place] ?? '';
    cameras.push(camera);
  }
  const results: CanvasNode[] = [];
  // Two generators, with four sources and with two, so numbers and captions have to hold across
  // runs.
  for (const sources of [cameras.slice(0, 4), cameras.slice(4)]) {
    const generator = createGeneratorNode(sources[0], null, { ...ENGINE, ...wabi }, { sources });
    await runGeneratorNode(generator);
    // A run makes several pictures here, so they are read from the generator and not through
    // `madeBy`, which answers one.
    results.push(...newestResults(generator));
  }
  const book = withCurrentItems(bookOf(results));
  expect([...captionsOf(book.items).values()]).toEqual(captions);
  // A title names a room once, however many angles the page shows: three of 客厅 and one 书房 give 客厅
  // / 书房.
  expect(layoutMediaPages(book).map((page) => layoutPageCopy(book, page).title)).toEqual(titles);
  // A model that writes the words of a page is told of these, too.
  const asked = pageQuestion(book, { page: 1, pages: 2 }, [{ url: '', item: book.items[0] as LayoutItem }]);
  // Holds for both rows: the question names room, style and camera, although the captions leave
  // the style out.
  expect(JSON.stringify(asked)).toContain('机位：客厅 · 侘寂 · 机位 1');
});
