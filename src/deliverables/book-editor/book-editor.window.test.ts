/*
 * Runs the book editor in a real browser page, with a scripted engine in the place of the model. A
 * test puts a book and its photographs on the canvas, queues the model's answers in the order in
 * which they will be asked for, and then works the editor by its labels and buttons. What comes of
 * it is read in two places: the fields of the editor, and the layout that its node holds on the
 * canvas. The two differ until the user saves, and Ctrl+Z in the editor is tested apart from undo
 * on the canvas. Tests share the page, the engine and the table of answers, so each starts from a
 * fresh project and a new book name. Answers that hang on a promise let a test stop the writing
 * between two pages and change something there.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../page/styles/index.css';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { changeFields } from '../../canvas/editing/history/fields';
import { createGraphEdge } from '../../canvas/graph/edge-changes';
import { connect, newGraphStore } from '../../canvas/graph/open-graph';
import { refreshCanvas } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { clearScene } from '../../canvas/stage/clearing';
import { redo, undo } from '../../canvas/stage/history/history';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { beginNodeWork, workOn } from '../../canvas/stage/node-work/node-work';
import { openFreshProject, openProject, openTestNodes, putNode, toasts } from '../../canvas/test-nodes';
import { startGeneration } from '../../generation/start-generation';
import { putPhotograph } from '../../generation/test-photographs';
import { readCosts } from '../../orders/log/generation-log';
import { openTestEngine } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { asDataURL } from '../../shell/workers/off-screen';
import type { ChatMessage } from '../../tools/asking/vision-question';
import { takeResults } from '../books/card/connected-items';
import { isLayoutNode, type LayoutNode } from '../books/card/layout-node';
import { layoutPageFile } from '../books/pages/draw-to-file';
import { presentLayout, takeBook } from '../books/plan/book';
import { layoutPageCopy, setLayoutPageCopy } from '../books/plan/page-copy';
import { layoutMediaPages, type MediaPage } from '../books/plan/page-plan';
import { generateLayoutBookCopy } from '../copywriting/write-book';
import { newSoftItem } from '../furnishing/items';
import { softVisionTarget } from '../furnishing/vision-choices';
import { startDeliverables } from '../start-deliverables';
import { openLayoutEditor } from './open-book-editor';

// This and the four calls below run once for the whole file. The engine is given the same table of
// answers that tests fill in later, so an entry set within a test counts from then on.
await page.viewport(1200, 800);
const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();
startDeliverables();

/** Each test has a book of its own: a press right after work for one has ended is not taken. */
let book = '';
/**
 * Counts up over the whole file and is never set back, so no two tests have a book of the same
 * name.
 */
let books = 0;

/** Longer than a press can be meant for what was before. */
const reaction = () => new Promise((resolve) => setTimeout(resolve, 550));

// The table of answers outlives a test. Setting draft:read back to null here keeps a draft that
// one test has offered from being offered by the editor of the next.
beforeEach(() => {
  books += 1;
  book = `book ${books}`;
  openFreshProject();
  newGraphStore();
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  answers['draft:read'] = () => null;
});

const ROOMS = ['客厅', '主卧', '书房'];

/** What a model says next, once it may. */
function says(content: string, until: Promise<unknown> = Promise.resolve()): void {
  // One entry answers one request, in the order of the calls to says. The wait stands inside the
  // function, so a request counts as sent in engine.calls while its answer is still held back.
  engine.fates.push(async () => {
    await until;
    const text = JSON.stringify({ choices: [{ message: { content } }] });
    return { ok: true, reply: { status: 200, type: 'application/json', text, pictures: [] } };
  });
}

/**
 * The text that a page's answer carries: for 湖光 it is the title 湖光 with the body 湖光的正文。 The
 * concept is plain text instead, so tests pass it to says without this.
 */
const copy = (title: string) => JSON.stringify({ title, body: `${title}的正文。` });
/**
 * The match has to be exact for names given as strings: the button 1 would otherwise also be found
 * in 16:9 横版 and 1:1 方版.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
const status = () => expect.element(page.getByRole('status'));
/**
 * Looks the node up again at each call and by the present value of book, so a test that sets book
 * to another name reads that other book from then on.
 */
const live = () => {
  const node = nodeById(book);
  if (!isLayoutNode(node)) throw new Error('it is not on the canvas');
  return node;
};
/**
 * Titles as the pages show them, not as they are stored: a page without words of its own is named
 * after its rooms, such as 客厅, or 客厅 / 主卧 when it holds two.
 */
const titles = ({ vdLayout }: LayoutNode) =>
  layoutMediaPages(vdLayout).map((each) => layoutPageCopy(vdLayout, each).title);

/** A book with a picture on each page. */
async function putBook(layout: object = {}): Promise<LayoutNode> {
  // The three photographs have their room as node id, so tests can find or connect them by it. One
  // column gives three pages, which makes four requests for a whole book: the concept and one for
  // each page. The given layout is spread last and can replace any of these values.
  const items = [];
  for (const room of ROOMS) {
    const { vdSrc: src } = (await putPhotograph({ id: room, room, label: `${room}正视` })) as { vdSrc?: string };
    items.push({ sourceNodeId: room, src, room, label: `${room}正视` });
  }
  await putNode({ id: book, type: 'layout', x: 0, y: 900, layout: { title: '王宅', columns: 1, items, ...layout } });
  return live();
}

test('all texts are written in one go, which is one undo step; a page that fails keeps its own', async () => {
  // A start of 1 is the second picture, so 旧文 belongs to the page of 主卧.
  const card = await putBook({ pageCopy: [{ start: 1, title: '旧文', body: '写好的。' }] });
  openLayoutEditor(card);
  // The third answer breaks off in the middle of its JSON. It falls to the second page, which
  // therefore keeps 旧文, while the page after it is still asked for and gets 灯下.
  for (const words of ['光从湖面折入。', copy('湖光'), '{"title":"半', copy('灯下')]) says(words);
  await press(/^生成整册文案/);
  await status().toHaveTextContent('1/3 页文案失败；失败页保留原内容');
  expect(titles(live())).toEqual(['湖光', '旧文', '灯下']);
  await expect.element(page.getByLabelText('设计概念')).toHaveValue('光从湖面折入。');
  // Four and not three: the answer that could not be used has been paid for as well.
  expect(readCosts().filter(({ what }) => what === '版式文案')).toHaveLength(4);
  // Call 0 asked for the concept, so call 1 is that of the first page. Its second message holds
  // the question, then a caption and the picture that the caption names.
  const { messages = [] } = (engine.calls[1]?.body ?? {}) as { messages?: ChatMessage[] };
  const [, { content = [] } = {}] = messages;
  const said = Array.isArray(content) ? content.map((part) => ('text' in part ? part.text : '图')) : [];
  expect(said[0]).toContain('1. 空间：客厅；机位：客厅正视\n请为');
  expect(said.slice(1)).toEqual(['第 1 张：客厅正视', '图']);

  // The exact label is needed, as 副标题 and 当前页标题 also contain 标题.
  await page.getByLabelText('标题', { exact: true }).fill('王宅一期');
  await press('保存');
  expect(toasts().at(-1)).toBe('版式输出已更新');
  // Saving was a step of its own, so the first undo changes the title back and leaves the texts.
  // The second takes the concept and both new pages together, and the redo brings them back
  // together.
  await undo();
  expect([live().vdLayout.title, titles(live())[0]]).toEqual(['王宅', '湖光']);
  await undo();
  expect([live().vdLayout.concept, ...titles(live())]).toEqual(['', '客厅', '旧文', '书房']);
  await redo();
  expect([live().vdLayout.concept, ...titles(live())]).toEqual(['光从湖面折入。', '湖光', '旧文', '灯下']);
});

test('a generator, a model, another computer and the user work on one open book, and nothing is lost', async () => {
  await putBook();
  await putNode({ id: 'render', type: 'generator', x: 0, y: 900 });
  connect({ from: 'render', to: book, port: 'media' });
  openLayoutEditor(live());
  // Either the work has begun or the result tells why it could not. The check on ending narrows
  // the type, so that work.end can be called further down.
  const work = beginNodeWork(nodeById('render') as CanvasNode, { busy: '正在生成' });
  if ('ending' in work) throw new Error(work.message);
  await page.getByLabelText('副标题').fill('我的副标题');
  const made = await putPhotograph({ id: '黄昏', room: '客厅', label: '黄昏' }, '#ff8800');
  // The generatorId is what ties the new photograph to the connected generator. It has to be there
  // before the work ends, since that is when the open book looks for new results.
  Object.assign(made, { vdGenerationContext: { generatorId: 'render', version: 1 } });
  work.end();
  // 书房 was the last picture. With 黄昏 behind it there is a place to move down to, so the enabled
  // button tells that the new picture has reached the open editor.
  await expect.element(page.getByRole('button', { name: '下移：书房正视' })).toBeEnabled();

  // What is read anew is not to be saved.
  live().vdLayout = { ...live().vdLayout, studio: '同事的落款' };
  refreshCanvas();
  await expect.element(page.getByLabelText('落款')).toHaveValue('同事的落款');

  // Five answers, as 黄昏 has made a fourth page: the concept and four texts.
  for (const words of ['光从湖面折入。', copy('湖光'), copy('灯下'), copy('窗前'), copy('暮色')]) says(words);
  await press(/^生成整册文案/);
  // Typed while the model may still be writing. Texts that arrive must fill their own fields and
  // leave this one alone.
  await page.getByLabelText('标题', { exact: true }).fill('我的标题');
  await expect.element(page.getByText('已生成封面概念和 4 页文案')).toBeVisible();
  await press('保存');
  expect(live().vdLayout).toMatchObject({
    title: '我的标题',
    subtitle: '我的副标题',
    studio: '同事的落款',
    concept: '光从湖面折入。',
  });
  expect(live().vdLayout.items.map(({ label }) => label)).toEqual(['客厅正视', '主卧正视', '书房正视', '黄昏']);
  expect(titles(live())).toEqual(['湖光', '灯下', '窗前', '暮色']);
  await undo();
  // The user's own changes only.
  expect([live().vdLayout.title, live().vdLayout.studio, titles(live())[3]]).toEqual(['王宅', '同事的落款', '暮色']);
});

test('texts that come after a change are not taken back with it, nor is what can be redone', async () => {
  openLayoutEditor(await putBook());
  // Each promise puts its resolver here as it is made, so the list has the order of the requests,
  // and taking the first one releases the oldest answer that is still held.
  const answer: (() => void)[] = [];
  for (const words of ['光从湖面折入。', copy('湖光'), copy('灯下'), copy('窗前')])
    says(words, new Promise<void>((resolve) => answer.push(resolve)));
  await press(/^生成整册文案/);
  // Writing goes on without the editor, and the undo and redo below are those of the canvas.
  await press('关闭');
  const room = nodeById('书房') as CanvasNode;
  const [next, until] = [
    () => answer.shift()?.(),
    (count: number) => expect.poll(() => engine.calls.length).toBe(count),
  ];
  next();
  // The request for the next page goes out only after the answer before it has been dealt with.
  // Waiting for call 2 thus means that the concept is in the book.
  await until(2);
  // Lands between two texts of the same run: the concept came before it, 湖光 comes after it.
  changeFields(room, { vdLabel: '窗边' });
  next();
  await until(3);
  // The label is the latest thing that the user did, so it goes first, and 湖光 stays although it
  // was written later.
  await undo();
  expect([room.vdLabel, titles(live())[0]]).toEqual(['书房正视', '湖光']);
  // Whoever goes on finds the texts themselves, and gets them back whatever has come since.
  await undo();
  expect(titles(live())[0]).toBe('客厅');
  // 灯下 arrives while the texts are undone. It must neither show up at once nor do away with what
  // can be redone: the two redos bring back the texts with 灯下 among them, and then the label.
  next();
  await until(4);
  await redo();
  await redo();
  expect([room.vdLabel, ...titles(live())]).toEqual(['窗边', '湖光', '灯下', '书房']);
  // The last answer comes after the redo and goes straight into the book.
  next();
  await expect.poll(() => titles(live())[2]).toBe('窗前');
});

test('words that the user had written come back in the editor, and what was bought in their place is not lost', async () => {
  const body = page.getByLabelText('设计概念');
  openLayoutEditor(await putBook({ pageCopy: [{ start: 1, title: '旧文', body: '写好的。' }] }));
  // Only typed, not saved. The last undo of this test still finds it on the node, so the step
  // before the model's texts has to hold the user's draft of the concept.
  await body.fill('我写的概念。');
  for (const words of ['光从湖面折入。', copy('湖光'), copy('灯下'), copy('窗前')]) says(words);
  await press(/^生成整册文案/);
  await status().toHaveTextContent('按 Ctrl+Z 换回原来的文案');
  await page.getByLabelText('标题', { exact: true }).fill('王宅一期');
  await press('16:9 横版');
  // Exchanges the texts alone: the title typed after them is still 王宅一期 when the book is saved.
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(body).toHaveValue('我写的概念。');
  await userEvent.keyboard('{Control>}y{/Control}');
  await expect.element(body).toHaveValue('光从湖面折入。');
  await userEvent.keyboard('{Control>}z{/Control}');
  await press('保存');
  expect([live().vdLayout.title, live().vdLayout.concept, ...titles(live())]).toEqual([
    '王宅一期',
    '我写的概念。',
    '客厅',
    '旧文',
    '书房',
  ]);
  // Saving the old words is one more step on the canvas. Undoing it returns the texts that were
  // paid for, and a second undo goes back to the time before the model wrote.
  await undo();
  expect([live().vdLayout.concept, ...titles(live())]).toEqual(['光从湖面折入。', '湖光', '灯下', '窗前']);
  await undo();
  expect([live().vdLayout.concept, ...titles(live())]).toEqual(['我写的概念。', '客厅', '旧文', '书房']);
});

test('they come back also where the first of their pictures has just been taken out', async () => {
  // With two columns all three pictures share one page, whose words are kept under start 0. Taking
  // out 客厅 removes the very picture that they start with.
  openLayoutEditor(await putBook({ columns: 2, pageCopy: [{ start: 0, title: '旧文', body: '写好的。' }] }));
  await press('移出画册：客厅正视');
  await press('下一页 →');
  // Two pictures remain on one page, so two answers are enough: the concept and that page.
  for (const words of ['光从湖面折入。', copy('湖光')]) says(words);
  await press(/^生成整册文案/);
  await status().toHaveTextContent('按 Ctrl+Z 换回原来的文案');
  const title = page.getByLabelText('当前页标题');
  await expect.element(title).toHaveValue('湖光');
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(title).toHaveValue('旧文');
  await userEvent.keyboard('{Control>}y{/Control}');
  await expect.element(title).toHaveValue('湖光');
});

test('Ctrl+Z takes back the latest step alone: a picture taken out or moved, then what a model has written, and nothing of a colleague', async () => {
  openLayoutEditor(await putBook({ pageCopy: [{ start: 0, title: '旧文', body: '写好的。' }] }));
  let answer = () => {};
  for (const words of ['光从湖面折入。', copy('湖光')]) says(words);
  says(copy('灯下'), new Promise<void>((resolve) => (answer = resolve)));
  says(copy('窗前'));
  await press(/^生成整册文案/);
  // The third call is that of 主卧, so 湖光 is already written on the page of 客厅 when the colleague
  // replaces it there, and 灯下 is still to come.
  await expect.poll(() => engine.calls.length).toBe(3);
  const theirs = { ...live().vdLayout };
  // The words are set on a copy of the layout, which then takes the place of the node's own, as a
  // change from elsewhere would.
  setLayoutPageCopy(theirs, layoutMediaPages(theirs)[0] as MediaPage, { title: '同事的标题', body: '' });
  live().vdLayout = theirs;
  refreshCanvas();
  answer();
  await status().toHaveTextContent('按 Ctrl+Z 换回原来的文案');
  await press('下移：客厅正视');
  await press('移出画册：书房正视');

  // One step leads from the cover to the first page with pictures, two to the second, which is the
  // one whose title is compared below.
  for (let turn = 0; turn < 2; turn += 1) await press('下一页 →');
  // The order of the pictures and the title of the second page, from the latest state back to the
  // earliest. Each Ctrl+Z moves one row down: 书房 returns, 客厅 moves up again, the model's texts go.
  // The title changes with the move because another picture then stands on that page.
  const states = [
    ['主卧 客厅', '同事的标题'],
    ['主卧 客厅 书房', '同事的标题'],
    ['客厅 主卧 书房', '灯下'],
    ['客厅 主卧 书房', '主卧'],
  ];
  const shows = async ([order, title]: string[]) => {
    const rows = page.getByRole('button', { name: /^移出画册/ }).elements();
    // In 移出画册：客厅正视 the room takes the places 5 and 6, so the slice yields 客厅.
    expect(rows.map((row) => row.getAttribute('aria-label')?.slice(5, 7)).join(' ')).toBe(order);
    await expect.element(page.getByLabelText('当前页标题')).toHaveValue(title);
  };
  // The first row is what the editor shows before any key is pressed, so four rows take three
  // presses.
  for (const [place, state] of states.entries()) {
    if (place > 0) await userEvent.keyboard('{Control>}z{/Control}');
    await shows(state);
  }
  // Redo goes the same way back. The last row is left out, as the editor is already there, so it
  // starts from the third.
  for (const state of states.slice(0, -1).reverse()) {
    await userEvent.keyboard('{Control>}y{/Control}');
    await shows(state);
  }
  for (const _ of states.slice(1)) await userEvent.keyboard('{Control>}z{/Control}');
  await press('保存');
  // The colleague's title is still there after all steps are taken back, though it stood in the
  // place of a text that the model had written in the same run.
  expect(titles(live())).toEqual(['同事的标题', '主卧', '书房']);
});

test('it takes back all texts of this book, also where a model writes another one meanwhile', async () => {
  const until = (count: number) => expect.poll(() => engine.calls.length).toBe(count);
  const answer: (() => void)[] = [];
  const later = () => new Promise<void>((resolve) => answer.push(resolve));
  // The queue is shared by both books, so its order has to foresee who asks when. The other book
  // asks first and is held at its concept. This one then takes its concept, 湖光 and the held 灯下,
  // which makes four calls. Once released, the other takes 甲, 乙 and 丙, and 窗前 is left for the last
  // page here.
  says('另一册的概念', later());
  for (const words of ['光从湖面折入。', copy('湖光')]) says(words);
  says(copy('灯下'), later());
  for (const words of ['甲', '乙', '丙', '窗前']) says(copy(words));
  const other = generateLayoutBookCopy(await putBook(), softVisionTarget());
  await until(1);
  // From here on, live and titles mean the second book. The first goes on being written and is
  // waited for through other.
  book = `${book} again`;
  openLayoutEditor(await putBook({ concept: '我写的概念。', pageCopy: [{ start: 0, title: '旧文', body: '' }] }));
  await press(/^生成整册文案/);
  await until(4);
  answer.shift()?.();
  await other;
  answer.shift()?.();
  await status().toHaveTextContent('按 Ctrl+Z 换回原来的文案');
  await userEvent.keyboard('{Control>}z{/Control}');
  await press('保存');
  expect([live().vdLayout.concept, ...titles(live())]).toEqual(['我写的概念。', '旧文', '主卧', '书房']);
});

test('words that a model has replaced do not come back when their room is rendered once more', async () => {
  await putNode({ id: 'render', type: 'generator', x: 0, y: 900 });
  await putNode({ id: book, type: 'layout', x: 900, y: 900, layout: {} });
  connect({ from: 'render', to: book, port: 'media' });
  const render = async (id: string, version: number) => {
    // The version goes into the colour, #ff8810 for 1 and #ff8820 for 2, so that each rendering is
    // another picture of the same room.
    const made = await putPhotograph({ id, room: '客厅', label: '客厅' }, `#ff88${version}0`);
    Object.assign(made, { vdGenerationContext: { generatorId: 'render', generationRunId: id, version } });
    takeResults(live());
  };
  // Reads the layout as it is presented and not as it is stored. The cast will do because titles
  // looks at nothing but vdLayout.
  const shown = () => titles({ vdLayout: presentLayout(live()) } as LayoutNode);
  await render('甲', 1);
  await render('乙', 2);
  // The words are written with both renderings in the book. Deleting 甲 leaves one page, which must
  // go on showing them.
  live().vdLayout = { ...live().vdLayout, columns: 1, pageCopy: [{ start: 0, title: '旧文', body: '' }] };
  deleteNodes(new Set(['甲']));
  expect(shown()).toEqual(['旧文']);
  for (const words of ['光从湖面折入。', copy('湖光')]) says(words);
  await generateLayoutBookCopy(live(), softVisionTarget());
  await undo();
  expect(shown()).toEqual(['旧文']);
  await redo();
  // A third rendering adds a page. It has to start with the name of its room: 旧文, which the model
  // has replaced, must not turn up there.
  await render('丙', 3);
  expect(shown()).toEqual(['湖光', '客厅']);
});

test('words that a model has replaced come back in the editor, also where their room was rendered again before', async () => {
  await putNode({ id: 'render', type: 'generator', x: 0, y: 900 });
  await putNode({ id: book, type: 'layout', x: 900, y: 900, layout: {} });
  connect({ from: 'render', to: book, port: 'media' });
  for (const [id, version] of [
    ['甲', 1],
    ['乙', 2],
  ] as const) {
    const made = await putPhotograph({ id, room: '客厅', label: '客厅' }, `#ff88${version}0`);
    Object.assign(made, { vdGenerationContext: { generatorId: 'render', generationRunId: id, version } });
    takeResults(live());
    // Here the words are written between the two renderings, when 甲 is the only picture, and have
    // to hold on through the arrival of 乙 and the deletion of 甲.
    if (version === 1)
      live().vdLayout = { ...live().vdLayout, columns: 1, pageCopy: [{ start: 0, title: '旧文', body: '' }] };
  }
  deleteNodes(new Set(['甲']));
  openLayoutEditor(live());
  await press('下一页 →');
  const title = page.getByLabelText('当前页标题');
  await expect.element(title).toHaveValue('旧文');
  for (const words of ['光从湖面折入。', copy('湖光')]) says(words);
  await press(/^生成整册文案/);
  await expect.element(title).toHaveValue('湖光');
  await expect.element(page.getByText('换回原来的文案')).toBeVisible();
  // The helper is declared further down. That works because test bodies run only after the whole
  // module has been evaluated.
  await undoKeys();
  await expect.element(title).toHaveValue('旧文');
});

test('nothing more is bought for a book that has been deleted, nor by a press that was meant for the end', async () => {
  openLayoutEditor(await putBook());
  let answer = () => {};
  says('光从湖面折入。');
  says(copy('湖光'), new Promise<void>((resolve) => (answer = resolve)));
  // The second click comes at once after the first. It must neither stop the work that has just
  // begun nor begin another, so exactly two calls follow: the concept and the held first page.
  await page.getByRole('button', { name: /^生成整册文案/ }).dblClick();
  await expect.poll(() => engine.calls.length).toBe(2);
  deleteNodes(new Set([book]));
  answer();
  // The node has left the canvas, so an object with its id stands in to ask whether work is still
  // going on. Only when there is none can the count of calls be taken as final.
  await expect.poll(() => workOn({ vdId: book } as CanvasNode)).toBeUndefined();
  expect(engine.calls).toHaveLength(2);
});

test('a workflow knows how many texts a book still needs, also for pictures that it makes itself', async () => {
  const card = await putBook({ pageCopy: [{ start: 1, title: '旧文', body: '写好的。' }] });
  const texts = (along: string[] = []) =>
    nodeKind('layout')?.work?.ahead?.(card, { goesOn: true, along: new Set(along) }).questions;
  // The concept and the two pages that have no words yet; 旧文 is not asked for again.
  expect(texts()).toBe(3);
  await putNode({ id: 'render', type: 'generator', x: 0, y: 1900, params: { batch: 2 } });
  connect({ from: '客厅', to: 'render', port: 'structure' });
  connect({ from: 'render', to: book, port: 'media' });
  // The batch of 2 promises two more pages, but only when the generator runs along with the book:
  // 3 + 2 = 5. Without it the number stays 3.
  expect([texts(), texts(['render', book])]).toEqual([3, 5]);
});

test('who stops still gets the page that has been asked for, and buys no other', async () => {
  openLayoutEditor(await putBook());
  let answer = () => {};
  says('光从湖面折入。');
  says(copy('湖光'), new Promise<void>((resolve) => (answer = resolve)));
  await press(/^生成整册文案/);
  await status().toHaveTextContent('正在撰写第 1/3 页文案');
  await expect.element(page.getByRole('button', { name: '下移：客厅正视' })).toBeDisabled();
  // A press that comes too soon after the work has begun would not be taken as one to stop it.
  await reaction();
  await press('停止');
  // Released only after the stop: the page was already asked for, so its text is kept, while 主卧
  // and 书房 are never requested.
  answer();
  await status().toHaveTextContent('已停止');
  await status().not.toHaveClass('failed');
  expect([engine.calls.length, ...titles(live())]).toEqual([2, '湖光', '主卧', '书房']);
  // Closes without a question, because the text went to the node when it arrived and nothing waits
  // to be saved.
  await press('关闭');
  // The node has all of it.
  expect(document.querySelector('.dialog-card')).toBeNull();
});

test('the editor can be closed while a model writes: nothing is lost, and the user hears of the end', async () => {
  openLayoutEditor(await putBook());
  let answer = () => {};
  says('光从湖面折入。', new Promise<void>((resolve) => (answer = resolve)));
  for (const title of ['湖光', '灯下', '窗前']) says(copy(title));
  await press(/^生成整册文案/);
  await expect.poll(() => engine.calls.length).toBe(1);
  await press('关闭');
  expect(document.querySelector('.dialog-card')).toBeNull();
  answer();
  // The whole list is compared, so this one message is all that the user gets to hear, and it
  // names the book, as its editor is no longer open.
  await expect.poll(toasts).toEqual(['「王宅」已生成封面概念和 3 页文案']);
  expect(titles(live())).toEqual(['湖光', '灯下', '窗前']);
});

test('texts reach a book that has left the canvas meanwhile, and the draft of its editor', async () => {
  const card = await putBook();
  // Taken before any text is written. Whatever the book shows after it is put back from this
  // record must have been delivered to it later.
  const record = nodeKind('layout')?.write(card);
  if (!record) throw new Error('there are books');
  const disk: { text: string | null } = { text: null };
  // Plays the disk: the last draft written is kept, so that the same text can be offered again
  // after the project has been left and opened anew.
  answers['draft:write'] = ({ text }: { text: string | null }) => {
    disk.text = text;
    return true;
  };
  openLayoutEditor(card);
  await page.getByLabelText('副标题').fill('一期');
  let answer = () => {};
  says('光从湖面折入。', new Promise<void>((resolve) => (answer = resolve)));
  await press(/^生成整册文案/);
  await expect.poll(() => engine.calls.length).toBe(1);
  // The concept is still on its way when the canvas is cleared and another project opened. The
  // remaining pages are asked for all the same, which the count of four calls below shows.
  clearScene();
  openProject('公寓');
  expect(document.querySelector('.book-editor')).toBeNull();
  await expect.poll(() => disk.text).toContain('一期');
  for (const title of ['湖光', '灯下', '窗前']) says(copy(title));
  answer();
  await expect.poll(() => engine.calls.length).toBe(4);

  clearScene();
  openProject('别墅');
  await putNode(record);
  // The book is on the canvas again, and this event gives the texts that came in its absence their
  // chance to be put in.
  dispatchEvent(new Event('project-ready'));
  await expect.poll(() => titles(live())).toEqual(['湖光', '灯下', '窗前']);
  answers['draft:read'] = () => disk.text;
  openLayoutEditor(live());
  await press('继续编辑');
  await expect.element(page.getByLabelText('副标题')).toHaveValue('一期');
  // The draft was begun before the concept arrived. Going on with it must show both: the subtitle
  // typed by the user and the text that came later.
  await expect.element(page.getByLabelText('设计概念')).toHaveValue('光从湖面折入。');
  await press('保存');
  expect([live().vdLayout.subtitle, ...titles(live())]).toEqual(['一期', '湖光', '灯下', '窗前']);
});

test('what an earlier version has kept of a book is offered, too', async () => {
  const card = await putBook();
  // Only the subtitle differs from the book on the canvas, so the field tells which of the two the
  // editor has opened.
  const layout = { ...card.vdLayout, subtitle: '一期' };
  answers['draft:read'] = () => JSON.stringify({ layout, awaited: [] });
  openLayoutEditor(card);
  await press('继续编辑');
  await expect.element(page.getByLabelText('副标题')).toHaveValue('一期');
  await press('保存');
  expect([live().vdLayout.subtitle, live().vdLayout.items.length]).toEqual(['一期', 3]);
});

test('what is typed stays as it is typed, and goes with its picture', async () => {
  openLayoutEditor(await putBook());
  await press('下一页 →');
  const body = page.getByLabelText('当前页文案');
  await body.fill('光 ');
  // The blank at the end must stay while the user is typing, or the next word would stick to this
  // one. In the same way an emptied field stays empty and does not fall back to a text of its own.
  await expect.element(body).toHaveValue('光 ');
  await body.fill('');
  await expect.element(body).toHaveValue('');
  await body.fill('光在墙上。');
  await press('下移：客厅正视');
  await press('移出画册：书房正视');
  await expect.element(page.getByRole('img', { name: '第 2 页' })).toBeVisible();
  await press('保存');
  const { vdLayout: layout } = live();
  expect(layout.items.map(({ room }) => room)).toEqual(['主卧', '客厅']);
  // Compares each page with the typed body: 主卧 now comes first and must not have it, 客厅 comes
  // second and must have kept it.
  expect(layoutMediaPages(layout).map((each) => layoutPageCopy(layout, each).body === '光在墙上。')).toEqual([
    false,
    true,
  ]);
});

const undoKeys = () => userEvent.keyboard('{Control>}z{/Control}');

test('Ctrl+Z brings the words of one page into no other, whether another page is in view or pages are parted anew', async () => {
  openLayoutEditor(await putBook());
  await press('下一页 →');
  const body = page.getByLabelText('当前页文案');
  // Two ways to get another page under the same field: turning to the next one, or choosing three
  // columns so that the pictures are shared out differently.
  for (const [leave, comeBack] of [
    ['下一页 →', '← 上一页'],
    ['3', '1'],
  ] as const) {
    await body.fill('光在墙上。');
    await press(leave);
    // Read after leaving, so it is the text of the page now in view. The keys must not change it,
    // though the browser may still remember letters typed in this field for the page before.
    const { value } = body.element() as HTMLTextAreaElement;
    await undoKeys();
    await expect.element(body).toHaveValue(value);
    await press(comeBack);
    await expect.element(body).toHaveValue('光在墙上。');
  }
});

test('a page can leave while its words are being typed: they stay with its pictures', async () => {
  openLayoutEditor(await putBook());
  for (let turn = 0; turn < 2; turn += 1) await press('下一页 →');
  const title = page.getByLabelText('当前页标题');
  await title.click();
  await userEvent.keyboard('的光');
  const { vdLayout: layout } = live();
  // 客厅 goes while the title of 主卧 has the cursor. The view keeps its place and now shows 书房, so
  // the typed letters have to follow 主卧 to the page before it.
  live().vdLayout = { ...layout, items: layout.items.slice(1) };
  refreshCanvas();
  await expect.element(title).toHaveValue('书房');
  await press('← 上一页');
  await expect.element(title).toHaveValue('主卧的光');
});

test('Ctrl+Z takes back what was typed last, wherever the cursor is, and then the picture that was taken out before', async () => {
  openLayoutEditor(await putBook());
  await press('移出画册：书房正视');
  const title = page.getByLabelText('标题', { exact: true });
  await title.click();
  await userEvent.keyboard('ab');
  await press('下一页 →');
  const picture = page.getByRole('button', { name: '移出画册：书房正视' });
  // Both letters go with one press, though the field is not on the page just turned to. The
  // picture was taken out earlier and has to wait for the second press.
  await undoKeys();
  await expect.element(title).toHaveValue('王宅');
  expect(picture.elements()).toHaveLength(0);
  await undoKeys();
  await expect.element(picture).toBeVisible();
});

test.each([
  ['pages are parted anew', '的光', () => press('3')],
  ['the text ends with a blank', '的光 ', () => press('杂志叙事')],
])('where the browser has nothing to take back, as %s, Ctrl+Z brings the picture back', async (_, text, leave) => {
  openLayoutEditor(await putBook());
  await press('移出画册：书房正视');
  await press('下一页 →');
  await page.getByLabelText('当前页标题').click();
  await userEvent.keyboard(text);
  await leave();
  // It takes letters back one by one.
  for (let step = 0; step < 4; step += 1) await undoKeys();
  await expect.element(page.getByRole('button', { name: '移出画册：书房正视' })).toBeVisible();
});

test('letters arrive in the field where the user has pressed Ctrl+Z, also when the page has got its first picture back', async () => {
  openLayoutEditor(await putBook());
  await press('下一页 →');
  await press('移出画册：客厅正视');
  const title = page.getByLabelText('当前页标题');
  await title.click();
  await undoKeys();
  await expect.element(title).toHaveValue('客厅');
  // Typed without another click: the cursor has to be in the title still, although the page behind
  // it changed when 客厅 came back.
  await userEvent.keyboard('{End}的光');
  await expect.element(title).toHaveValue('客厅的光');
});

test('Ctrl+Z takes back nothing that is older than the picture, nor the picture before what was typed since', async () => {
  openLayoutEditor(await putBook());
  const title = page.getByLabelText('标题', { exact: true });
  const picture = (room: string) => page.getByRole('button', { name: `移出画册：${room}正视` });
  await title.click();
  await userEvent.keyboard('{End}a');
  await press('移出画册：书房正视');
  await press('下一页 →');
  await page.getByLabelText('当前页标题').click();
  await userEvent.keyboard('b');
  await press('下一页 →');
  // The page on which b was typed is no longer in view, so one press goes to the picture. The
  // letter a is older than that and stays.
  await undoKeys();
  await expect.element(picture('书房')).toBeVisible();
  await expect.element(title).toHaveValue('王宅a');

  await press('移出画册：书房正视');
  await title.click();
  await userEvent.keyboard('{End}c');
  await press('移出画册：主卧正视');
  // The first press returns 主卧, the second removes c. 书房 was taken out before c was typed and so
  // remains out.
  for (let step = 0; step < 2; step += 1) await undoKeys();
  await expect.element(title).toHaveValue('王宅a');
  expect(picture('书房').elements()).toHaveLength(0);
  await expect.element(picture('主卧')).toBeVisible();
});

test('what was typed for a page is taken back also after another shape was chosen, and its field shows what the page says', async () => {
  openLayoutEditor(await putBook({ columns: 2 }));
  await press('下一页 →');
  const title = page.getByLabelText('当前页标题');
  await title.click();
  await userEvent.keyboard('{End}a');
  await press('1:1 方版');
  await undoKeys();
  await expect.element(title).toHaveValue('客厅 / 主卧 / 书房');
  await press('移出画册：书房正视');
  // The title follows the pictures again, which shows that undo has left the page without words of
  // its own rather than with a copy of the old title.
  await expect.element(title).toHaveValue('客厅 / 主卧');
});

test('a picture that is taken out does not come back by the generator that has made it', async () => {
  await putBook();
  await putNode({ id: 'render', type: 'generator', x: 0, y: 900 });
  // Makes one of the book's own pictures count as a result of the connected generator, which could
  // therefore bring it in again.
  Object.assign(nodeById('书房') ?? {}, { vdGenerationContext: { generatorId: 'render', version: 1 } });
  connect({ from: 'render', to: book, port: 'media' });
  openLayoutEditor(live());
  await press('移出画册：书房正视');
  await press('保存');
  openLayoutEditor(live());
  // Read after the editor has been opened a second time, since that is another moment at which
  // results may be taken in.
  expect(live().vdLayout.items.map(({ room }) => room)).toEqual(['客厅', '主卧']);
});

test('a picture keeps the name that it had when its book was saved, also when its photograph is deleted', async () => {
  await putBook();
  const photograph = await putPhotograph({ id: '照片', label: 'IMG_2041' });
  const result = await putPhotograph({ id: '结果', label: '奶油风 · 机位 1' }, '#ff8800');
  // The result points to the photograph that it was made from. The picture in the book takes its
  // name from there, and its own label becomes the view.
  Object.assign(result, { vdGenerationContext: { generatorId: 'render', version: 1, sourceNodeId: '照片' } });
  createGraphEdge(result, live());
  // Renamed after the connection was made. The name at the time of saving is the one that must
  // last: 门厅, not IMG_2041.
  photograph.vdLabel = '门厅';
  openLayoutEditor(live());
  await page.getByLabelText('标题', { exact: true }).fill('王宅一期');
  await press('保存');
  deleteNodes(new Set(['照片']));
  expect(takeBook(live()).layout.items.at(-1)).toMatchObject({ label: '门厅', view: '奶油风 · 机位 1' });
});

test('a client gets no holes that the designer has not heard of', async () => {
  const pages: string[] = [];
  const saved: object[] = [];
  Object.assign(answers, {
    'export:dropPDF': () => void pages.splice(0),
    'export:pdf': (book: object) => {
      saved.push(book);
      return '/desk/王宅.pdf';
    },
  });
  const { fetch } = window;
  // Catches the pages on their way out and notes their type; every other request goes on to the
  // real fetch.
  window.fetch = async (address, options) => {
    if (!String(address).startsWith('book-pages/') || !(options?.body instanceof Blob)) return fetch(address, options);
    pages.push(options.body.type);
    return new Response();
  };
  const gone = { src: 'data:image/png;base64,AAAA', label: '玄关', room: '玄关' };
  const card = await putBook();
  card.vdLayout = { ...card.vdLayout, items: [...card.vdLayout.items, gone] };
  openLayoutEditor(card);
  await press('导出整套 PDF');
  await expect.element(page.getByText('「玄关」无法读取')).toBeVisible();
  await page.getByRole('button', { name: '取消' }).last().click();
  // The question has closed and only the editor's own dialog is left, so the export has ended and
  // the zeros below are final.
  await expect.poll(() => document.querySelectorAll('.dialog-card').length).toBe(1);
  expect([pages.length, saved.length]).toEqual([0, 0]);
  await press('导出整套 PDF');
  await press('仍然导出');
  await expect.poll(() => toasts().at(-1)).toBe('已导出方案册 PDF：/desk/王宅.pdf');
  // The cover, the three rooms and the page whose picture cannot be read: 1 + 3 + 1 = 5.
  expect(pages).toEqual(Array(5).fill('image/jpeg'));
  expect(saved).toMatchObject([{ aspect: '16:9', title: '王宅' }]);

  answers['export:png'] = () => '/desk/第 5 页.png';
  // Four steps from the cover lead to the fifth page, the one with the picture that cannot be
  // read.
  for (let turn = 0; turn < 4; turn += 1) await press('下一页 →');
  await press('导出当前页 PNG');
  await expect.element(page.getByText('「玄关」无法读取')).toBeVisible();
  await press('仍然导出');
  await expect.poll(() => toasts().at(-1)).toBe('已导出排版：/desk/第 5 页.png');
});

test('behind an empty list, the page that is seen is exported, and the user sees that it is', async () => {
  await putNode({ id: book, type: 'layout', x: 0, y: 900, layout: { title: '王宅' } });
  const item = (name: string) => ({ ...newSoftItem(), name });
  await putNode({ id: 'empty', type: 'soft', x: 900, y: 900 });
  await putNode({ id: 'list', type: 'soft', x: 900, y: 1900, soft: { items: [item('沙发'), item('落地灯')] } });
  for (const from of ['empty', 'list']) connect({ from, to: book, port: 'soft' });
  const files: string[] = [];
  answers['export:png'] = async (picture) => {
    // Looked at while the file is being handed over, the moment at which the user has to be told
    // that the export is running.
    expect(document.querySelector('#export-progress')?.textContent).toContain('正在导出');
    files.push(String(picture));
    return '/desk/页.png';
  };
  openLayoutEditor(live());
  // The board and the list of the first one say that it is empty.
  await press('下一页 →');
  await press('下一页 →');
  await expect.element(page.getByText('3 / 4')).toBeVisible();
  await press('导出当前页 PNG');
  await expect.poll(() => files.length).toBe(1);
  // For the client, it is the first.
  const shown = takeBook(live());
  const told = { ...shown, softs: shown.softs.filter(({ items }) => items.length > 0) };
  const { file } = await layoutPageFile(told, 0, { width: 3200, height: 1800, type: 'image/png' });
  // Compared outside of expect, so that a failure does not print two whole pictures as text.
  expect(files[0] === (await asDataURL(file))).toBe(true);
});

test('what an empty list says to the designer reaches no client', async () => {
  await putNode({ id: book, type: 'layout', x: 0, y: 900, layout: { title: '王宅' } });
  await putNode({ id: 'list', type: 'soft', x: 900, y: 900 });
  connect({ from: 'list', to: book, port: 'soft' });
  openLayoutEditor(live());
  // The designer sees two pages, yet neither has anything for a client, so both exports end with a
  // message and not with a file.
  await expect.element(page.getByText('1 / 2')).toBeVisible();
  await press('导出当前页 PNG');
  await expect.poll(() => toasts().at(-1)).toBe('PNG 导出失败：这一页还没有内容，没有可导出的');
  await press('导出整套 PDF');
  await expect.poll(() => toasts().at(-1)).toBe('PDF 导出失败：请先连接效果图或软装清单');
});

test('a picture goes up as often as its button is pressed at one spot', async () => {
  openLayoutEditor(await putBook());
  const button = page.getByRole('button', { name: '上移：书房正视' }).element();
  button.scrollIntoView({ block: 'end' });
  // Measured once. The second click goes to the same spot on the screen and not to the same
  // element, so it succeeds only if the list has brought the moved row's button back under the
  // pointer.
  const { x, y } = button.getBoundingClientRect();
  for (let press = 0; press < 2; press += 1)
    document
      .elementFromPoint(x + 12, y + 12)
      ?.closest('button')
      ?.click();
  const names = [...document.querySelectorAll('.book-pictures b')].map((name) => name.textContent);
  expect(names).toEqual(['1. 书房正视', '2. 客厅正视', '3. 主卧正视']);
});
