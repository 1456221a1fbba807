/*
 * Tests books on a real canvas in a browser, from their making out of selected nodes to their
 * pages, words, copies and undo steps. Nodes are put down with short ids that are often their
 * labels too, so the content of a book can be read as a string such as 甲乙丙. Most tests change the
 * canvas through edges, deletions or generator results and then look at what the book shows, which
 * is derived from its stored layout and from the nodes around it. The order of steps matters
 * within a test, since undo goes back through all that was done before.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../page/styles/index.css';
import { textsOn } from '../../../canvas/cards/test-cards';
import { canEnd, connectAll } from '../../../canvas/editing/connecting/pairs';
import { duplicateSelection } from '../../../canvas/editing/copies/duplicate';
import { captureSelectionTemplate, instantiateTemplate } from '../../../canvas/editing/copies/templates';
import { deleteNodes } from '../../../canvas/editing/history/deletion';
import { select, setSelection } from '../../../canvas/editing/selection/selection';
import { givePictures } from '../../../canvas/editing/taking/picture-targets';
import { createGraphEdge, removeEdges } from '../../../canvas/graph/edge-changes';
import { graphStore, newGraphStore } from '../../../canvas/graph/open-graph';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { historyDepth, redo, undo } from '../../../canvas/stage/history/history';
import { nodeKind } from '../../../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../../../canvas/stage/node-list';
import { beginNodeWork } from '../../../canvas/stage/node-work/node-work';
import { cardPictures } from '../../../canvas/stage/textures/card-pictures';
import { setView } from '../../../canvas/stage/view/view';
import { hands } from '../../../canvas/test-hands';
import { openFreshProject, openProject, openTestNodes, pictureURL, putNode, toasts } from '../../../canvas/test-nodes';
import { startGeneration } from '../../../generation/start-generation';
import { UNNAMED_ROOM } from '../../../materials/store/store';
import { startTools } from '../../../tools/start-tools';
import { newSoftItem, storedSoftConfig } from '../../furnishing/items';
import { startFurnishing } from '../../furnishing/start-furnishing';
import { startPlanting } from '../../planting/start-planting';
import { layoutConfigDefaults, storedLayoutConfig } from '../config/layout-config';
import { presentLayout, takeBook } from '../plan/book';
import { layoutPageCopy, setLayoutPageCopy, withItems } from '../plan/page-copy';
import { layoutMediaPages, layoutPagePlan } from '../plan/page-plan';
import { startBooks } from '../start-books';
import { rewriteBook } from './book-step';
import { takeResults } from './connected-items';
import { createLayoutNode } from './create-layout';
import { isLayoutNode, type LayoutNode } from './layout-node';
import { registerBookEditor } from './open-book';
import { shownPage } from './shown-page';

// Some tests click at fixed points of the window, so its size is settled before anything is
// placed.
await page.viewport(1000, 800);
openTestNodes();
startGeneration();
startTools();
startFurnishing();
startPlanting();
startBooks();
const opened = vi.fn();
registerBookEditor(opened);

// The kinds of nodes and the editor are registered once for all tests. Project, graph and the
// count of openings start anew for each.
beforeEach(() => {
  openFreshProject();
  newGraphStore();
  opened.mockClear();
});

/**
 * The colour is made from the first character of the id, so pictures with different first
 * characters differ: 甲 is U+7532 and becomes #007532. What is given in `more` comes last and wins
 * over the defaults, the label included.
 */
const putPicture = (id: string, more: object = {}) =>
  putNode({
    id,
    type: 'image',
    src: pictureURL(60, 40, `#${id.charCodeAt(0).toString(16).padStart(6, '0')}`),
    ow: 60,
    oh: 40,
    label: id,
    ...more,
  });

/**
 * The book is made from what is selected at that moment, so a test has to select first.
 */
function makeBook(): LayoutNode {
  const card = createLayoutNode();
  if (!card) throw new Error('no book has been made');
  return card;
}

/**
 * Reads the book as it is presented, not as it is stored, so pictures whose nodes or edges are
 * gone are not among them.
 */
const labels = (card: LayoutNode) =>
  presentLayout(card)
    .items.map(({ label }) => label)
    .join('');

test('selected pictures make a book, and go with their edges; an undo brings them back with their words', async () => {
  setSelection([await putPicture('甲'), await putPicture('乙'), await putPicture('丙')], true);
  const card = makeBook();
  expect([labels(card), card.vdLayout.title, toasts()]).toEqual(['甲乙丙', '别墅', ['已创建版式输出节点']]);
  expect(opened).toHaveBeenCalledExactlyOnceWith(card);

  // The words are written for the page that starts with 甲. When its edge goes, the page starts
  // with 乙 and keeps them, still at start 0.
  const [page] = layoutMediaPages(card.vdLayout);
  if (page) setLayoutPageCopy(card.vdLayout, page, { title: '湖光入室', body: '好' });
  removeEdges(({ from }) => from === '甲');
  expect([labels(card), card.vdLayout.pageCopy]).toMatchObject(['乙丙', [{ start: 0, title: '湖光入室', body: '好' }]]);
  await undo();
  expect(labels(card)).toBe('甲乙丙');

  // This edge leaves no undo step of its own: the next undo already takes back the making of the
  // book. The redo then brings the book with 丁, which joined it after it was made.
  createGraphEdge(await putPicture('丁'), card);
  expect(labels(card)).toBe('甲乙丙丁');
  await undo();
  expect(canvasNodes().some(isLayoutNode)).toBe(false);
  await redo();
  expect(canvasNodes().filter(isLayoutNode).map(labels)).toEqual(['甲乙丙丁']);
});

test('a picture that was taken out of a book comes back with its words when it is connected or dropped there once more', async () => {
  const [one, other] = [await putPicture('甲'), await putPicture('乙')];
  setSelection([one, other], true);
  const card = makeBook();
  card.vdLayout.pageCopy = [{ start: 0, pictures: ['甲'], title: '湖光', body: '' }];
  // A picture that the book has cannot be connected to it again. Once it is taken out, the same
  // line is allowed.
  expect(canEnd(one, card, 'out')).toBe(false);
  // The words for 甲 stay in the layout while it is away, and `dropped` notes that it was taken out
  // on purpose.
  rewriteBook(card, { ...withItems(card.vdLayout, card.vdLayout.items.slice(1)), dropped: ['甲'] });
  expect([labels(card), canEnd(one, card, 'out')]).toEqual(['乙', true]);
  connectAll({ nodes: [one], side: 'out' }, card);
  expect([labels(card), card.vdLayout.dropped]).toEqual(['乙甲', []]);
  // 甲 is put at the end, after 乙, so its words now start at 1. They were found by the picture's id
  // and not by the old start.
  expect(card.vdLayout.pageCopy).toMatchObject([{ start: 1, pictures: ['甲'], title: '湖光', body: '' }]);
  await undo();
  expect(labels(card)).toBe('乙');
  // Both are dropped on the book, but 乙 is in it already and is not added twice. Only the picture
  // that was missing joins.
  await givePictures({ node: card, zone: '' }, { nodes: [one, other], incoming: [] });
  expect([labels(card), graphStore().edges.size]).toEqual(['乙甲', 2]);
});

test('a book shows what its pictures have become, and calls them as the designer does', async () => {
  const room = await putPicture('客厅', { room: '客厅' });
  // The label tells what a tool did, which is nothing for a client to read. The book follows
  // `source` back to the photograph and calls the picture 客厅 like that one.
  const large = await putPicture('大', {
    label: '高清放大 2× · 短边2048 · 客厅 · 锐化版',
    source: '客厅',
    toolKind: 'upscale',
    room: '主卧',
  });
  const edited = await putPicture('改', {
    label: '局部重绘 · 换成深棕色皮革',
    source: '大',
    toolKind: 'inpaint',
    room: UNNAMED_ROOM,
  });
  // Here the way back leads over cards: 又改 comes from the tool card, that from 大, and that from
  // 客厅. The planted picture takes one step more, over the edge into the planting card.
  await putNode({ id: '重绘', type: 'tool', toolKind: 'inpaint', toolLabel: '局部重绘', source: '大' });
  const byCard = await putPicture('又改', { label: '局部重绘 · 换成木色', source: '重绘', toolKind: 'inpaint' });
  const planting = await putNode({ id: '植入', type: 'softplant' });
  createGraphEdge(byCard, planting);
  const planted = await putPicture('沙发', { label: '软装植入 · 三人沙发', source: '植入', toolKind: 'softplant' });
  setSelection([room, large, edited, byCard, planted], true);
  const card = makeBook();
  expect(card.vdLayout.items.map(({ label }) => label)).toEqual(['客厅', '客厅', '客厅', '客厅', '客厅']);
  // Names are inherited, rooms are not. The enlarged picture says 主卧 for itself, and an unnamed
  // room or none at all comes out empty.
  expect(card.vdLayout.items.map(({ room }) => room)).toEqual(['客厅', '主卧', '', '', '']);

  // Kept from before the changes, to see at the end that turning and renaming the photograph make
  // the shown page another one.
  const { version } = shownPage(card);
  room.rotation(90);
  room.vdLabel = '客厅 · 黄昏';
  // Nor is it told any more of a room that the user has taken from it.
  room.vdRoom = '';
  // The fields above are set straight on the node, so the end of the change has to be told by
  // hand.
  afterMutation();
  const { items } = takeBook(card).layout;
  expect(items.map(({ room }) => room)).toEqual(['', '主卧', '', '', '']);
  expect(new Set(items.map(({ label }) => label))).toEqual(new Set(['客厅 · 黄昏']));
  const [turned] = takeBook(card).pictures.values();
  expect(turned).toMatchObject({ name: '客厅 · 黄昏', turned: { rotation: 90 } });
  expect(shownPage(card).version).not.toBe(version);
});

test('merged pictures stay in their books as they were seen, and go with their line or their card', async () => {
  for (const id of ['甲', '乙', '丙']) await putPicture(id);
  const choose = (...ids: string[]) => setSelection(ids.flatMap((id) => nodeById(id) ?? []));
  choose('甲', '乙', '丙');
  const card = makeBook();
  const first = nodeById('甲');
  if (!first) throw new Error('no picture');
  first.rotation(90);
  // The last part names a tool's work. The book leaves it out below and says 客厅 · 黄昏.
  first.vdLabel = '客厅 · 黄昏 · 去背景';
  choose('甲', '乙');
  // The key merges the selection into one card, which goes to the end of the nodes. The book still
  // shows its three pictures, with the turn and the name that the first had before.
  await userEvent.keyboard('q');
  const [group] = canvasNodes().slice(-1);
  expect([...takeBook(card).pictures.values()]).toMatchObject([
    { name: '客厅 · 黄昏', turned: { rotation: 90 } },
    { name: '乙' },
    { name: '丙' },
  ]);

  // One line now stands for both merged pictures, so they leave the book together, and an undo
  // brings both back.
  removeEdges(({ from }) => from === group?.vdId);
  expect(labels(card)).toBe('丙');
  await undo();
  expect(labels(card)).toBe('甲乙丙');
  choose(String(group?.vdId));
  await userEvent.keyboard('{Delete}');
  expect(labels(card)).toBe('丙');
  await undo();

  choose(String(group?.vdId));
  // A book made from the merged card lists the pictures in it by their own ids, not the card.
  const other = makeBook();
  expect(other.vdLayout.items.map(({ sourceNodeId }) => sourceNodeId)).toEqual(['甲', '乙']);
  choose(String(group?.vdId));
  // The same key takes the group apart again. Its pictures come back a little later, so the test
  // waits for one before it removes the edges of 乙, which takes it out of both books.
  await userEvent.keyboard('q');
  await vi.waitFor(() => expect(nodeById('乙')).toBeDefined());
  removeEdges(({ from }) => from === '乙');
  expect([card, other].map(({ vdLayout }) => vdLayout.items.map(({ sourceNodeId }) => sourceNodeId))).toEqual([
    ['甲', '丙'],
    ['甲'],
  ]);
});

test('a book that a generator feeds has what that has made by now, without what the designer has taken out', async () => {
  await putNode({ id: 'render', type: 'generator', x: 0, y: 900 });
  const [generator] = canvasNodes();
  if (!generator) throw new Error('no generator');
  setSelection([generator]);
  const card = makeBook();
  expect(labels(card)).toBe('');
  // The pictures are made in another order than the book shows them. 甲 is of camera 0; 乙 and 丙 are
  // of camera 1, as variants 0 and 2. By camera and then by variant, that gives 甲乙丙.
  for (const [variantIndex, id] of [...['乙', '甲', '丙'].entries()]) {
    const cameraIndex = id === '甲' ? 0 : 1;
    const generationContext = {
      generatorId: 'render',
      generationRunId: 'first',
      cameraIndex,
      variantIndex,
      version: 1,
    };
    await putPicture(id, { generationContext });
  }
  // Begins and ends a piece of work on the generator without making anything. Its end is what lets
  // the book take the pictures that are there by then.
  const endRun = () => {
    const run = beginNodeWork(generator, { busy: '生成中' });
    if ('end' in run) run.end();
  };
  endRun();
  expect([labels(card), card.vdLayout.columns]).toEqual(['甲乙丙', 2]);
  // All nodes are selected, the generator and its pictures alike, yet no picture gets into the new
  // book twice.
  setSelection(canvasNodes(), true);
  expect(labels(makeBook())).toBe('甲乙丙');
  await undo();
  // Two ways to be away: 甲 is taken out of the book but stays on the canvas, while 乙 is deleted
  // from the canvas and can come back by undo.
  card.vdLayout = { ...card.vdLayout, items: card.vdLayout.items.slice(1), dropped: ['甲'] };
  deleteNodes(new Set(['乙']));
  const steps = historyDepth();
  endRun();
  takeResults(card);
  // Taking results is no step of the user, so the history keeps its length. If it added one, the
  // undo below would not reach the deletion of 乙.
  expect([historyDepth(), labels(card)]).toEqual([steps, '丙']);
  await undo();
  expect([labels(card), nodeById('乙') !== undefined]).toEqual(['乙丙', true]);

  // An earlier version has noted nothing of what was taken out.
  const { dropped: _, ...earlier } = card.vdLayout;
  card.vdLayout = storedLayoutConfig(earlier);
  // Looks twice, so that whatever the first look writes into the layout is also put to the test: 甲
  // must stay out although nothing says it was dropped.
  for (let look = 0; look < 2; look += 1) takeResults(card);
  expect(labels(card)).toBe('乙丙');
  // In another project, there is neither the generator nor what it has made.
  select(card);
  const template = captureSelectionTemplate();
  openProject('公寓');
  const [copy] = (await instantiateTemplate(template)).filter(isLayoutNode);
  if (!copy) throw new Error('no book');
  deleteNodes(new Set(['render', '甲', '乙', '丙']));
  takeResults(copy);
  expect(labels(copy)).toBe('乙丙');
});

test('rooms that are rendered again keep their words, also in a book of an earlier version', async () => {
  await putNode({ id: 'render', type: 'generator', x: 0, y: 900 });
  const cameras = [await putPicture('客'), await putPicture('卧')];
  const generator = nodeById('render');
  if (!generator) throw new Error('no generator');
  setSelection([generator]);
  const card = makeBook();
  // Each character is the id of one result, in the order of the cameras: 甲乙 gives 甲 from the
  // photograph 客 and 乙 from 卧. The string also names the run, so a second call counts as another
  // one.
  const render = async (results: string) => {
    for (const [cameraIndex, { vdId: sourceNodeId }] of cameras.entries()) {
      const run = { generatorId: 'render', generationRunId: results, version: 1 };
      await putPicture(results[cameraIndex] ?? '', {
        generationContext: { ...run, cameraIndex, variantIndex: 0, sourceNodeId },
      });
    }
    takeResults(card);
  };
  const titles = () => {
    const layout = presentLayout(card);
    return layoutMediaPages(layout).map((page) => layoutPageCopy(layout, page).title);
  };
  await render('甲乙');
  // Items without `photograph` are what a book of an earlier version has. Which photograph a
  // result was made from then has to be found in another way.
  const items = card.vdLayout.items.map(({ photograph: _, ...item }) => item);
  const pageCopy = items.map(({ sourceNodeId = '' }, start) => ({
    start,
    pictures: [sourceNodeId],
    title: `${sourceNodeId}的话`,
    body: '',
  }));
  // One column puts each picture on a page of its own, so every title belongs to exactly one
  // picture.
  card.vdLayout = { ...card.vdLayout, items, pageCopy, columns: 1 };
  await render('丙丁');
  // While the old results are still there, they keep their words, and the new ones go by their own
  // names.
  expect(titles()).toEqual(['甲的话', '乙的话', '丙', '丁']);
  deleteNodes(new Set(['甲']));
  // 丙 was made from the same photograph as 甲 and takes over its words once 甲 is gone. It stands
  // after 乙, so the titles change places.
  expect(titles()).toEqual(['乙的话', '甲的话', '丁']);
  deleteNodes(new Set(['乙']));
  expect(titles()).toEqual(['甲的话', '乙的话']);
  deleteNodes(new Set(['丙']));
  // Without 甲 and 丙, nothing is left of that photograph. Its words are kept in the layout, but no
  // page shows them and the card counts one picture.
  afterMutation();
  // What waits for its pictures is on no page.
  expect([titles(), textsOn(card)[1]]).toEqual([['乙的话'], expect.stringContaining('1 张 · 图文 1 页')]);
  // Three deletions are taken back, one undo for each.
  for (let step = 0; step < 3; step += 1) await undo();
  expect(titles()).toEqual(['甲的话', '乙的话', '丙', '丁']);
});

const MADE = { version: 1, generatorId: 'render', sourceNodeId: '甲' };

// Each case is a new picture and the title its page should have. An enlargement takes over the
// words, and so does a picture whose `workedOn` names 甲, though its source is a tool card.
// Renderings go by their own label, 大.
test.each([
  // 改造前的老房子 is not said of the finished room.
  [{ source: 'render', generationContext: MADE }, '大'],
  [{ source: '甲', toolKind: 'upscale' }, '甲的话'],
  [{ source: '重绘', workedOn: '甲' }, '甲的话'],
  // What is said of a whole plan is not true of each view that was drawn from it.
  [{ source: 'render', generationContext: { ...MADE, designMode: 'concept' } }, '大'],
])(
  'words go over to what their photograph has become, but not to a rendering, also where that goes first: %o',
  async (made, title) => {
    setSelection([await putPicture('甲'), await putPicture('乙')], true);
    const card = makeBook();
    const pageCopy = [...'甲乙'].map((id, start) => ({ start, pictures: [id], title: `${id}的话`, body: '' }));
    card.vdLayout = { ...card.vdLayout, pageCopy, columns: 1 };
    const larger = await putPicture('大', made);
    // The photograph is gone before its successor is connected, so the link between them cannot be
    // read from the node of 甲.
    deleteNodes(new Set(['甲']));
    createGraphEdge(larger, card);
    const titles = layoutMediaPages(card.vdLayout).map((page) => layoutPageCopy(card.vdLayout, page).title);
    // Each still has a page of its own.
    expect(titles).toEqual(['乙的话', title]);
  },
);

test('a room that is rendered again keeps its words, also where only an enlarged picture of it was left', async () => {
  const made = { source: 'render', generationContext: { ...MADE, sourceNodeId: '照' } };
  await putPicture('照');
  await putPicture('甲', made);
  // The book has only the enlargement. Its way to the photograph 照 goes over the rendering 甲,
  // which is deleted next.
  setSelection([await putPicture('大', { source: '甲', toolKind: 'upscale', upscale: { version: 1 } })]);
  const card = makeBook();
  card.vdLayout.pageCopy = [{ start: 0, pictures: ['大'], title: '甲的话', body: '' }];
  deleteNodes(new Set(['甲']));
  // 丙 comes from the same photograph as 甲 did. When 大 goes as well, the words have to find it over
  // that shared origin.
  createGraphEdge(await putPicture('丙', made), card);
  deleteNodes(new Set(['大']));
  expect(layoutMediaPages(card.vdLayout).map((each) => layoutPageCopy(card.vdLayout, each).title)).toEqual(['甲的话']);
});

test('a card shows its page as sharp as it is seen, and turns it', async () => {
  setSelection([await putPicture('甲'), await putPicture('乙')], true);
  const card = makeBook();
  // A selected card is as sharp as can be.
  setSelection([]);
  // The picture is drawn some time after the view has changed, so each look at it is repeated
  // until it has the width that is expected.
  const shown = () => cardPictures(card)[0]?.image() as ImageBitmap;
  await vi.waitFor(() => expect(shown().width).toBe(256));
  // The card's corner is moved to the window's origin. At twice the scale the offset doubles as
  // well.
  setView({ x: -2 * card.x(), y: -2 * card.y(), scale: 2 });
  await vi.waitFor(() => expect(shown().width).toBe(768));
  const cover = shown();
  setView({ x: -card.x(), y: -card.y(), scale: 1 });
  // The click lands on the card's control for the next page; the one further left at 360 goes
  // back. The view has to be at scale 1 with the card in the corner for these points to meet them.
  hands.click({ x: 394, y: 386 });
  await vi.waitFor(() => expect(shown()).not.toBe(cover));
  expect(nodeKind('layout')?.write(card)).toMatchObject({ page: 1 });
  hands.click({ x: 394, y: 386 });
  hands.click({ x: 360, y: 386 });
  // On the first page, no page number is stored.
  expect(nodeKind('layout')?.write(card)).not.toHaveProperty('page');
});

test('a book is written as it was stored, and its copy shows the copies of its pictures', async () => {
  const picture = await putPicture('甲');
  // It has what a strict reader could lose: a field nobody knows, `later`, and page 7 of a book
  // with two pages. Both are written back unchanged, and only what is shown is held to the last
  // page.
  const stored = {
    id: 'book',
    type: 'layout',
    x: 10,
    y: 20,
    layout: {
      title: '旧方案',
      items: [{ sourceNodeId: '甲', src: 'a.png', label: '甲' }],
      pageCopy: [{ start: 0, title: '湖光', body: '' }],
      silent: ['甲'],
      gone: [{ id: '乙', next: '甲' }],
      later: 1,
    },
    page: 7,
  };
  const card = await putNode(stored);
  if (!isLayoutNode(card)) throw new Error('it is a book');
  expect(nodeKind('layout')?.write(card)).toEqual(stored);
  // Beyond the last page, that is shown.
  expect(shownPage(card)).toMatchObject({ page: 1, pages: 2 });

  picture.rotation(90);
  select(card);
  // A template takes the turn of the picture along in the book's item, so the book looks right
  // where the picture itself is not.
  expect(captureSelectionTemplate()?.nodes).toMatchObject([{ layout: { items: [{ turned: { rotation: 90 } }] } }]);
  setSelection([picture, card], true);
  await duplicateSelection();
  const copy = canvasNodes().findLast(isLayoutNode);
  expect(copy?.vdId).not.toBe('book');
  // Each mention of 甲 in the copied book has to become the id of the copied picture: in the items,
  // the words, `silent` and `next`. One that kept the old id would tie the copy to the first
  // picture.
  const source = copy?.vdLayout.items[0]?.sourceNodeId;
  expect(source).not.toBe('甲');
  expect(canvasNodes().map(({ vdId }) => vdId)).toContain(source);
  // The stored words knew only their start. In the copy they name their pictures.
  const pageCopy = [{ title: '湖光', pictures: [source] }];
  expect(copy?.vdLayout).toMatchObject({ pageCopy, silent: [source], gone: [{ next: source }] });
  select(card);
});

test('a copy of a book keeps what the client has seen, whatever its generator makes, and without that', async () => {
  await putNode({ id: 'render', type: 'generator', x: 0, y: 900 });
  const render = (id: string, version: number) =>
    putPicture(id, { generationContext: { generatorId: 'render', generationRunId: id, version, cameraIndex: 0 } });
  await render('甲', 1);
  // Only the generator is selected, so 甲 comes into the book through it and not by an edge of its
  // own.
  setSelection(canvasNodes().filter(({ vdId }) => vdId === 'render'));
  select(makeBook());
  await duplicateSelection();
  await render('乙', 2);
  const books = canvasNodes().filter(isLayoutNode);
  books.forEach(takeResults);
  // Both books look for results, but the copy does not take the second run. It also stays as it is
  // when the generator is deleted, while the first book loses what came from there.
  expect(books.map(labels)).toEqual(['甲乙', '甲']);
  deleteNodes(new Set(['render']));
  expect(books.map(labels)).toEqual(['', '甲']);
});

test('a book that goes to another project is called like that, unless the designer has named it', async () => {
  // The first is the title a book gets by itself in the fresh project, as the first test shows. It
  // counts as not named by the designer and changes to that of the project it is placed in.
  const titles = ['别墅', '湖畔一号'];
  const books = titles.map((title) => Object.assign(makeBook(), { vdLayout: { ...layoutConfigDefaults([]), title } }));
  setSelection(books, true);
  const template = captureSelectionTemplate();
  openProject('公寓');
  const placed = await instantiateTemplate(template);
  expect(placed.filter(isLayoutNode).map(({ vdLayout }) => vdLayout.title)).toEqual(['公寓', '湖畔一号']);
});

test('pages have as many pictures as columns allow, then the furnishing that is connected', () => {
  const items = Array.from({ length: 7 }, (_, place) => ({ src: `${place}.png`, label: `${place}`, room: '' }));
  const pieces = Array.from({ length: 9 }, (_, place) => newSoftItem({ name: `${place}` }));
  const book = (columns: number, aspect: string, most = 7) => ({
    ...storedLayoutConfig({ columns, aspect }),
    items: items.slice(0, most),
  });
  const kinds = (...plan: Parameters<typeof layoutPagePlan>) =>
    layoutPagePlan(...plan).map(({ kind, items }) => `${kind} ${items.length}`);
  const soft = storedSoftConfig({ items: pieces });
  // Two columns at 16:9 hold four pictures, so five need two pages. Nine pieces fill boards of
  // four, four and one, and then stand together in one list.
  expect(kinds(book(2, '16:9', 5), [soft])).toEqual([
    'cover 1',
    'media 4',
    'media 1',
    'soft-board 4',
    'soft-board 4',
    'soft-board 1',
    'soft 9',
  ]);
  // A4 is higher and holds more: six pictures in two columns, and all seven in three.
  expect(kinds(book(3, 'A4'))).toEqual(['cover 1', 'media 7']);
  expect(kinds(book(2, 'A4'))).toEqual(['cover 1', 'media 6', 'media 1']);
  expect(kinds(book(1, '1:1', 2))).toEqual(['cover 1', 'media 1', 'media 1']);
  // Without pictures there is no cover. One empty page stands in for the book, unless furnishing
  // is connected, even if that has no pieces yet.
  expect(kinds(book(1, '1:1', 0))).toEqual(['empty 0']);
  expect(kinds(book(1, '1:1', 0), [storedSoftConfig({})])).toEqual(['soft-board 0', 'soft 0']);
});

test('what was written for a page stays with its pictures, whatever their order and however many a page has', () => {
  const items = [...'甲乙丙丁戊己'].map((label) => ({ src: label, label, room: '' }));
  const book = { ...storedLayoutConfig({ columns: 2 }), items };
  const titles = (of: typeof book) => layoutMediaPages(of).map((page) => layoutPageCopy(of, page).title);
  // Six pictures in two columns make a page of 甲乙丙丁 and one of 戊己. The words written for these two
  // are followed through all the orders below.
  const [one, two] = layoutMediaPages(book);
  if (!one || !two) throw new Error('there are two pages');
  setLayoutPageCopy(book, one, { title: '一', body: '一' });
  setLayoutPageCopy(book, two, { title: '二', body: '二' });
  expect(titles(book)).toEqual(['一', '二']);

  const [first, second, ...rest] = items;
  if (!first || !second) throw new Error('there are pictures');
  const swapped = withItems(book, [second, first, ...rest]);
  expect(titles(swapped)).toEqual(['一', '二']);
  // Without 甲 the pages are 乙丙丁戊 and 己. Three pictures of the first words outweigh the one of the
  // second, and 己 still has its own.
  expect(titles(withItems(book, [second, ...rest]))).toEqual(['一', '二']);
  // Now the pages are 丙丁戊己 and 甲乙. The first page has two pictures of either text, but 一 goes with
  // 甲, so 二 is left for it.
  expect(titles(withItems(book, [...rest, first, second]))).toEqual(['二', '一']);
  const [third, fourth, fifth, sixth] = rest;
  // The pages are 戊甲乙丙 and 丁己. The page that begins with 戊 still gets 一, since most of its
  // pictures belong there.
  const mixed = [fifth, first, second, third, fourth, sixth].flatMap((item) => item ?? []);
  expect(titles(withItems(book, mixed))).toEqual(['一', '二']);
  const single = { ...book, columns: 1 };
  // On pages of one picture, the words go to the first picture of those they were written for, 甲
  // and 戊. The others show their labels, so no text appears twice.
  expect(titles(single)).toEqual(['一', '乙', '丙', '丁', '二', '己']);
});
