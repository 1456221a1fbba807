/*
 * Checks the wording of the prompts, by looking for phrases in them and, where precedence matters,
 * by the order of their lines. Plans, concepts and recipes are partly asked for directly; the
 * other tests go through the whole path from the facts of a run to one prompt for each camera. The
 * phrases are repeated here literally or imported from the rules, so a change of wording in the
 * prompts has to be followed here.
 */
import { expect, test } from 'vitest';
import { openTestWindow } from '../../providers/test-window';
import type { GeneratorParams } from '../recipes/generator-params';
import { recipeDefaults } from '../recipes/recipe';
import { conceptPromptText } from './concept-prompt';
import { planPromptText } from './plan-prompt';
import { recipePrompt } from './recipe-prompt';
import { BESIDE_MARKS, MARK_DIVISION, MATERIAL_BOUNDARY, OUTSIDE_MARKS, STRUCTURE_LOCK, WORDS_FIRST } from './rules';
import { cameraPrompt, type RunFacts, runRecipe } from './run-prompt';

openTestWindow();

/**
 * The merge is shallow: given blocks replace the default ones as a whole. Tests that change a
 * single block therefore spread the default blocks first.
 */
const params = (own: Partial<GeneratorParams> = {}): GeneratorParams => ({ ...recipeDefaults(), ...own });

/**
 * Answers one prompt for each camera, in the order of the cameras. Without anything given, that is
 * a single unmarked camera of a room, with no style reference.
 */
function prompts(own: Partial<RunFacts>): string[] {
  const run: RunFacts = {
    params: params(),
    mode: 'space',
    cameras: [{ sourceIndex: 0 }],
    hasStyleReference: false,
    ...own,
  };
  return run.cameras.map((camera) => cameraPrompt(run, runRecipe(run), camera));
}

test('a plan is drawn as its projection asks, and a reference takes the place of its look', () => {
  const style = { id: 'own', name: '自选', prompt: '浅色。' };
  expect(planPromptText(params({ planProjection: 'perspective' }), style)).toContain('镜头俯角约42度');
  // 9000 is clamped to 3500, the top of the range. The phrase around it belongs to the flat plan,
  // so this also holds the default projection to that.
  expect(planPromptText(params({ planWallHeight: 9000 }), style)).toContain('设计墙体高度设定为3500毫米');
  const taken = planPromptText(params(), style, { referenceTakesOver: true });
  expect(taken).not.toMatch(/自选|流行配色/);
  const following = params({ planFollowProject: true });
  expect(planPromptText(following, style, { projectLook: '「侘寂」风格' })).toContain('外观优先跟随当前项目');
  // Without words about the project, the neutral sentence is used, which does not mention a
  // project at all.
  expect(planPromptText(following, style)).not.toContain('当前项目');
});

test('a concept tells of people only when there are some', () => {
  const blocks = { ...recipeDefaults().blocks, people: '两人' };
  // The comma before the people belongs to their own phrase, so nothing may come between the light
  // and them.
  expect(conceptPromptText(params({ blocks }))).toContain('光影自然柔光，画面中可以有两人');
  expect(conceptPromptText(params())).not.toContain('画面中可以有');
});

test('each camera is asked for with the rules that hold for its pictures', () => {
  const [alone = ''] = prompts({});
  expect(alone).not.toMatch(/图2|机位/);
  const [floor] = prompts({ mode: 'plan', cameras: [{ sourceIndex: 0, isStyle: true }] });
  expect(floor).not.toContain('机位');

  const cameras = [{ sourceIndex: 0 }, { sourceIndex: 2, hasMarkPicture: true, markInstruction: '换掉茶几' }];
  const referenceMode = 'atmosphere' as const;
  const [first = '', marked = ''] = prompts({ cameras, hasStyleReference: true, params: params({ referenceMode }) });
  expect(first).toContain('当前是同一空间的第 1 个机位。');
  expect(first).toContain(STRUCTURE_LOCK);
  expect(first).not.toContain(MATERIAL_BOUNDARY);
  // An exact match: next to a style reference, this marked camera gets the division of the
  // pictures and the instruction, and nothing else.
  expect(marked).toBe(`${MARK_DIVISION}\n换掉茶几`);

  const connected = { materials: { text: () => '地面：胡桃木' }, light: { text: () => '傍晚' } };
  // The same cameras without a reference. The first prompt is skipped, and so is the first line of
  // the second; the rest must come in exactly this order, with the marked change after the user's
  // general words.
  const [, all = ''] = prompts({ cameras, ...connected, params: params({ constraint: '保留窗帘' }) });
  const change = ['以下修改优先于以上限制：换掉茶几', OUTSIDE_MARKS];
  const own = '【补充要求：未标记处也适用，优先于以上限制】保留窗帘';
  expect(all.split('\n').slice(1)).toEqual([BESIDE_MARKS, '地面：胡桃木', '傍晚', own, ...change]);
});

test('what the user has written holds over all that a request forbids, and a mark over that', () => {
  // The same words under three names, since each mode reads a field of its own: constraint for
  // rooms, planConstraint for plans and conceptNote for concepts.
  const words = { constraint: '加一块地毯', planConstraint: '加一块地毯', conceptNote: '加一块地毯' };
  // The connected texts forbid things themselves, so the user's words must come after them as
  // well, not just after the built-in rules.
  const connected = { materials: { text: () => '不得改变家具位置' }, light: { text: () => '不得新增灯具' } };
  const marked = [{ sourceIndex: 0, hasMarkPicture: true, markInstruction: '移除吊灯，未标记区域保持不变。' }];
  for (const mode of ['space', 'plan', 'concept'] as const) {
    for (const hasStyleReference of [false, true]) {
      const run = { mode, params: params(words), hasStyleReference, ...connected };
      // Three modes, with and without a reference, give six runs, and each is asked for unmarked
      // and marked. Unmarked, the line that puts the user's words first has to be the very last.
      expect(prompts(run)[0]?.split('\n').at(-1)).toBe(WORDS_FIRST);
      const lines = prompts({ ...run, cameras: marked })[0]?.split('\n') ?? [];
      expect(lines.slice(-2)).toEqual(['以下修改优先于以上限制：移除吊灯，未标记区域保持不变。', OUTSIDE_MARKS]);
      // The two lines of the mark push the user's words up to third from the end. For a room that
      // line holds the words themselves; for plans and concepts it is the general rule of
      // precedence.
      expect(lines.at(-3)).toMatch(mode === 'space' ? /未标记处也适用.*加一块地毯/ : WORDS_FIRST);
    }
  }
  expect(prompts({})[0]).not.toContain(WORDS_FIRST);
  // Written for renderings of rooms, it is not shown where plans and free views are asked for.
  const refines = params({ constraint: '保留壁炉' });
  // A constraint alone must not bring in the rule of precedence in these modes, and its text must
  // stay out even when the run refines a recipe that has one.
  for (const mode of ['plan', 'concept'] as const) {
    expect(prompts({ mode, params: refines })[0]).not.toContain(WORDS_FIRST);
    expect(prompts({ mode, params: refines, refines })[0]).not.toContain('保留壁炉');
  }
});

test('one more picture of a group is asked for by the others, and not by the preset', () => {
  const siblings = { context: { recipe: { constraint: '保留地毯' } }, count: 2 };
  const materials = { text: () => '胡桃木地板' };
  // Both the run and the group's context have a constraint. The one of the run, 保留壁炉, is the one
  // that must appear.
  const [asked = ''] = prompts({ params: params({ constraint: '保留壁炉' }), siblings, materials });
  expect(asked).toContain('额外提供的 2 张结果图');
  expect(asked).toContain('【明确材质：高于同组参考】胡桃木地板');
  expect(asked).toContain('【硬装约束】保留壁炉');
  expect(asked).not.toContain('奶油风');
  // With no others to go by, the prompt falls back to the preset.
  expect(prompts({ siblings: { ...siblings, count: 0 } })[0]).toContain('奶油风');
  // What was changed in the picture before is there already, and the others are without it.
  const changed = { context: { markInstruction: '换掉茶几' }, count: 1 };
  expect(prompts({ siblings: changed })[0]).toContain('不再重做：换掉茶几');
  // A style can have brought the dusk along in which the others are.
  const blocks = (time: string) => ({ ...recipeDefaults().blocks, time });
  const made = params({ blocks: blocks('黄昏 · 暖光') });
  const inDusk = { ...siblings, made };
  // Made at the same time of day as now asked for, the dusk is no change, so no line on weather is
  // due. Asked for at noon instead, the weather has to follow from the time and hold over the
  // others.
  expect(prompts({ siblings: inDusk, params: made })[0]).not.toContain('【天气');
  expect(prompts({ siblings: inDusk, params: params({ blocks: blocks('中午 · 晴朗') }) })[0]).toContain(
    '【天气：以此为准，高于同组参考】天气氛围：晴天',
  );
  // What is marked may be a lamp, which the light keeps.
  const precedence = '当前局部修改优先于以上关于材质、灯具和家具的限制';
  expect(asked).not.toContain(precedence);
  const cameras = [{ sourceIndex: 0, hasMarkPicture: true, markInstruction: '移除落地灯' }];
  // The phrase starts with the mark directly before 优先于. Were the context's constraint 保留地毯 taken
  // over, both changes would be joined with 和 and this would fail.
  expect(prompts({ siblings, cameras })[0]).toContain(precedence);
});

test('a light holds over what a reference, a concept or the others of a group say of it', () => {
  const light = { text: () => '夜景灯光' };
  const [referred = ''] = prompts({ light, hasStyleReference: true });
  expect(referred).toContain('【光影：以此为准，高于参考图的灯光】夜景灯光');
  expect(prompts({ light, mode: 'concept' })[0]).not.toContain('自然光与室内灯光混合照明');
  // A light set anew brings its weather along and is headed as decisive, whereas a light shared
  // with the group would be headed 必须延续.
  const context = { lightConfig: { name: '夜景灯光', weather: '夜晚' }, isLitAnew: true };
  const [grouped = ''] = prompts({ siblings: { context, count: 1 } });
  expect(grouped).toContain('天气氛围：夜晚');
  expect(grouped).not.toContain('必须延续】');
});

test('a recipe that was aligned with a reference asks for its style, not for the preset that was chosen before', () => {
  const recipe = { ...recipeDefaults(), styleId: 'wabi', styleName: '侘寂 · 深色' };
  const given = { hasMaterialSheet: false, hasStyleReference: false, materialText: '' };
  // The stored name goes before the one found by the id. With the name emptied, the id wabi alone
  // must still lead to 侘寂.
  expect(recipePrompt(recipe, given)).toContain('侘寂 · 深色');
  expect(recipePrompt({ ...recipe, styleName: '' }, given)).toContain('侘寂');
});
