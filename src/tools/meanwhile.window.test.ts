/*
 * Checks in a browser that a tool finishes its work on the picture the user saw when he began,
 * even if the canvas changes before he confirms. TOOLS holds what the user does; each entry takes
 * a callback and calls it between his first steps and his last one. MEANWHILE and TAKEN_BACK hold
 * what that callback can do to the canvas. The picture 红 starts out red and what comes later is
 * green, so the colour that a tool returns tells which picture it used.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../page/styles/index.css';
import { clickOn } from '../canvas/cards/test-cards';
import { addToCapture, beginCreationCapture, commitCreationCapture } from '../canvas/editing/history/creation';
import { setSelection } from '../canvas/editing/selection/selection';
import { connect, graphStore, restoreGraphEdges } from '../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../canvas/kinds/groups/collapse';
import { afterMutation } from '../canvas/stage/after-mutation';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { clearScene } from '../canvas/stage/clearing';
import { historyDepth, redo, undo } from '../canvas/stage/history/history';
import { mediaNodeSource } from '../canvas/stage/media/sources';
import { nodeKind } from '../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../canvas/stage/node-list';
import { projectScope } from '../canvas/stage/project-scope';
import { selection } from '../canvas/stage/selection';
import { cardPictures, pictureTransform } from '../canvas/stage/textures/card-pictures';
import { setView } from '../canvas/stage/view/view';
import { hands } from '../canvas/test-hands';
import { pictureURL, putNode, toasts } from '../canvas/test-nodes';
import { asRecord } from '../contract/plain';
import { generatorInputs } from '../generation/inputs';
import { saveConfig } from '../providers/engine-configs';
import { runningJobs } from '../shell/lasting-work';
import { openChat } from './asking/chat-dialog';
import { openToolFromNode } from './card/open-tool-from-node';
import { createToolNode } from './create-tool';
import { runLayerSeparation } from './layers/separate-layers';
import { isMarkNode } from './marking/cameras';
import { openMarkup } from './marking/editor/open-mark-editor';
import { showMarkPromptMenu } from './marking/prompt-menu';
import { makeBlue, pixelsOf, sentIn } from './masked-edit/test-pictures';
import { openTestTools, pointOnPicture } from './test-tools';
import { isToolNode, type ToolNode } from './tool-node';

await page.viewport(1200, 800);
const { engine, answers } = openTestTools();

const [RED, GREEN] = ['#c00000', '#00c000'];

/** A picture that the generator has made, for one of its cameras. */
function put(id: string, color: string, run: string, cameraIndex: number) {
  // The later run is dated one day after the first, so the two can be put in order by time.
  const createdAt = new Date(Date.UTC(2026, 0, run === 'later' ? 2 : 1)).toISOString();
  // All pictures name the generator that toolOn puts. 红 has camera index 1, so one with index 0 of
  // the same run stands before it although it comes later.
  const generationContext = { version: 1, generatorId: 'g', generationRunId: run, cameraIndex, createdAt };
  const src = pictureURL(900, 600, color);
  return putNode({ id, type: 'image', x: -3000, y: 0, ow: 900, oh: 600, src, label: id, generationContext });
}

/** A tool that works on what a generator makes: of its run, the second picture has come first. */
async function toolOn(kind: string): Promise<ToolNode> {
  answers['draft:read'] = () => null;
  const generator = await putNode({ id: 'g', type: 'generator', x: -5000, params: {} });
  await put('红', RED, 'first', 1);
  const card = createToolNode(kind, generator, { at: { x: 0, y: 0 } });
  setView({ x: 0, y: 0, scale: 1 });
  await seen(card);
  return card;
}

/**
 * Waits until pictureTransform has a value for each picture on the card, so that a drag has a
 * picture to land on.
 */
const seen = (card: ToolNode) =>
  expect.poll(() => cardPictures(card).every((picture) => pictureTransform(picture))).toBe(true);
/**
 * The card as it stands on the canvas now. Clearing and restoring the scene makes new node objects
 * with the old ids, so the object that a test holds may be out of date.
 */
const now = (card: ToolNode) => nodeById(card.vdId) as ToolNode;

/** What can happen while the user draws, writes or chooses. */
const MEANWHILE: Record<string, () => unknown> = {
  'the first picture of the run': () => put('绿', GREEN, 'first', 0),
  'another run': () => put('绿', GREEN, 'later', 0),
  'a new picture in the same card': async () => {
    // The node and its id stay and the address changes: a tool that kept the id alone and read the
    // picture at the end would send green.
    Object.assign(nodeById('红') ?? {}, { vdSrc: pictureURL(900, 600, GREEN) });
    afterMutation();
  },
  'a merge': async () => {
    await put('绿', GREEN, 'later', 0);
    setSelection(['红', '绿'].flatMap((id) => nodeById(id) ?? []));
    toggleCollapseSelection();
  },
  'an undo of another run': async () => {
    // Recorded as a step of its own, so that the undo takes away this picture and not the card,
    // which is older.
    arrive(await put('绿', GREEN, 'later', 0));
    await undo();
  },
  'an undo of a merge': async () => {
    // Here the green picture comes without a step of its own, so the undo is spent on the merge
    // and both pictures are separate again.
    await MEANWHILE['a merge']?.();
    await undo();
  },
  'what another computer has saved': async () => {
    // Written out before the scene is cleared; nodes whose kind yields no record are dropped from
    // the list.
    const records = canvasNodes().flatMap((node) => nodeKind(node.vdType)?.write(node) ?? []);
    // Copied into an array, so that emptying the store does not empty the list as well.
    const edges = [...graphStore().edges.values()];
    clearScene();
    for (const record of records) await putNode(record);
    // Edges name their ends by id, so the nodes have to be back first.
    restoreGraphEdges(edges);
    await put('绿', GREEN, 'later', 0);
  },
};

/** Pictures come as an undo step. */
function arrive(picture: CanvasNode): void {
  // What is added between begin and commit makes one step, so a single undo takes the picture
  // away.
  const capture = beginCreationCapture();
  addToCapture(capture, picture);
  commitCreationCapture(capture);
}

/** What can be taken back while the user is at it: the thing itself that he works on. */
const TAKEN_BACK: Record<string, () => unknown> = {
  async 'its card'() {
    // Goes back step by step until no tool is left, so what was done after the card came, such as
    // a drawn mark, is undone before the card itself.
    while (canvasNodes().some(isToolNode)) await undo();
  },
  async 'its picture'() {
    // 红 was put without a step. Recording it now as the newest creation lets one undo remove it
    // while the card, an older step, stays.
    arrive(nodeById('红') as CanvasNode);
    await undo();
  },
};

const say = async (words: string) => {
  const field = await vi.waitUntil(() => document.querySelector<HTMLTextAreaElement>('.dialog-card textarea'));
  field.value = words;
  field.focus();
  hands.press('Enter');
};
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const opened = async () => {
  // The sheet is measured once, and the function turns fractions of it into window coordinates: on
  // a sheet that begins at 100 and is 800 wide, 0.3 gives 100 + 240 = 340.
  const sheet = await vi.waitUntil(() => document.querySelector('.editor-sheet:last-of-type'));
  const { left, top, width, height } = sheet.getBoundingClientRect();
  return (x: number, y: number) => ({ x: left + x * width, y: top + y * height });
};

/** Which picture was sent, away from all that was drawn. */
async function colourOf(address: unknown): Promise<string> {
  // In a picture of 900 by 600 this is the pixel at 45, 30, near the corner, while the drags cover
  // 0.3 to 0.7.
  const [red, green] = (await pixelsOf(address))(0.05, 0.05);
  return red > green ? 'red' : 'green';
}
const sent = async () => {
  await vi.waitFor(() => expect(engine.calls.length).toBeGreaterThan(0));
  // The first picture of the first call. sentIn keeps the mask apart, so it cannot be mistaken for
  // the picture.
  return colourOf(engine.calls.map(sentIn)[0]?.pictures[0]);
};
/**
 * Reads the marks as a generator is given them, not from the fields of the card, and finds the
 * camera by the picture it belongs to. Gives undefined where there is none.
 */
const markOn = (card: ToolNode, id: string) =>
  generatorInputs()
    .markCameras?.(now(card))
    .find(({ sourceId }) => sourceId === id);

/** What the user does with each tool, and the picture that it was done to in the end. */
const TOOLS: Record<string, (meanwhile: () => unknown) => Promise<string>> = {
  async 局部重绘(meanwhile) {
    const card = await toolOn('inpaint');
    engine.usual = makeBlue;
    hands.drag(pointOnPicture(card, 0.3, 0.3), pointOnPicture(card, 0.7, 0.7));
    clickOn(card, '生成重绘');
    await vi.waitUntil(() => document.querySelector('.dialog-card textarea'));
    // The area is drawn and the dialog is open, but the words are still to come: the order must go
    // out with the picture from before.
    await meanwhile();
    await say('换成绿植');
    return sent();
  },
  async 'the large editor of 局部重绘'(meanwhile) {
    const card = await toolOn('inpaint');
    engine.usual = makeBlue;
    openToolFromNode(card);
    const at = await opened();
    hands.drag(at(0.3, 0.3), at(0.7, 0.7));
    await meanwhile();
    await page.getByLabelText('修改要求').fill('换成绿植');
    await press('生成');
    return sent();
  },
  async 图像分层(meanwhile) {
    saveConfig('volc', { apiKey: 'any', baseURL: 'https://layers.example/api/v3', model: '' });
    const card = await toolOn('mark');
    setSelection([nodeById('红')].flatMap((node) => node ?? []));
    // Not awaited, because it asks for words that are given further down.
    void runLayerSeparation(selection()[0] ?? card);
    await vi.waitUntil(() => document.querySelector('.dialog-card textarea'));
    await meanwhile();
    await say('沙发');
    return sent();
  },
  async 岚筑对话(meanwhile) {
    await toolOn('mark');
    saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
    openChat(nodeById('红') ?? null);
    await page.getByLabelText('问题').fill('沙发是什么颜色？');
    await meanwhile();
    await press('发送');
    const colour = await sent();
    // Closes the chat, since the test afterwards waits until no dialog or editor is left.
    hands.press('Escape');
    return colour;
  },
  async 'the request of 标记'(meanwhile) {
    const card = await toolOn('mark');
    if (isMarkNode(card)) showMarkPromptMenu(card, { x: 0, y: 0 }, 'local');
    await page.getByRole('menuitem', { name: '本机位：自定义补充…' }).click();
    await vi.waitUntil(() => document.querySelector('.dialog-card textarea'));
    await meanwhile();
    await say('换成绿植');
    // The words must have reached 红 before it means anything that 绿 has no mark.
    await vi.waitFor(() => expect(markOn(card, '红')?.instruction).toBe('换成绿植'));
    return markOn(card, '绿')?.isMarked ? 'green' : 'red';
  },
  async 'the large editor of 标记'(meanwhile) {
    const card = await toolOn('mark');
    openToolFromNode(card);
    const at = await opened();
    hands.drag(at(0.3, 0.3), at(0.7, 0.7));
    await meanwhile();
    await press('完成');
    expect(markOn(card, '红')?.isMarked).toBe(true);
    return markOn(card, '绿')?.isMarked ? 'green' : 'red';
  },
  async 'a marked copy'(meanwhile) {
    await toolOn('mark');
    setSelection([nodeById('红')].flatMap((node) => node ?? []));
    // Not awaited, as the editor that it opens is worked in below.
    void openMarkup();
    const at = await opened();
    hands.drag(at(0.3, 0.3), at(0.7, 0.7));
    await meanwhile();
    await press('保存标记图');
    // The copy is a node of its own, found by a label that carries the name of 红; its colour shows
    // which picture was marked.
    const copy = await vi.waitUntil(() => canvasNodes().find(({ vdLabel }) => vdLabel === '标记图 · 红'));
    return colourOf(mediaNodeSource(copy));
  },
};

// Seven tools with seven events each make 49 cases.
test.for(Object.keys(TOOLS).flatMap((tool) => Object.keys(MEANWHILE).map((news) => [tool, news] as const)))(
  '%s works on what the user has seen, whatever comes meanwhile: %s',
  async ([tool, news]) => {
    // Red is right even where the node 红 itself got a green picture: what counts is what was seen,
    // not what the node holds in the end.
    expect(await TOOLS[tool]?.(MEANWHILE[news] ?? (() => {}))).toBe('red');
    await vi.waitFor(() => expect(document.querySelector('.dialog-card, .editor-shell')).toBe(null));
    // What still works on a picture would keep the next tool from it.
    await vi.waitFor(() => expect(runningJobs(projectScope())).toBe(0));
  },
);

test.each([
  ['局部重绘', 'its card', '来源已删除，1 张没有下单'],
  ['局部重绘', 'its picture', '来源已删除，1 张没有下单'],
  ['图像分层', 'its picture', '来源已删除，1 张没有下单'],
  ['the request of 标记', 'its card', '标记卡已不在画布上，这条要求没有写入'],
  ['the request of 标记', 'its picture', '这次的标记留在原图上'],
  ['the large editor of 标记', 'its card', '这次编辑已为你保留'],
  ['the large editor of 标记', 'its picture', '这次的标记留在原图上'],
])('%s says so when an undo has taken away %s, and a redo brings back what was drawn', async (tool, what, words) => {
  const cards = () => canvasNodes().filter(isToolNode);
  const records = () => cards().map((card) => nodeKind(card.vdType)?.write(card));
  let before: unknown;
  // It waits for what never comes.
  void TOOLS[tool]?.(async () => {
    // Taken after the user's first steps and before the undo, so that it holds what he has drawn
    // so far.
    before = records();
    await TAKEN_BACK[what]?.();
  }).catch(() => {});
  await vi.waitFor(() => expect(toasts().at(-1)).toContain(words));
  expect(engine.calls).toEqual([]);
  // Where the picture was taken away and the card is still there, no card has to be brought back.
  if (cards().length) return;
  // Runs through all steps that were undone; the record of the card must then equal the earlier
  // one, marks included.
  while (historyDepth().redo) await redo();
  expect(records()).toEqual(before);
});

test('a mark that is being drawn as another run brings its picture stays on the one that was seen, and the user is told', async () => {
  const card = await toolOn('mark');
  const later = await put('绿', GREEN, 'later', 0);
  const context = 'vdGenerationContext' in later && later.vdGenerationContext;
  // Changes the generator alone. Run, camera and time stay, so with 'g' the picture counts as one
  // of the later run.
  const belongTo = (generatorId: string) => {
    Object.assign(later, { vdGenerationContext: { ...asRecord(context), generatorId } });
    afterMutation();
  };
  // It belongs to a different generator at first, so the card still shows 红 when the drag begins.
  belongTo('another');
  await seen(card);
  // The callback makes 绿 the source in the middle of the stroke.
  hands.drag(pointOnPicture(card, 0.3, 0.3), pointOnPicture(card, 0.7, 0.7), {}, () => belongTo('g'));
  expect([markOn(card, '红')?.isMarked, markOn(card, '绿')?.isMarked, card.vdSourceId]).toEqual([true, false, '绿']);
  expect(toasts().at(-1)).toContain('标记留在原图上');
  // The card shows what its marks belong to.
  expect(mediaNodeSource(cardPictures(card)[0])).toBe(mediaNodeSource(later));
  connect({ from: '红', to: card.vdId, port: 'image' });
  // With 红 connected by an edge, the card has two cameras, one without strokes and one with a
  // single stroke: the mark was neither lost nor doubled. A card of another kind would give false
  // here and fail.
  expect(isMarkNode(card) && card.vdMarkCameras.map(({ ops }) => ops.length)).toEqual([0, 1]);
});
