/*
 * Plays whole conversations with the assistant and checks which plan its last card shows, in which
 * phase that is, and how many pictures have been ordered. Each test begins with five photographs,
 * one for each room in ROOMS, all selected, and with plans that wait for a yes. Sentences go
 * through say, which waits until the session is idle; in between, tests select, remove or delete
 * pictures and change the recipe as a user would by hand. The engine replies with engine.usual
 * unless a test has put replies into engine.fates. The larger tables give one dialogue a row.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect, newGraphStore } from '../../canvas/graph/open-graph';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { openFreshProject, openProject, openTestNodes, pictureURL, storePicture } from '../../canvas/test-nodes';
import { changeParams } from '../../generation/controls/edits';
import { buildGeneratorGroup, isGeneratorNode } from '../../generation/generator/generator-node';
import { getRecipeSnapshot, replaceRecipe } from '../../generation/recipes/current-recipe';
import { recipeDefaults } from '../../generation/recipes/recipe';
import { storedContext } from '../../generation/results/generation-context';
import { originOf } from '../../generation/results/origin';
import { startGeneration } from '../../generation/start-generation';
import { putGenerator, putPhotograph } from '../../generation/test-photographs';
import { openTestEngine, picture, refusal } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { startReplies } from '../chat/chat-reply';
import { addPictures, clearPictures, followNewSelection, removePicture } from '../context/image-context';
import { currentSession, type Session } from '../conversation/sessions';
import { readSentence } from '../intents/read-request';
import { placePlan, stopPlan } from '../plans/plan-work';
import { beginAnew } from './history';
import { setCopilotMode } from './modes';
import { send } from './send';
import { plansOf, setOffBy } from './set-off';

const answers = openTestNodes();
const engine = openTestEngine(answers);
// Both are started once for all tests here; beforeEach renews the project, the graph and the
// settings, but does not start them again.
startGeneration();
startReplies();

const ROOMS = ['客厅', '主卧', '次卧', '厨房', '书房'];

beforeEach(async () => {
  // Many tests change to auto, where plans may be carried out without a yes, so the mode is put
  // back before anything is said.
  setCopilotMode('confirm');
  openFreshProject();
  newGraphStore();
  openProject(`别墅 ${Math.random()}`);
  replaceRecipe({ ...recipeDefaults(), engineId: 'custom', model: 'flux-pro' });
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  // The chat model and the engines that make pictures answer through the same function, told apart
  // by name. `answer` is read when the call comes, so a test can change it between two sentences.
  engine.usual = async ({ engine: asked }) => (asked === 'openai' ? inWords(answer) : picture(engine.calls.length));
  answer = '原木更耐看。';
  // Put down one after the other, 300 apart, so the order on the canvas is that of ROOMS: 第三张 is
  // 次卧, and 第8张 does not exist.
  for (const [place, room] of ROOMS.entries()) await putPhotograph({ id: room, x: place * 300, room }, '#a7c99a');
  select(...ROOMS);
});

/** What a model says. */
let answer = '';

/**
 * The reply is JSON in a string, in the shape of a chat completion, since the caller gets text and
 * has to parse it.
 */
function inWords(content: string) {
  const text = JSON.stringify({ choices: [{ message: { content } }] });
  return { ok: true as const, reply: { status: 200, type: 'application/json', text, pictures: [] } };
}

/**
 * Makes these pictures the whole context: it is cleared before it follows the selection. choose,
 * further down, does not clear it and so stands for what a user does by hand. An id without a node
 * is dropped, and no ids at all leave nothing selected.
 */
function select(...ids: string[]): void {
  setSelection(
    ids.flatMap((id) => nodeById(id) ?? []),
    true,
  );
  clearPictures();
  followNewSelection();
}

/**
 * Counts orders and not pictures that arrived: one that the engine refused is counted, too.
 * Enlargements do not go through these calls, so tests that need them keep a count of their own.
 */
const bought = () => engine.calls.filter(({ engine: asked }) => asked !== 'openai').length;

function session(): Session {
  const open = currentSession();
  if (!open) throw new Error('no project is open');
  return open;
}

/**
 * Tests also compare this by identity, to tell a new card from the same one still standing there.
 * It is undefined while the conversation has no plan.
 */
const lastPlan = () => plansOf(session()).at(-1);
const planned = () => lastPlan()?.plan.pictures.map(({ id }) => id);

const idle = () => vi.waitFor(() => expect(session().isBusy).toBe(false));

/**
 * Says the lines one by one, each after the run of the one before has ended, and gives back the
 * text of the last message. That is the assistant's answer to the last line.
 */
async function say(...lines: string[]): Promise<string | undefined> {
  for (const line of lines) {
    await send(session(), line);
    await idle();
  }
  return session().conversation.messages.at(-1)?.text;
}

/** A run of five is stopped while four are on their way: the last one is missing. */
async function stop(): Promise<void> {
  // Holds the ends of four orders that stay open until they are called. The plan has to be stopped
  // while all four are open: were they let go first, a place would become free and the fifth order
  // would go out.
  const coming: (() => void)[] = [];
  engine.fates = [1, 2, 3, 4].map((each) => () => new Promise((resolve) => coming.push(() => resolve(picture(each)))));
  await send(session(), '好的');
  await vi.waitFor(() => expect(coming.length).toBe(4));
  const work = lastPlan();
  if (work) stopPlan(session(), work);
  for (const come of coming) come();
  await idle();
}

const fail = () => {
  // One refusal for the first call; the others get the usual reply. After a plan for all five
  // rooms, 客厅 is therefore what is missing, while five orders have been counted.
  engine.fates = [async () => refusal(400, 'safety system')];
  return say('好的');
};

/**
 * Each is tried against the same state of the conversation, and the ones that set the plan off are
 * listed in this order in the table below.
 */
const WORDS = [
  '好的',
  '是的，谢谢',
  '行',
  '可以',
  '没问题',
  '谢谢',
  '继续',
  '接着来',
  '再试一次',
  '重试',
  '继续运行',
  '渲染吧',
  '重新渲染',
  '重来',
  // It is of the furnishing.
  '提取',
];

/** What has come between a plan and the next words, and which of them buy its pictures then. */
test.each([
  ['nothing', () => {}, '好的 是的，谢谢 行 可以 没问题 继续 接着来 继续运行 渲染吧'],
  ['a question', () => say('原木和大理石哪个耐看？'), '继续运行 渲染吧'],
  ['a refusal', () => say('放大第8张'), '继续运行 渲染吧'],
  ['a wish that nobody can carry out', () => say('换个角度'), '继续运行 渲染吧'],
  ['a wish for it', () => say('沙发换成墨绿色'), '好的 是的，谢谢 行 可以 没问题 继续 接着来 继续运行 渲染吧'],
  ['a pause', () => say('先别渲，等客户确认'), '继续 接着来 继续运行 渲染吧'],
  ['thanks', () => say('谢谢'), '继续 接着来 继续运行 渲染吧'],
  ['a remark on one of its pictures', () => say('客厅朝南'), '继续运行 渲染吧'],
  ['a word that one of its pictures is to wait', () => say('厨房等会儿再渲'), '继续运行'],
  ['a stop', stop, '继续 接着来 再试一次 重试 继续运行'],
  ['a failure', fail, '继续 接着来 再试一次 重试 继续运行 渲染吧 重新渲染 重来'],
  [
    'a failure and its reason',
    () => fail().then(() => say('为什么会失败？')),
    '再试一次 重试 继续运行 渲染吧 重新渲染 重来',
  ],
  ['all its pictures', () => say('好的'), ''],
  ['a refusal of it', () => say('停'), ''],
])('after %s, a plan goes on by the words that mean it', async (_between, happens, going) => {
  await say('渲染');
  await happens();
  // Read after what has come between, as that may have put a new card in the place of the first:
  // 沙发换成墨绿色 does, and the words are then meant for the new one.
  const work = lastPlan();
  const before = bought();
  // setOffBy says which plan a sentence would set off, without the sentence being sent. So all
  // words can be tried on one plan, and only 好的 is said in earnest afterwards: it buys five
  // pictures where it is in the list, and none otherwise.
  const isGoing = (words: string) => setOffBy(readSentence(words), session()) === work;
  expect(WORDS.filter(isGoing).join(' ')).toBe(going);
  await say('好的');
  expect(bought() - before).toBe(going.startsWith('好的') ? ROOMS.length : 0);
});

test.each([
  [['渲染全部', '主卧亮一点'], ROOMS, undefined],
  [['渲染全部，主卧亮一点'], ROOMS, undefined],
  [['渲染客厅', '主卧亮一点'], ['主卧'], '主卧亮一点'],
  [['渲染第一张和第二张', '主卧换成深色木地板', '客厅暖一点'], ['客厅'], '客厅暖一点'],
  [['渲染全部', '沙发换成墨绿色'], ROOMS, '沙发换成墨绿色'],
])('no engine reads of a picture what is said of another room: %j', async (said, rooms, told) => {
  await say(...said);
  const details = new Map(lastPlan()?.plan.details());
  expect([planned(), details.get('补充要求')]).toEqual([rooms, told]);
  // With all rooms planned and a wish for 主卧 alone, the wish is not among the demands for the
  // engine; the card lists it with the remark that it is not passed on. Where the plan is for 主卧
  // only, as in the third row, it is an ordinary demand. The comparison by identity works because
  // the rows hold ROOMS itself.
  expect(details.get('主卧亮一点')).toBe(rooms === ROOMS && !told ? '不会传给引擎' : undefined);
});

test('a yes to what a model has asked is an answer to that', async () => {
  // The answer ends in a question, so the next 好的 goes to the model, although a plan for five
  // pictures is still waiting. That nothing has been bought shows it.
  answer = '原木更耐看。要我写一段说明吗？';
  await say('渲染', '原木和大理石哪个耐看？');
  answer = '说明如下。';
  expect([await say('好的'), bought()]).toEqual(['说明如下。', 0]);
  // The next call is the chat model's, so the refusal hits the conversation. 再试一次 then repeats the
  // question to the model and not the plan.
  engine.fates = [async () => refusal(500, 'down')];
  expect(await say('再短一点可以吗？')).toContain('对话模型调用失败');
  expect([await say('再试一次'), bought()]).toEqual(['说明如下。', 0]);
});

test('运行 is of the generators that are selected, and not of what an earlier plan lacks', async () => {
  await say('渲染');
  await fail();
  const before = bought();
  await putGenerator(1);
  // The plan before still lacks the picture that was refused, so 运行 could be taken for that one.
  // The selected generator decides, and its card buys nothing yet.
  select('generator');
  await say('运行');
  expect([lastPlan()?.plan.kind, bought()]).toEqual(['workflow', before]);
  // However many pictures there are, they are not what is run.
  for (let place = 0; place < 24; place += 1)
    await putPhotograph({ id: `${place}`, x: place * 300, y: 900 }, '#a7c99a');
  const shown = lastPlan();
  await say('取消', '全部运行');
  // After 取消 the first card is over, so another object has to be there, again for generators and
  // waiting for a yes.
  expect([lastPlan() === shown, lastPlan()?.plan.kind, lastPlan()?.phase]).toEqual([false, 'workflow', 'ready']);
});

test('a run is of the generators that were selected for its card', async () => {
  await putGenerator(1);
  // A second generator with a batch of two, so the numbers bought tell which of them has run: one
  // picture for the first, two for this one.
  buildGeneratorGroup({ id: 'other', type: 'generator', x: 900, params: { engineId: 'custom', batch: 2 } });
  afterMutation();
  connect({ from: '客厅', to: 'other', port: 'structure' });
  select('generator');
  await say('运行');
  // Emptying the selection does not change what the card is for: it still runs its generator and
  // buys one picture.
  setSelection([]);
  await say('好的');
  expect(bought()).toBe(1);
  select('generator');
  await say('运行');
  select('other');
  await say('好的');
  // With the other generator selected, 好的 buys nothing: the 1 is from the first run. The card is
  // over all the same, and the next 运行 makes one for the generator that is selected now.
  expect([lastPlan()?.phase, lastPlan()?.plan.nodeIds, bought()]).toEqual(['done', ['generator'], 1]);
  select('other');
  await say('运行');
  expect([lastPlan()?.phase, lastPlan()?.plan.nodeIds, bought()]).toEqual(['ready', ['other'], 1]);
  await say('好的');
  // One from the first run and a batch of two from this one.
  expect(bought()).toBe(3);
});

test('who is asked what an order lacks only has to say that', async () => {
  // Nothing is selected and the context is empty, so the order lacks its pictures. 全部 alone
  // completes it, as 第三张 does after a number that does not exist, and 渲染 after pictures without an
  // action.
  select();
  expect(await say('出图')).toContain('请先在画布选中图片');
  await say('全部');
  expect(lastPlan()?.plan.pictures.length).toBe(ROOMS.length);
  expect(await say('渲染第8张')).toContain('没有第 8 张');
  await say('第三张');
  expect(planned()).toEqual(['次卧']);
  expect(await say('好的', '主卧也要')).toContain('要对图片做什么');
  await say('渲染');
  expect(planned()).toEqual(['主卧']);
});

test('the plan for a picture that was the wrong one no longer waits', async () => {
  select('客厅');
  await say('渲染这张');
  // Kept because a later sentence could put another card last. The phase done is also that of a
  // plan that was taken back; that nothing was bought tells it from one that was carried out.
  const wrong = lastPlan();
  expect(await say('不是这张，是左边那张')).toContain('不清楚是哪几张');
  await say('继续运行');
  expect([wrong?.phase, bought()]).toEqual(['done', 0]);
  select(...ROOMS);
  expect(await say('渲染客厅', '不是这张')).toContain('那是哪一张');
  await say('主卧');
  expect(planned()).toEqual(['主卧']);
});

test('其他的不要 leaves the plan for some as it is', async () => {
  await say('渲染客厅', '其他的不要');
  expect([lastPlan()?.phase, bought()]).toEqual(['ready', 0]);
  await say('好的');
  expect(bought()).toBe(1);
});

test('其他的 are those that were not planned yet, and 失败的 what a plan lacks', async () => {
  await say('渲染客厅');
  // The order for 客厅 is refused, yet it has been planned, so 其他的 names the other four and leaves
  // it out.
  await fail();
  await say('其他的也渲一下');
  expect(planned()).toEqual(['主卧', '次卧', '厨房', '书房']);
  await fail();
  const before = bought();
  // In the plan for the other four, the first order was refused and three pictures came. One more
  // order shows that those three are not made again.
  await say('把失败的重新渲一下');
  expect([lastPlan()?.phase, bought() - before]).toEqual(['done', 1]);
});

test.each(['换成夜景', '渲染成夜景', '再来一张', '再各来一张', '重新渲染', '这张换个角度再出一张'])(
  'after a render of one of several pictures, %s is of that one',
  async (words) => {
    await say('渲染客厅', '好的', words);
    // All five rooms are still in the context; without what was rendered last, these words could
    // be of any of them. The card waits, as the mode is confirm.
    expect([lastPlan()?.phase, planned()]).toEqual(['ready', ['客厅']]);
  },
);

test.each(['厨房等会儿再渲', '渲染客厅，厨房等会儿', '先渲客厅，其他的等客户确认', '厨房的台面是什么材质？'])(
  'who says %s and then 渲吧 sees first which pictures that is of',
  async (before) => {
    setCopilotMode('auto');
    await say(before);
    // Counted only now, since some of these sentences order something themselves in auto. What
    // matters is that 好了，渲吧 adds nothing, and 厨房 then adds one.
    const had = bought();
    await say('好了，渲吧');
    expect([lastPlan()?.phase, planned(), bought()]).toEqual(['ready', ROOMS, had]);
    await say('厨房');
    expect([planned(), bought()]).toEqual([['厨房'], had + 1]);
  },
);

test('who praises one of several new pictures, and then says 放大, does, too', async () => {
  setCopilotMode('auto');
  await say('渲染', '客厅不错', '放大');
  expect(lastPlan()?.plan.notes()).toContain('刚才只说到其中几张，这里是全部。');
  // The five are the renders. Enlargements are not in this count, so it is the phase that shows 放大
  // to be waiting, even in auto.
  expect([lastPlan()?.phase, bought()]).toEqual(['ready', ROOMS.length]);
});

test('who has talked about one picture, and orders all, agrees to that once', async () => {
  await say('客厅要什么风格好？', '渲染', '好的');
  expect(bought()).toBe(ROOMS.length);
  setCopilotMode('auto');
  await say('换成夜景');
  expect(bought()).toBe(2 * ROOMS.length);
  await say('厨房朝北', '渲染成雨天');
  // Ten after two rounds of five. The remark on 厨房 makes it unclear whether 渲染成雨天 is of that room
  // or of all, so the card waits; 全部 settles it and brings the count to 15.
  expect(bought()).toBe(2 * ROOMS.length);
  await say('全部');
  expect(bought()).toBe(3 * ROOMS.length);
});

test('what was stopped is not ordered anew as a whole by 渲吧 alone', async () => {
  await say('渲染');
  await stop();
  setCopilotMode('auto');
  const had = bought();
  // In auto a plain order would be bought at once. Here it waits and says why: some of these
  // pictures may have been ordered before the stop.
  await say('渲吧');
  expect([lastPlan()?.phase, bought()]).toEqual(['ready', had]);
  expect(lastPlan()?.plan.notes()).toContain('其中可能有刚才已经下单的图片。');
});

test.each([{ said: [] }, { said: ['算了'] }])(
  '放大 after a stop, and $said, is of what had been ordered before it, and has come since',
  async ({ said }) => {
    await say('渲染');
    await stop();
    // The session can be idle before the four pictures that were on their way stand on the canvas,
    // and 放大 is to be of all four.
    await vi.waitFor(() => expect(canvasNodes().filter(storedContext).length).toBe(4));
    await say(...said, '放大');
    expect(planned()?.toSorted()).toEqual(
      canvasNodes()
        .flatMap((node) => (storedContext(node) ? node.vdId : []))
        .toSorted(),
    );
  },
);

test('放大全部 after one picture was enlarged is of all photographs, and not of the enlarged one', async () => {
  saveConfig('runninghub', { apiKey: 'any' });
  // An enlarged picture is stored before it is put on the canvas, so besides the answer of the
  // enlarging service this one is needed for it to arrive.
  answers['img:write'] = storePicture;
  answers['runninghub:upscale'] = () => ({ ok: true, urls: [pictureURL(120, 80)], taskId: '1', resolution: '2k' });
  await say('放大第一张图', '好的');
  expect([lastPlan()?.phase, planned()]).toEqual(['done', ['客厅']]);
  await say('放大全部');
  expect(planned()).toEqual(ROOMS);
});

test('what could not be enlarged is tried again by 失败的重试, and only that', async () => {
  saveConfig('runninghub', { apiKey: 'any' });
  answers['img:write'] = storePicture;
  let asked = 0;
  answers['runninghub:upscale'] = () => {
    asked += 1;
    // The second request fails, which is the one for 主卧. A third and no fourth shows that 客厅 is
    // not enlarged twice.
    return asked === 2 ? { ok: false, error: 'down' } : { ok: true, urls: [pictureURL(120, 80)], taskId: `${asked}` };
  };
  await say('放大客厅和主卧', '好的');
  expect([lastPlan()?.hasFailed, asked]).toEqual([true, 2]);
  await say('失败的重试');
  expect([lastPlan()?.phase, asked]).toEqual(['done', 3]);
});

test('what lacked a key is tried again, also after a press on the empty canvas', async () => {
  saveConfig('runninghub', { apiKey: '' });
  setCopilotMode('auto');
  await say('放大');
  expect(lastPlan()?.words).toContain('API');
  saveConfig('runninghub', { apiKey: 'any' });
  // Stands for the press on the empty canvas. The context follows the selection, and the plan that
  // could not be carried out still has to know its five pictures.
  setSelection([]);
  followNewSelection();
  answers['runninghub:upscale'] = () => ({ ok: false, error: 'down' });
  // All five fail again, and this number in the answer shows that 重试 was of each of them.
  expect([await say('重试'), planned()]).toEqual([expect.stringContaining('失败 5 张'), ROOMS]);
});

test('a book after a render is of what was rendered, also behind a card that nobody has agreed to', async () => {
  await say('渲染', '好的');
  // Read before the next card becomes the last one. That card, for enlarging 客厅, is never agreed
  // to, so the book has to pass over it and take these.
  const rendered = lastPlan()?.made.ids;
  await say('把客厅放大到4K', '做成方案册');
  expect([lastPlan()?.plan.kind, planned()]).toEqual(['layout', rendered]);
});

test('a book shows what was rendered as its photographs were chosen, whichever came first', async () => {
  await say('渲染客厅、主卧和厨房');
  engine.fates = [
    async () => {
      // Holds back the first picture, 客厅, until another one has arrived. The second, 主卧, is
      // refused and comes only with 重试. They arrive as 厨房, 客厅, 主卧, and the book has to put them
      // back into the order in which they were chosen.
      await vi.waitFor(() => expect(canvasNodes().filter((node) => storedContext(node))).toHaveLength(1));
      return picture(1);
    },
    async () => refusal(400, 'safety system'),
  ];
  await say('好的', '重试', '做成方案册');
  const photographs = planned()?.map((id) => originOf(nodeById(id) as CanvasNode).photograph.vdId);
  expect(photographs).toEqual(['客厅', '主卧', '厨房']);
});

test('放大 after a render of two pictures is of the two new ones', async () => {
  saveConfig('runninghub', { apiKey: 'any' });
  await say('渲染客厅和主卧', '好的', '放大');
  // Two empty objects match any two pictures, so this checks how many there are. The next line
  // checks that neither is one of the photographs.
  expect(lastPlan()?.plan).toMatchObject({ kind: 'upscale', pictures: [{}, {}] });
  expect(ROOMS.filter((room) => planned()?.includes(room))).toEqual([]);
});

test.each(['渲染吧', '不错，先渲吧', '对，就渲这张', '好的，渲染客厅', '业主说可以，渲吧'])(
  'a plan for one of several pictures is carried out by %s, and none made for the others',
  async (words) => {
    await say('渲染客厅', words);
    expect([lastPlan()?.phase, planned(), bought()]).toEqual(['done', ['客厅'], 1]);
  },
);

/**
 * Gives back a function, so the change is laid over the recipe of the moment when the step is
 * taken. The tables are built while the module loads, before beforeEach has set any recipe.
 */
const recipe = (change: object) => () => replaceRecipe({ ...getRecipeSnapshot(), ...change });
/**
 * The new photograph goes straight into the context and is not selected, so that what is tested is
 * the changed context and not a new choice.
 */
const also = (id: string) => async () => {
  await putPhotograph({ id, x: 3000, room: id }, '#c7a99a');
  addPictures([nodeById(id)].flatMap((node) => node ?? []));
};

/** What changes between a card and the words that would set it off, and what the card shows then. */
const CHANGES: [what: string, happens: () => unknown, shown: object][] = [
  ['a picture is taken out', () => removePicture('厨房'), { 上下文图片: '4 张' }],
  ['one is added', also('花园'), { 上下文图片: '6 张' }],
  ['another model is taken', recipe({ model: 'flux-max' }), { 模型: expect.stringMatching(/max/i) }],
  ['another style is taken', recipe({ styleId: 'wabi', styleName: '侘寂' }), { 风格: '侘寂' }],
  ['another size is taken', recipe({ size: '4K' }), { 清晰度: expect.stringContaining('4K') }],
  ['one is deleted', () => deleteNodes(new Set(['厨房'])), { 上下文图片: '4 张' }],
  ['one is taken out before a question', () => removePicture('厨房') ?? say('原木耐看吗？'), { 上下文图片: '4 张' }],
];

// Each change is tried in both modes: a card that no longer shows what would be bought has to wait
// in auto, too.
test.each(
  CHANGES.flatMap(([what, ...rest]) => (['confirm', 'auto'] as const).map((mode) => [what, mode, ...rest] as const)),
)('when %s, the card is shown as it is now, and waits (%s)', async (_what, mode, happens, shown) => {
  await say('渲染');
  // Set only after the first 渲染, which would otherwise be bought at once in auto and leave no card
  // to change.
  setCopilotMode(mode);
  await happens();
  // Taken before the next sentence, which puts a new card in its place. The old one is then done
  // without having bought anything.
  const old = lastPlan();
  await say('渲染');
  expect([old?.phase, lastPlan()?.phase, bought()]).toEqual(['done', 'ready', 0]);
  const details = Object.fromEntries(lastPlan()?.plan.details() ?? []);
  expect(details).toMatchObject(shown);
  await say('好的');
  // The number on the card has to be the number bought: with 厨房 taken out, the card says 4 张 and
  // four orders follow.
  expect(`${bought()} 张`).toBe(details.上下文图片);
});

test.each([
  ['a photograph that nobody has selected', () => putPhotograph({ id: '花园', x: 3000 }, '#c7a99a')],
  ['another style, and the old one again', () => recipe({ styleName: '侘寂' })() ?? recipe({ styleName: '奶油风' })()],
  ['the mode', () => setCopilotMode('auto')],
])('a card is bought by 好的 after a change of %s', async (_what, happens) => {
  await say('渲染');
  await happens();
  // None of these changes touches what the card shows, so a single yes is enough. A style that is
  // changed and changed back counts as no change.
  await say('好的');
  expect(bought()).toBe(ROOMS.length);
});

test.each([
  ['stopped', stop, '书房', '继续'],
  ['failed', fail, '客厅', '重试'],
])(
  'what is missing of a plan that was %s is not bought by words once it is taken out',
  async (_how, ends, room, words) => {
    await say('渲染');
    await ends();
    // Four orders after the stop and five after the failure, where the refused one counts. The
    // picture that is then taken out is the one that is missing: 书房 was never asked for, 客厅 was
    // refused.
    const before = bought();
    removePicture(room);
    await say(words);
    expect([lastPlan()?.phase, bought()]).toEqual(['ready', before]);
  },
);

test.each([
  ['渲染第一张', []],
  ['渲染前三张', ['主卧', '次卧']],
  ['渲染这五张', ['主卧', '次卧', '厨房', '书房']],
  ['渲染客厅和主卧', ['主卧']],
])('no other picture comes in for one that was taken out after %s', async (order, left) => {
  await putPhotograph({ id: '花园', x: 3000, room: '花园' }, '#c7a99a');
  await say(order);
  removePicture('客厅');
  // 花园 is chosen after the order, so it must not fill the place of 客厅, not even where the order
  // was only a number such as 前三张.
  choose('花园');
  await say('好的');
  // The first 好的 meets a card that has changed and buys nothing. It brings up a card for the rest,
  // or ends the plan where nothing is left; the second buys exactly the rest.
  expect([lastPlan()?.phase, bought()]).toEqual([left.length ? 'ready' : 'done', 0]);
  await say('好的');
  expect([bought(), left.length ? planned() : []]).toEqual([left.length, left]);
});

test('换成夜景 is of no other rooms where that which was rendered has been deleted', async () => {
  setCopilotMode('auto');
  await say('渲染客厅');
  deleteNodes(new Set(['客厅']));
  await say('换成夜景');
  // The one order is that of 客厅. Had 换成夜景 gone over to the other rooms, there would be five.
  expect(bought()).toBe(1);
});

test('what was taken out and added again is one of the pictures, and so is what is made of it', async () => {
  saveConfig('runninghub', { apiKey: 'any' });
  removePicture('厨房');
  addPictures([nodeById('厨房')].flatMap((node) => node ?? []));
  await say('渲染', '好的', '放大');
  expect([bought(), planned()?.length]).toEqual([ROOMS.length, ROOMS.length]);
});

test('what is ordered after one of its pictures was deleted is of the others', async () => {
  await say('渲染');
  deleteNodes(new Set(['厨房']));
  await say('放大');
  expect(planned()).toEqual(ROOMS.filter((room) => room !== '厨房'));
});

test('a wish takes the place of the one before for the same thing', async () => {
  const wished = () => Object.fromEntries(lastPlan()?.plan.details() ?? []).补充要求;
  await say('渲染客厅，沙发换成墨绿色，地毯换成米色', '把沙发换成白色');
  // The new sentence about the sofa pushes out the old one and goes to the end, while the one
  // about the carpet stays. A wish is compared by what it is about and not by its words.
  expect(wished()).toBe('地毯换成米色；把沙发换成白色');
  setCopilotMode('auto');
  await say('好的', '重新渲染，沙发换成灰色');
  expect([wished(), bought()]).toEqual(['地毯换成米色；沙发换成灰色', 2]);
});

test('who has a finished picture changed several times goes on from the last change', async () => {
  setCopilotMode('auto');
  await say('渲染客厅');
  // From here on the finished picture is selected and no longer the photograph. The card in the
  // end has the style of the first change and the light of the second: one picture at first and
  // three changes make four.
  select(lastPlan()?.made.ids[0] ?? '');
  await say('渲成新中式', '换成夜景', '再来一张');
  expect(Object.fromEntries(lastPlan()?.plan.details() ?? [])).toMatchObject({
    风格: '新中式',
    时段天气: '夜晚 · 灯光',
  });
  expect(bought()).toBe(4);
});

test.each([
  ['渲染', '换个风格', '要换成什么'],
  ['放大', '沙发换成灰色', '渲染，沙发换成灰色'],
])('a card is not shown once more for what it cannot bring: %s, then %s', async (order, wish, told) => {
  saveConfig('runninghub', { apiKey: 'any' });
  await say(order);
  const shown = lastPlan();
  expect(await say(wish)).toContain(told);
  // The same object: a wish that the plan cannot bring is answered in words, and the card before
  // it stays as it is.
  expect(lastPlan()).toBe(shown);
});

test('after a run, what is done next is of what was made and added, without what was taken out', async () => {
  saveConfig('runninghub', { apiKey: 'any' });
  await say('渲染', '好的');
  removePicture('厨房');
  await also('花园')();
  await say('换成夜景');
  // A new look is made from the photographs. 厨房 is left out, although it was rendered, and 花园 is
  // in, although it was not.
  expect(planned()).toEqual([...ROOMS.filter((room) => room !== '厨房'), '花园']);
  await say('算了', '放大');
  // What is enlarged are the finished pictures, with ids that are not known beforehand, so each is
  // traced back to its photograph. 花园 has no finished picture and stands for itself.
  const sources = planned()
    ?.flatMap((id) => nodeById(id) ?? [])
    .map((node) => originOf(node).photograph.vdId);
  expect(sources?.toSorted()).toEqual([...ROOMS.filter((room) => room !== '厨房'), '花园'].toSorted());
});

type Step = string | (() => unknown);

/** What the user does by hand between two sentences. */
const choose = (...ids: string[]): void => {
  // Unlike select, this leaves in place whatever the context holds and lets it follow the new
  // selection by its own rules. Without ids it is a press on the empty canvas.
  setSelection(ids.flatMap((id) => nodeById(id) ?? []));
  followNewSelection();
};
const remove = (id: string): void => {
  // A press selects a picture, and the click does so again.
  choose(id);
  choose(id);
  deleteNodes(new Set([id]));
};
/**
 * The id of the photograph that a picture goes back to. It is empty where that one is itself a
 * result, as after its photograph was deleted; onCard then says just 的结果.
 */
const roomOf = (node: CanvasNode): string => {
  const { photograph } = originOf(node);
  return storedContext(photograph) ? '' : photograph.vdId;
};
/**
 * The first node on the canvas that was made from this room's photograph. It has to be called
 * within a step, since nothing has been made yet when the tables are built.
 */
const resultOf = (room: string) =>
  canvasNodes().find((node) => node.vdId !== room && roomOf(node) === room && storedContext(node))?.vdId ?? '';
const whileMaking = (happens: () => void): void => {
  // What happens is done while the order is on its way. It gives back nothing, so the picture
  // follows and the order ends well.
  engine.fates = [async () => happens() ?? picture(9)];
};

const refuse = (): void => {
  engine.fates = [async () => refusal(400, 'safety system')];
};

/** What the last card is of, and what it says of how that is to be. */
function onCard(): string {
  const { 风格, 补充要求 } = Object.fromEntries(lastPlan()?.plan.details() ?? []);
  const nodes = lastPlan()?.plan.pictures.flatMap(({ id }) => nodeById(id) ?? []) ?? [];
  const names = nodes.map((node) => `${roomOf(node)}${storedContext(node) ? '的结果' : ''}`);
  // The style from beforeEach is left out, so a card without any wishes is just its rooms: 客厅 for
  // the photograph, 客厅的结果 for what was made of it, and 客厅 · 侘寂 in another style. A card without
  // pictures is an empty string.
  return [names.join(' '), 风格 === '奶油风' ? '' : 风格, 补充要求].filter(Boolean).join(' · ');
}

const ALL = ROOMS.join(' ');

/** What is said and done, what stands on the last card then, and how much is bought where plans are confirmed, and at once. */
const DIALOGUES: [steps: Step[], card: string, confirmed: number, atOnce: number][] = [
  [
    ['渲染主卧', '好的', '渲染客厅', '好的', () => choose(resultOf('主卧')), '把刚才那张放大到4K', '好的'],
    '客厅的结果',
    3,
    3,
  ],
  [['渲染客厅，墙面换成深蓝色', '好的', '再渲染主卧', '好的'], '主卧', 2, 2],
  [['渲染', () => choose('花园'), '好的', '好的'], ALL, 5, 5],
  [['渲染客厅', '好的', '换成夜景', () => choose(resultOf('客厅')), '好的'], '客厅', 2, 2],
  [['渲染客厅', '好的', '换成夜景', () => choose(), '好的'], '客厅', 2, 2],
  [[() => choose('客厅'), '渲染', () => remove('客厅'), () => choose('花园'), '重新渲染', '好的'], '花园', 1, 2],
  [[recipe({ styleName: '侘寂' }), '渲染', recipe({ styleName: '奶油风' }), '好的'], `${ALL} · 侘寂`, 5, 5],
  [[() => whileMaking(() => choose('花园')), '渲染', '好的', '渲染成夜景', '好的'], '花园', 6, 6],
  [[() => choose('客厅'), () => choose(), '全部渲染', '好的'], `${ALL} 花园`, 6, 6],
  [['记得保留地板', '渲吧', '好的'], `${ALL} · 记得保留地板`, 5, 5],
  [['全部放大到4K，然后排版', '好的', '先放大'], ALL, 5, 5],
  // Who selects a picture to delete it has chosen no others.
  [['渲染', '好的', () => remove('厨房'), '换成夜景', '好的'], '客厅 主卧 次卧 书房', 9, 9],
  [
    ['渲染', '好的', () => remove(resultOf('厨房')), '放大', '好的'],
    '客厅的结果 主卧的结果 次卧的结果 书房的结果',
    9,
    9,
  ],
  [['灯光再亮一点', '渲吧', '好的'], `${ALL} · 灯光再亮一点`, 5, 5],
  [[() => choose('客厅'), '这张沙发换成棕色', '渲染', '好的'], '客厅 · 这张沙发换成棕色', 1, 1],
  [['渲染客厅和主卧，这张墙面换成深蓝色'], '客厅 主卧', 0, 0],
  [['渲染', () => removePicture('厨房'), '换成夜景', '好的'], '客厅 主卧 次卧 书房', 4, 9],
  [['客厅渲成侘寂', '好的', () => remove(resultOf('客厅')), '再来一张', '好的'], '客厅 · 侘寂', 2, 2],
  [[() => choose('客厅'), '渲染', '好的', () => remove('客厅'), '放大', '好的'], '的结果', 2, 2],
  [[() => choose('客厅'), '渲染成侘寂', () => choose('客厅'), '换成夜景', '好的'], '客厅 · 侘寂', 1, 2],
  [[() => choose('客厅'), '渲染', '好的', () => choose('客厅'), '放大', '好的'], '客厅', 2, 2],
  [[() => choose('客厅'), '渲染', '好的', () => choose('客厅'), '把客厅的效果图放大到4K', '好的'], '客厅的结果', 2, 2],
  // An enlarged picture that is gone again leaves the one that it was made from.
  [
    ['渲染客厅和主卧', '好的', '放大第一张', '好的', () => deleteNodes(new Set(lastPlan()?.made.ids)), '做成方案册'],
    '客厅的结果 主卧的结果',
    3,
    3,
  ],
  [[refuse, '渲染', '好的', '重新渲染', '好的'], ALL, 6, 6],
  [['渲染', '厨房等会儿再渲', '渲吧'], ALL, 0, 5],
  [['可以渲染成侘寂吗？', '算了', '换成夜景', '好的'], ALL, 5, 5],
  [['渲染', '厨房先别渲', '好的，渲吧'], ALL, 0, 5],
  // What is said while a card waits is said of its pictures, also of one of them.
  [['渲染成侘寂', () => choose('厨房'), '换成夜景', '好的'], '厨房 · 侘寂', 1, 6],
  [
    ['渲染', '好的', '厨房重新渲染', '好的', '全部放大', '好的'],
    '客厅的结果 主卧的结果 次卧的结果 书房的结果 厨房的结果',
    11,
    11,
  ],
  // Who looks at a picture on its way chooses none.
  [
    ['渲染', '好的', () => choose(resultOf('客厅')), () => choose(), '全部放大', '好的'],
    ROOMS.map((room) => `${room}的结果`).join(' '),
    10,
    10,
  ],
  [['渲染', () => choose('厨房'), () => choose(), '换成新中式', '好的'], `${ALL} · 新中式`, 5, 10],
  [['渲染客厅', '好的', () => choose('主卧', '厨房'), () => choose(), '渲染', '好的'], '主卧 厨房', 3, 3],
  [
    [
      ...['渲染', '好的', () => choose(resultOf('厨房')), () => removePicture(resultOf('厨房')), () => choose()],
      ...['全部放大', '好的'],
    ],
    '客厅的结果 主卧的结果 次卧的结果 书房的结果',
    9,
    9,
  ],
  [
    ['渲染', '好的', () => choose(resultOf('厨房')), '把选中的图换成夜景', '好的', () => choose(), '换成黄昏'],
    '厨房的结果',
    6,
    7,
  ],
  // What was made of a picture that was taken out can be meant all the same.
  [
    ['渲染', '好的', () => removePicture('厨房'), () => choose(resultOf('厨房'), resultOf('客厅')), '放大', '好的'],
    '客厅的结果 厨房的结果',
    7,
    7,
  ],
  // What was taken out is still selected.
  [[() => removePicture('厨房'), '把选中的图渲染一下', '好的'], '客厅 主卧 次卧 书房', 4, 4],
  [[() => choose('厨房'), () => removePicture('厨房'), '渲染', '好的'], '', 0, 0],
  // What could not be made is ordered as it is set now.
  [
    [() => choose('客厅'), refuse, '渲染', '好的', recipe({ styleName: '侘寂' }), '重新渲染', '好的'],
    '客厅 · 侘寂',
    2,
    2,
  ],
];

// Each dialogue is played twice, with the same last card and two numbers. For 渲染, 厨房 taken out,
// 换成夜景 and 好的, confirm buys four pictures, as nobody agreed to the first card. Auto has bought the
// first five by then and the four after them, which makes nine.
test.each(DIALOGUES.flatMap((dialogue) => (['confirm', 'auto'] as const).map((mode) => [mode, ...dialogue] as const)))(
  '%s: %j is of %s',
  async (mode, steps, card, confirmed, atOnce) => {
    setCopilotMode(mode);
    saveConfig('runninghub', { apiKey: 'any' });
    answers['img:write'] = storePicture;
    // Enlargements are counted here, because bought does not see them; the numbers in the table
    // are of both together.
    let enlarged = 0;
    answers['runninghub:upscale'] = () => {
      enlarged += 1;
      return { ok: true, urls: [pictureURL(120, 80)], taskId: `${enlarged}` };
    };
    // On the canvas, but neither selected nor in the context, so that a plan that reaches too far
    // shows itself by this name.
    await putPhotograph({ id: '花园', x: 3000, room: '花园' }, '#c7a99a');
    // Steps may be asynchronous, and one has to be over before the next: a sentence can depend on
    // pictures that the step before has put down.
    for (const step of steps) await (typeof step === 'string' ? say(step) : step());
    expect([onCard(), bought() + enlarged]).toEqual([card, mode === 'confirm' ? confirmed : atOnce]);
  },
);

test.each([
  ['客厅', '这张先不要了'],
  ['客厅和主卧', '这两张不要了'],
  ['客厅和主卧', '这张先不要了'],
  ['客厅和主卧', '这几张先不要了'],
])('a card for %s is taken back by %s', async (rooms, words) => {
  await say(`渲染${rooms}`, words);
  expect(lastPlan()?.phase).toBe('done');
  // A yes after the card was taken back has nothing left to agree to, so the phase done cannot
  // have come from a purchase.
  await say('好');
  expect(bought()).toBe(0);
});

test.each(['算了，只要第一张', '不是这个意思', '不对，换个风格'])(
  'who says %s no longer agrees to what the card shows, and can say how else it is to be',
  async (words) => {
    // The words take the card back, so a later yes buys nothing, but the pictures are remembered:
    // a style named on its own is then for 客厅 again.
    await say('渲染客厅', words, '对，运行吧');
    expect([lastPlan()?.phase, bought()]).toEqual(['done', 0]);
    await say('渲染客厅', words, '新中式');
    expect(onCard()).toBe('客厅 · 新中式');
    await say('好的', '渲成侘寂', words);
    // It is not said of other pictures.
    choose(resultOf('客厅'));
    await say('加个人');
    // The finished picture was made in 新中式. The 侘寂 that was taken back must not show up here.
    expect(onCard()).toBe('客厅的结果 · 新中式');
  },
);

test('words that only begin like these take nothing back, and a correction can come in two sentences', async () => {
  // 不是很急 and 不对称 begin like 不是 and 不对, which would take the card back.
  await say('渲染客厅', '不是很急，慢慢来', '不对称的布局也可以吧？');
  expect(lastPlan()?.phase).toBe('ready');
  await say('渲成侘寂', '不是这个意思', '换成夜景');
  // The correction takes back the card but not all that was said: 换成夜景 comes for the same room and
  // still in 侘寂.
  expect([planned(), onCard()]).toEqual([['客厅'], '客厅 · 侘寂']);
});

test.each([
  ['渲染，窗帘换成白色', '侘寂', '清晨 · 柔光'],
  ['这间出一张夜晚的效果', '侘寂', '夜晚 · 灯光'],
  ['这张也换成夜景', '侘寂', '夜晚 · 灯光'],
  ['渲染成新中式', '新中式', '黄昏 · 暖光'],
])(
  'a finished picture keeps its style, also beside later ones of it, unless another is named: %s',
  async (...asked) => {
    const [words, 风格, 时段天气] = asked;
    setCopilotMode('auto');
    await say('客厅渲成侘寂');
    // Kept as an id, as there will soon be a second result, and it is the first one that is chosen
    // again after that.
    const finished = resultOf('客厅');
    choose(finished);
    await say('渲成意式轻奢');
    choose(finished);
    await say(words);
    // 侘寂, 意式轻奢 and the picture asked for make three. The source is the finished picture, so its
    // own style counts and not that of the later one.
    expect([planned(), bought()]).toEqual([[finished], 3]);
    expect(Object.fromEntries(lastPlan()?.plan.details() ?? [])).toMatchObject({ 风格, 时段天气 });
  },
);

test('finished pictures of different styles are not made alike before somebody agrees, unless they have said so', async () => {
  setCopilotMode('auto');
  await say('客厅渲成侘寂', '主卧渲成新中式');
  choose(resultOf('客厅'), resultOf('主卧'));
  await say('换成夜景');
  expect(lastPlan()?.plan.notes().join('')).toContain('风格不同');
  // Two pictures exist, one in each style. One order would give both the same style, so it waits
  // even in auto, with a note that says so.
  expect([lastPlan()?.phase, bought()]).toEqual(['ready', 2]);
  await say('都换成侘寂');
  // Here the style has been named for both, so nothing needs to be asked: two more make four, and
  // 换成黄昏 goes on from these to six.
  expect(bought()).toBe(4);
  await say('换成黄昏');
  expect([onCard(), bought()]).toEqual([expect.stringContaining('侘寂'), 6]);
  choose(resultOf('客厅'));
  choose(resultOf('客厅'), resultOf('主卧'));
  await say('换成雨天', '只要第二张');
  // With the two first results chosen again, 换成雨天 buys nothing by itself. 只要第二张 leaves one
  // picture, whose style is then clear, and the count goes from six to seven.
  expect([onCard(), bought()]).toEqual(['客厅的结果 · 侘寂', 7]);
});

/**
 * Leaves behind a card that nobody has agreed to, and goes back to auto for the sentences after
 * it.
 */
const unbought = (words: string) => async () => {
  setCopilotMode('confirm');
  await say(words);
  setCopilotMode('auto');
};

/**
 * A second photograph of the room 客厅, with an id of its own, to see whether a look goes over from
 * one view to another.
 */
const OTHER_VIEW = async () => {
  await putPhotograph({ id: '客厅 2', x: 3000, room: '客厅' }, '#c7a99a');
  choose('客厅 2');
};
/**
 * Starts the conversation anew and chooses the same photograph, so that whatever holds afterwards
 * cannot come from the sentences before.
 */
const anew = () => {
  beginAnew();
  choose('客厅');
};
const NEW_CHINESE = { styleId: 'neoch', styleName: '新中式' };
/**
 * A picture made from 客厅 as a coloured plan and not as a view of the room. Its style must not be
 * taken for that of 客厅.
 */
const COLOURED_PLAN = async () => {
  const paramsSnapshot = { styleId: 'plan-clean', styleName: '极简灰白' };
  const generationContext = {
    version: 1,
    generatorId: 'any',
    designMode: 'plan',
    sourceNodeId: '客厅',
    paramsSnapshot,
  };
  await putPhotograph({ id: '彩平图', x: 3000, generationContext }, '#c7a99a');
};

/** What is said and done for one photograph, how the last card looks then, and how much is bought where plans are carried out at once. */
const LOOKS: [steps: Step[], 风格: string, 时段天气: string, atOnce: number][] = [
  // What was said of a photograph holds for what is ordered next.
  [['侘寂 来一张', '出一张晚上的'], '侘寂', '夜晚 · 灯光', 2],
  [['侘寂 下雪 来一张', '渲染，保留吊顶'], '侘寂', '雪天 · 清晨 · 柔光', 2],
  [[refuse, '侘寂 来一张', '换成夜景'], '侘寂', '夜晚 · 灯光', 2],
  // Another style has a scene of its own, in the light that was said.
  [['侘寂 来一张', '换成新中式'], '新中式', '黄昏 · 暖光', 2],
  [['白天的来一张', '换成新中式'], '新中式', '中午 · 晴朗', 2],
  [['侘寂 来一张', '法式来一张'], '法式', '中午 · 晴朗', 2],
  [['侘寂 下雪 来一张', '不要下雪了，出一张'], '侘寂', '中午 · 晴朗', 1],
  // The drawer holds where it has been changed since; what was said of the style is not passed over without a word.
  [['侘寂 来一张', recipe({ weather: '雨天' }), '出一张'], '侘寂', '雨天 · 阴天 · 漫射', 2],
  [['侘寂 来一张', recipe(NEW_CHINESE), '出一张晚上的'], '新中式', '夜晚 · 灯光', 1],
  [['来一张', recipe({ styleId: 'wabi', styleName: '侘寂' }), '来一张'], '侘寂', '清晨 · 柔光', 2],
  [['侘寂 来一张', recipe(NEW_CHINESE), '换成夜景'], '新中式', '夜晚 · 灯光', 1],
  [['侘寂 来一张', recipe(NEW_CHINESE), '同样风格再来一张'], '侘寂', '清晨 · 柔光', 2],
  [['渲染', recipe({ styleId: 'wabi', styleName: '侘寂' }), '再来一张', '渲染成夜景'], '侘寂', '夜晚 · 灯光', 3],
  [
    ['来一张', recipe({ styleId: 'wabi', styleName: '侘寂' }), '来一张', recipe(NEW_CHINESE), '来一张'],
    '新中式',
    '黄昏 · 暖光',
    3,
  ],
  [['渲染成新中式', '风格换成侘寂，其他不变'], '侘寂', '黄昏 · 暖光', 2],
  [['侘寂 来一张', recipe(NEW_CHINESE), '换成夜景，其他不变'], '侘寂', '夜晚 · 灯光', 2],
  [
    ['侘寂 来一张', recipe(NEW_CHINESE), '出一张晚上的', () => choose('主卧'), () => choose('客厅'), '出一张白天的'],
    '新中式',
    '中午 · 晴朗',
    1,
  ],
  // A finished picture goes by its own recipe.
  [
    ['侘寂 来一张', () => choose(resultOf('客厅')), '换成夜景', recipe({ weather: '雪天' }), '换成新中式'],
    '新中式',
    '夜晚 · 灯光',
    3,
  ],
  // Who has agreed to the drawer's style once goes on by the drawer.
  [
    ['侘寂 来一张', recipe(NEW_CHINESE), '渲染', '好的', recipe({ styleId: 'cream', styleName: '奶油风' }), '来一张'],
    '奶油风',
    '中午 · 晴朗',
    3,
  ],
  [['侘寂 来一张', '用默认风格出一张晚上的', '出一张白天的'], '奶油风', '中午 · 晴朗', 3],
  // Another photograph begins in the style of its own results, or its room's, unless another one was chosen in the drawer.
  [['侘寂 下雪 来一张', OTHER_VIEW, '渲染'], '侘寂', '清晨 · 柔光', 2],
  [['侘寂 来一张', OTHER_VIEW, recipe(NEW_CHINESE), '渲染'], '新中式', '黄昏 · 暖光', 1],
  [['侘寂 来一张', () => choose('主卧'), recipe(NEW_CHINESE), '渲染', OTHER_VIEW, '渲染'], '新中式', '黄昏 · 暖光', 2],
  [
    ['侘寂 来一张', () => choose('主卧'), '渲染成日式', () => choose('客厅', '主卧'), '渲染成夜景'],
    '侘寂',
    '夜晚 · 灯光',
    2,
  ],
  [['侘寂 来一张', () => choose('客厅', '主卧'), '渲染'], '侘寂', '清晨 · 柔光', 1],
  [
    ['侘寂 来一张', () => choose('主卧'), '渲染成日式', () => choose('客厅', '主卧'), '换成夜景'],
    '日式',
    '夜晚 · 灯光',
    2,
  ],
  [['侘寂 来一张', anew, recipe(NEW_CHINESE), '出一张晚上的'], '新中式', '夜晚 · 灯光', 1],
  [['侘寂 来一张', anew, '出一张晚上的'], '侘寂', '夜晚 · 灯光', 2],
  [['侘寂 来一张', anew, recipe(NEW_CHINESE), '渲染', '换成夜景'], '新中式', '夜晚 · 灯光', 1],
  [['侘寂 下雪 来一张', anew, recipe(NEW_CHINESE), '渲染'], '新中式', '黄昏 · 暖光', 1],
  // What only one of them has is not for all.
  [['渲染成夜景', anew, () => choose('客厅', '主卧'), '渲染'], '奶油风', '中午 · 晴朗', 3],
  // The colours of a plan are no style for a room.
  [[COLOURED_PLAN, '渲染'], '奶油风', '中午 · 晴朗', 1],
  // Another room has its own looks, unless somebody points at the last ones.
  [['侘寂 下雪 来一张', () => choose('主卧'), '出图 床头换成皮的'], '奶油风', '中午 · 晴朗', 2],
  [['侘寂 下雪 来一张', () => choose('主卧'), '同样风格渲染'], '侘寂', '雪天 · 清晨 · 柔光', 2],
  [['阴天 来一张', '再来个白天的'], '奶油风', '中午 · 晴朗', 2],
  // 刚才那张 is what was made, and no card that nobody has agreed to.
  [['侘寂 来一张', unbought('换成新中式'), '刚才那张换成夜景'], '侘寂', '夜晚 · 灯光', 2],
  [['侘寂 来一张', unbought('换成新中式'), () => choose('客厅'), '刚才那张换成夜景'], '侘寂', '夜晚 · 灯光', 2],
];

test.each(LOOKS)('after %j, a picture is in %s, %s', async (steps, 风格, 时段天气, atOnce) => {
  // One photograph instead of five, so the count is the number of orders that went through: after
  // 侘寂 来一张, the drawer set to 新中式 and 出一张晚上的, it is 1, because the second order waits.
  select('客厅');
  setCopilotMode('auto');
  for (const step of steps) await (typeof step === 'string' ? say(step) : step());
  expect(Object.fromEntries(lastPlan()?.plan.details() ?? [])).toMatchObject({ 风格, 时段天气 });
  expect(bought()).toBe(atOnce);
  // The drawer's style never takes the place of what was said without a word.
  const isOther = lastPlan()?.phase === 'ready' && 风格 === '新中式';
  expect(lastPlan()?.plan.notes().join('').includes('之前是「侘寂」')).toBe(isOther);
});

test.each([
  [['渲染，沙发换成皮的', '出一张晚上的'], '沙发换成皮的'],
  [['渲染，墙面深蓝色', '渲染，墙面白色'], '墙面白色'],
  [['渲染成新中式，沙发换成红木的', '渲染成新中式的夜景'], '沙发换成红木的'],
  [['渲染成新中式，沙发换成红木的', '渲染成法式'], undefined],
])('what was wished holds until there are other wishes, or another style: %j', async (said, 补充要求) => {
  select('客厅');
  setCopilotMode('auto');
  await say(...said);
  // Undefined where the demand is gone: 法式 is another style and drops the wish for the sofa, while
  // naming 新中式 a second time keeps it.
  expect(Object.fromEntries(lastPlan()?.plan.details() ?? []).补充要求).toBe(补充要求);
});

test('who does not want a finished picture can still try again what has failed beside it', async () => {
  select('客厅', '主卧');
  setCopilotMode('auto');
  refuse();
  await say('渲染');
  // The refused order was for 客厅, so the only picture made is that of 主卧.
  const [made] = lastPlan()?.made.ids ?? [];
  select(made ?? '');
  await say('这张不要了', '重试');
  // Two orders at first, one of them refused. 重试 adds the one for 客厅, although the picture beside
  // it has just been turned down.
  expect(bought()).toBe(3);
});

test.each([
  ['主卧换奶油风看看', 0],
  ['阳台换奶油风看看', 1],
])(
  'the only picture is the room that is named, unless another one on the canvas is called so: %s',
  async (words, had) => {
    // A photograph without a room, whose label says nothing of one either. 主卧 is also the name of
    // another picture on the canvas, so that order waits with a note; 阳台 is not, and is bought at
    // once.
    await putPhotograph({ id: 'IMG', x: 3000, label: 'IMG_4312.jpg' }, '#c7a99a');
    select('IMG');
    setCopilotMode('auto');
    await say(words);
    expect([planned(), bought()]).toEqual([['IMG'], had]);
    expect(lastPlan()?.plan.notes().join('').includes('另有「主卧」')).toBe(!had);
  },
);

test('who selects photographs with all that was made of them has chosen none: the photographs wait', async () => {
  setCopilotMode('auto');
  await say('渲染客厅和主卧');
  const made = lastPlan()?.made.ids ?? [];
  select('客厅', '主卧', ...made);
  await say('都做成日式');
  // Two photographs and their two results are selected together. The card takes the photographs
  // only and waits, so the count stays at two.
  expect([planned(), bought()]).toEqual([['客厅', '主卧'], 2]);
  select('客厅', made[0] ?? '', '主卧');
  await say('都做成日式');
  select('次卧');
  await say('渲染');
  select('次卧', resultOf('次卧'));
  await say('这两张都做成日式');
  // Two at first, three for the selection with just one of the results in it, one for 次卧, and two
  // where 这两张 counts the photograph and its result: eight.
  expect([planned()?.length, bought()]).toEqual([2, 8]);
});

test('with one of its pictures selected, 渲染 is of that one, and buys no card for all', async () => {
  select();
  setCopilotMode('auto');
  await say('全部渲染');
  // Nothing was selected, so 全部 has to reach for the whole canvas, and that waits even in auto.
  expect([lastPlan()?.phase, planned()]).toEqual(['ready', ROOMS]);
  setSelection([nodeById('厨房')].flatMap((node) => node ?? []));
  await say('渲染');
  expect([lastPlan()?.phase, planned(), bought()]).toEqual(['done', ['厨房'], 1]);
});

test('what was put on the canvas, and changed there, is not set off by words', async () => {
  await say('渲染');
  const work = lastPlan();
  if (!work) throw new Error('there is no plan');
  // Puts the plan's generators on the canvas without running them, and from then on work.nodeIds
  // names them.
  await placePlan(session(), work);
  const generator = nodeById(work.nodeIds?.[0]);
  if (!isGeneratorNode(generator)) throw new Error('there is no generator');
  changeParams(generator, { batch: 2 });
  // With a batch of two, the canvas would buy something else than the card says, so the words are
  // refused. Once the old value is back, the same words buy the five pictures: what counts is the
  // value and not that it was touched.
  expect([await say('渲染吧'), bought()]).toEqual([expect.stringContaining('改过'), 0]);
  changeParams(generator, { batch: 1 });
  await say('渲染吧');
  expect(bought()).toBe(ROOMS.length);
});

test('another style for a card that waits brings its own scene, as if it had been ordered so', async () => {
  const shown = () => lastPlan()?.plan.details();
  await say('渲染成新中式');
  // The details of a card ordered in one sentence, to be compared with those of one that got its
  // style afterwards. They agree only if the style brings its own light in both ways.
  const ordered = shown();
  await say('算了', '渲染', '换成新中式');
  expect(shown()).toEqual(ordered);
});

test('也 is as before, and what is done to a room that was rendered is done to its rendering', async () => {
  saveConfig('runninghub', { apiKey: 'any' });
  setCopilotMode('auto');
  await say('客厅渲成新中式夜景，保留吊顶', '厨房也渲一下');
  const shown = () => Object.fromEntries(lastPlan()?.plan.details() ?? []);
  expect([planned(), bought()]).toEqual([['厨房'], 2]);
  expect(shown()).toMatchObject({ 风格: '新中式', 时段天气: '夜晚 · 灯光' });
  // Style and light go over to 厨房 with 也, but 保留吊顶 was said of 客厅 and stays there.
  expect(shown()).not.toHaveProperty('补充要求');
  // In what it has of its own, it is not as before.
  await say('主卧也渲成新中式');
  expect(shown()).toMatchObject({ 风格: '新中式', 时段天气: '黄昏 · 暖光' });
  await say('剩下的也渲了吧');
  // 剩下的 are the rooms that have no picture yet. Two, one and two orders make the five.
  expect([planned(), shown().风格, bought()]).toEqual([['次卧', '书房'], '新中式', ROOMS.length]);
  // From here on only the cards are looked at, so nothing is to be carried out any more.
  setCopilotMode('confirm');
  await say('再把客厅那张放大到4K');
  const pictures = planned()?.flatMap((id) => nodeById(id) ?? []);
  expect(pictures?.map((picture) => storedContext(picture)?.sourceNodeId)).toEqual(['客厅']);
  const rendering = pictures?.map(({ vdId }) => vdId) ?? [];
  select('客厅', ...rendering);
  await say('把客厅放大到4K');
  // Where the photograph and its rendering are both selected, 客厅 means the rendering. Only the
  // word 照片 further down leads to the photograph itself.
  expect(planned()).toEqual(rendering);
  select('客厅');
  await say('把客厅的照片放大');
  expect(planned()).toEqual(['客厅']);
});

test('who selects another picture after a plan means that one', async () => {
  // Hides the function of the same name above. This one sets the selection and does not tell the
  // context to follow it, so the sentence itself has to notice the new choice.
  const choose = () =>
    setSelection(
      [nodeById('厨房')].filter((node) => !!node),
      true,
    );
  await say('渲染');
  choose();
  await say('渲染');
  // The same word is said twice, but the second time with 厨房 selected, so it is no yes to the card
  // for all five.
  expect([lastPlan()?.phase, bought()]).toEqual(['ready', 0]);
  select(...ROOMS);
  await say('渲染客厅');
  choose();
  await say('渲染这张');
  expect(planned()).toEqual(['厨房']);
  select('客厅');
  await say('渲染');
  await fail();
  choose();
  await say('重新渲染');
  // The one order is the refused one for 客厅. 重新渲染 could be its second try, but with 厨房 selected it
  // makes a card for that room, which waits.
  expect([planned(), bought()]).toEqual([['厨房'], 1]);
});
