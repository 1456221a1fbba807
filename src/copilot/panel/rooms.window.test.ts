import { expect, test, vi } from 'vitest';
import { setSelection } from '../../canvas/editing/selection/selection';
import { newGraphStore } from '../../canvas/graph/open-graph';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { openFreshProject, openProject, openTestNodes } from '../../canvas/test-nodes';
import { replaceRecipe } from '../../generation/recipes/current-recipe';
import { recipeDefaults } from '../../generation/recipes/recipe';
import { storedContext } from '../../generation/results/generation-context';
import { originOf } from '../../generation/results/origin';
import { startGeneration } from '../../generation/start-generation';
import { putPhotograph } from '../../generation/test-photographs';
import { openTestEngine, picture } from '../../orders/test-engine';
import { clearPictures, followSelected } from '../context/image-context';
import { currentSession, type Session } from '../conversation/sessions';
import { setCopilotMode } from './modes';
import { send } from './send';
import { plansOf } from './set-off';

const engine = openTestEngine(openTestNodes());
startGeneration();

const ROOMS = ['客厅', '客厅', '客厅', '餐厅', '餐厅', '餐厅', '主卧', '主卧', '主卧', '厨房', '厨房', '厨房'];

const ALL = ROOMS.map((_, place) => place + 1).join(' ');

const photographOf = (id: string) => {
  const node = nodeById(id);
  return node ? originOf(node).photograph.vdId : '';
};

/** What the user does between two sentences: they select photographs, what was made of these (`1'`), `all`, or `none`. */
const choose = (which: string) => () => {
  const isMeant = (id: string, isMade: boolean) => which.split(' ').includes(`${photographOf(id)}${isMade ? "'" : ''}`);
  setSelection(canvasNodes().filter((node) => which === 'all' || isMeant(node.vdId, !!storedContext(node))));
  followSelected();
};

/** Nothing is attached, as after a restart. */
const forget = (): void => {
  choose('none')();
  clearPictures();
};

type Step = string | (() => void);

/**
 * What is said about twelve photographs of four rooms, all of them at hand and none selected, where plans are carried out at once. Then
 * the pictures of the last one, what they are to be like, and how many it buys; or a part of why it waits.
 */
const ORDERS: [steps: Step[], pictures: string, how: string, outcome: number | string][] = [
  // A correction is of those that were ordered last, however many they are.
  [['客厅三张都渲染', '沙发都换成米白色，渲染'], '1 2 3', '奶油风 · 中午 · 晴朗 · 沙发都换成米白色', 3],
  [['客厅三张都渲染', '地毯去掉，渲染'], '1 2 3', '奶油风 · 中午 · 晴朗 · 地毯去掉', 3],
  [['渲染第一张', '都换成夜景'], ALL, '奶油风 · 夜晚 · 灯光', '只说到其中几张'],
  // Whoever selects everything has chosen nothing, also where there is no room for it.
  [['全部渲染', choose('all'), '渲染成日式'], ALL, '日式 · 中午 · 晴朗', '只取了照片'],
  [['全部渲染', '全部换成夜景', choose('all'), '全部换成日式，出图'], ALL, '日式 · 夜晚 · 灯光', '只取了照片'],
  [['渲染第一张', choose("1 1'"), '渲染成日式'], "1 1'", '日式 · 中午 · 晴朗', 2],
  [['渲染第一张', choose('all'), '换成夜景', choose('all'), '渲染成日式'], ALL, '日式 · 夜晚 · 灯光', ROOMS.length],
  // One thing has one colour.
  [
    ['客厅都渲染，沙发都换成白色，墙面刷成绿色', '客厅沙发换成灰色，渲染', '墙面保持白色，重新渲染'],
    '1 2 3',
    '奶油风 · 中午 · 晴朗 · 客厅沙发换成灰色；墙面保持白色',
    3,
  ],
  [
    ['渲染客厅，去掉地毯，去掉茶几', '客厅三张的沙发颜色也换成灰色，渲染', '沙发换成白色，地毯换成圆的，渲染'],
    '1 2 3',
    '奶油风 · 中午 · 晴朗 · 去掉茶几；沙发换成白色；地毯换成圆的',
    3,
  ],
  [
    ['渲染客厅，墙面换成白色，电视背景墙换成大理石', '客厅的墙换成灰色，重新渲染'],
    '1 2 3',
    '奶油风 · 中午 · 晴朗 · 电视背景墙换成大理石；客厅的墙换成灰色',
    3,
  ],
  // Day and night are not made alike without a word.
  [
    ['第一张渲染成夜景', '第一张换成白天', choose("1'"), '渲染，沙发换成白色'],
    "1' 1'",
    '奶油风 · 中午 · 晴朗 · 沙发换成白色',
    '时段天气不同，会统一成「中午 · 晴朗」',
  ],
  // 另外两张 are the others of the room.
  [[choose('1'), '渲染成日式', choose('none'), '另外两张也照这个出图'], '2 3', '日式 · 中午 · 晴朗', 2],
  [
    ['全部渲染', choose('1'), '渲染成日式', '另外两张也渲染，暖一点', '换成夜景'],
    '2 3',
    '日式 · 夜晚 · 灯光 · 暖一点',
    '暖一点',
  ],
  [[choose('1'), '渲染成日式', '另外一张也照这个出图'], '1', '日式 · 中午 · 晴朗', '不清楚剩下的是哪几张'],
  // What is alike is what 也 says.
  [
    ['客厅渲染成日式，沙发换成白色', '厨房渲染成工业风', '客厅也换成夜景'],
    '1 2 3',
    '日式 · 夜晚 · 灯光 · 沙发换成白色',
    3,
  ],
  [['客厅渲染成日式', '厨房渲染成工业风', '客厅也按这个风格出夜景'], '1 2 3', '工业风 · 夜晚 · 灯光', 3],
  // A card for the kitchen waits: 客厅 is none of it, unless somebody corrects that.
  [['客厅渲染成日式', '厨房渲染成工业风，暖一点', '客厅换成夜景'], '1 2 3', '日式 · 夜晚 · 灯光', 3],
  [['厨房渲染成工业风，暖一点', '不对，客厅换成夜景'], '1 2 3', '工业风 · 夜晚 · 灯光 · 暖一点', '暖一点'],
  // Who is asked which one has its number.
  [['厨房渲染', '主卧渲染', '出一张夜景'], '7 8 9', '奶油风 · 中午 · 晴朗', '要从第 7、8、9 张里的哪一张出图？'],
  // A room that is not at hand is taken from the canvas, but for what has been selected since.
  [[choose('1 2 3'), '渲染成北欧风', choose('none'), '主卧渲染成日式'], '7 8 9', '日式 · 中午 · 晴朗', 3],
  [[choose('4'), '渲染', '客厅三张沙发换成灰色，出图'], '1 2 3', '奶油风 · 中午 · 晴朗 · 客厅三张沙发换成灰色', 3],
  [[choose('1'), '渲染', choose('4'), '主卧渲染成日式'], '1', '奶油风 · 中午 · 晴朗', '没有标为「主卧」的图片'],
  [
    [choose('1'), '渲染', choose('none'), '主卧渲染成日式', '换成夜景', '客厅换成雨天'],
    '1',
    '奶油风 · 雨天 · 阴天 · 漫射',
    1,
  ],
  [[choose('1'), '渲染', '重新渲染，能看到餐厅的墙换成木饰面'], '1', '奶油风 · 中午 · 晴朗', '没有标为「餐厅」的图片'],
  [[choose('1'), '渲染', '厨房门换成玻璃的，重新渲染'], '1', '奶油风 · 中午 · 晴朗', '没有标为「厨房」的图片'],
  [[choose('1'), '渲染成日式', '主卧渲染', '换成夜景，其他不变'], '7 8 9', '奶油风 · 夜晚 · 灯光', 3],
  [[choose('1'), '渲染成日式', '主卧渲染', '其他房间也渲染'], '7 8 9', '奶油风 · 中午 · 晴朗', '不清楚剩下的是哪几张'],
  [[forget, '主卧渲染', '都换成夜景', '第二张换成雨天'], '8', '奶油风 · 雨天 · 阴天 · 漫射', 1],
  [[forget, '主卧渲染', choose('none'), '全部换成夜景'], ALL, '奶油风 · 夜晚 · 灯光', '取了画布上的 12 张'],
  [['客厅渲染', '整个房间换成日式'], '1 2 3', '日式 · 中午 · 晴朗', 3],
  [['客厅渲染', '沙发去掉，其他全部保留，出图'], '1 2 3', '奶油风 · 中午 · 晴朗 · 沙发去掉', 3],
  [[choose('1'), '渲染', '风格跟主卧统一，出图'], '1', '奶油风 · 中午 · 晴朗', '没有标为「主卧」的图片'],
  [['客厅渲染', '每个房间都渲染成日式'], ALL, '日式 · 中午 · 晴朗', ROOMS.length],
  [[choose('1'), '渲染', choose('none'), '主卧都渲染成日式'], '7 8 9', '日式 · 中午 · 晴朗', 3],
];

test.each(ORDERS)('%j is of %s, in %s: %s', async (steps, pictures, how, outcome) => {
  setCopilotMode('auto');
  openFreshProject();
  newGraphStore();
  openProject(`别墅 ${Math.random()}`);
  replaceRecipe({ ...recipeDefaults(), engineId: 'custom', model: 'flux-pro' });
  engine.usual = async () => picture(engine.calls.length);
  for (const [place, room] of ROOMS.entries()) {
    const label = `${place + 1} ${room}.jpg`;
    await putPhotograph({ id: `${place + 1}`, x: place * 300, label }, `#a7c9${place + 10}`);
  }
  choose('all')();
  choose('none')();
  const session = currentSession() as Session;
  let before = 0;
  for (const step of steps) {
    before = engine.calls.length;
    await (typeof step === 'string' ? send(session, step) : step());
    await vi.waitFor(() => expect(session.isBusy).toBe(false));
  }
  const plan = plansOf(session).at(-1)?.plan;
  const { 风格, 时段天气, 补充要求 } = Object.fromEntries(plan?.details() ?? []);
  const shown = plan?.pictures.map(({ id }) => `${photographOf(id)}${photographOf(id) === id ? '' : "'"}`).join(' ');
  expect([shown, [风格, 时段天气, 补充要求].filter(Boolean).join(' · ')]).toEqual([pictures, how]);
  expect(engine.calls.length - before).toBe(typeof outcome === 'number' ? outcome : 0);
  const told = [...session.conversation.messages.slice(-2).map(({ text }) => text), ...(plan?.notes() ?? [])].join();
  if (typeof outcome === 'string') expect(told).toContain(outcome);
});
