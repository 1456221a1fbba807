/*
 * Pins the wording and order of the prompts for rendering, weather and light. One model stands for
 * each of four ways to lay out sections, and the engine or a saved template can override the
 * model's choice. Most cases vary the shared `recipe` by a few fields, and many compare only the
 * part of the text that the varied field decides.
 */
import { beforeEach, expect, test } from 'vitest';
import { saveConfig } from '../engine-configs';
import { openTestWindow } from '../test-window';
import { type LightConfig, renderLightPrompt } from './light';
import { aspectPhrase, type PromptRecipe, structureLockLevel } from './prompt-recipe';
import { renderPrompt } from './render-prompt';
import { composePromptSections } from './sections';
import { renderWeatherPrompt } from './weather';

/** One model of each flavour. */
const [KEYWORD, NATURAL, STRUCTURED, CONCISE] = ['seedream-v5-pro', 'gemini-3-pro-image', 'gpt-image-1', 'flux-pro'];

/**
 * Its strength of 0.85 without a lock gives the `strict` level. The keys are only the places 0 to
 * 3, so no part counts as `people` and no exception is added to the lock.
 */
const recipe: PromptRecipe = {
  model: KEYWORD,
  styleName: '奶油风',
  blocks: ['中午 · 晴朗', '小区园景', '无', '自然柔光'].map((value, place) => ({
    key: `${place}`,
    name: ['时段', '外景', '人物', '光影'][place] ?? '',
    value,
    on: true,
  })),
  weather: '晴天',
  strength: 0.85,
  aspect: 'auto',
};

beforeEach(() => {
  openTestWindow();
});

// Priority 90 goes before 10 for the keyword and concise models; the other two keep 甲 in front.
test.each([
  [KEYWORD, '【乙】二；\n【甲】一；'],
  [CONCISE, '二；一。'],
  [STRUCTURED, '【甲】\n一\n【乙】\n二'],
  [NATURAL, '甲：一。\n乙：二。'],
])('sections for %s', (model, prompt) => {
  // Spaces and closing marks around a value are trimmed, so the second section, made of marks
  // only, is empty and disappears with its title.
  const sections = [
    { title: '甲', value: ' 一。；。', priority: 10 },
    { title: '空', value: '。；', priority: 99 },
    { title: ' 乙 ', value: '二', priority: 90 },
  ];
  expect(composePromptSections('dazevi', model, 'render', sections)).toBe(prompt);
  expect(composePromptSections('dazevi', model, 'render', sections.slice(1, 2))).toBe('');
});

test('the usual recipe as one list', () => {
  expect(renderPrompt('dazevi', recipe)).toBe(
    '将参考图转换为奶油风风格的写实室内效果图，中午 · 晴朗，小区园景，无，自然柔光，严格保持参考图的户型结构、墙体位置、相机角度和所有物体完全不变，仅调整材质软装与配色，绝对不得添加删除或移动任何物体，写实室内摄影，材质真实细腻，光影层次丰富',
  );
});

test('the list follows the engine, and titled sections the model', () => {
  const titled = renderPrompt('dazevi', { ...recipe, model: NATURAL, constraint: '保留壁炉', aspect: '16:9' });
  expect(titled.split('\n').map((line) => line.split('：')[0])).toEqual([
    '生成任务',
    '场景与氛围',
    '硬装约束（必须保留）',
    '结构保持',
    '画幅',
    '画面要求',
  ]);
  expect(titled).toContain('场景与氛围：时段：中午 · 晴朗；外景：小区园景；');
  // For `volc` the natural model changes nothing: the result is the same list that `dazevi` gives
  // for the keyword model.
  expect(renderPrompt('volc', { ...recipe, model: NATURAL })).toBe(renderPrompt('dazevi', recipe));
});

test('the user may have a template of their own', () => {
  saveConfig('volc', { template: 'banana' });
  expect(renderPrompt('volc', { ...recipe, model: NATURAL })).toContain('生成任务：');
  // A template that is not known counts as none, so the engine's list returns.
  saveConfig('volc', { template: 'unknown' });
  expect(renderPrompt('volc', { ...recipe, model: NATURAL })).not.toContain('生成任务：');
});

test.each([
  ['material', '以用户外观参考图（图2', '外观参考', '参考图边界'],
  ['atmosphere', '图2只提供光影', '氛围参考', '材质边界'],
])('a reference that leads for its %s takes the place of style and scene', (referenceMode, listed, ...titles) => {
  // The lock lowers the limit for `absolute` to 0.85, which this strength just reaches; hence the
  // title 绝对锁定 below. Rain is used because clear weather would add no clause.
  const led = { ...recipe, referenceMode, styleReferenceFirst: true, structureLocked: true, weather: '雨天' };
  const list = renderPrompt('dazevi', led);
  expect(list).toContain(listed);
  expect(list).toContain(
    '天气指定（仅调整窗外天气、自然光色温和空气氛围，不覆盖参考图确定的室内材质、主色和主光）：雨天；',
  );
  const sections = renderPrompt('dazevi', { ...led, model: STRUCTURED });
  expect(sections.match(/【.*?】/g)).toEqual(
    ['结构基准', ...titles, '天气', '绝对锁定', '画面要求'].map((title) => `【${title}】`),
  );
  // The style's name and the scene's parts must not leak in, as they would compete with the
  // reference.
  for (const prompt of [list, sections]) expect(prompt).not.toMatch(/奶油风|自然柔光|中午/);
});

// The lock lowers the limit for `absolute` from 0.95 to 0.85 and keeps weak strengths at `basic`.
// A missing strength counts as 0.7.
test.each([
  [0.95, false, 'absolute'],
  [0.85, false, 'strict'],
  [0.85, true, 'absolute'],
  [undefined, true, 'basic'],
  [0.39, true, 'basic'],
  [0.39, false, 'free'],
])('strength %s, locked %s: %s', (strength, locked, level) => {
  expect(structureLockLevel(strength, locked)).toBe(level);
});

test('aspects and weathers in words', () => {
  // 7:5 has no words of its own and is named by its figures.
  expect([aspectPhrase('auto'), aspectPhrase('2:1'), aspectPhrase('7:5')]).toEqual([
    '',
    '输出2:1 超宽全景画幅，按此宽高比构图',
    '输出7:5，按此宽高比构图',
  ]);
  // Clear weather needs no prompt by itself, though the light prompt at the end of these tests
  // does state it.
  expect(renderWeatherPrompt('dazevi', NATURAL, '晴天')).toBe('');
  expect(renderWeatherPrompt('dazevi', NATURAL, '阴天')).toBe(
    '天气氛围：天气氛围：阴天；阴天柔和漫射光，低反差，室内保持干燥且不引入雨雪。',
  );
});

const light = (config: LightConfig, options?: { includeWeather: boolean }) =>
  renderLightPrompt('dazevi', NATURAL, config, options);

test('lamps by their groups', () => {
  const all = '只点亮筒灯、射灯和吸顶灯、天花灯带、柜底灯和洗墙灯、落地灯、台灯和壁灯；不得新增灯具或改变灯具位置。';
  expect(light({ lightingMode: 'on' })).toContain(all);
  expect(light({ lightingMode: 'on', lightingGroups: [] })).toContain(all);
  // Parsed from JSON because the type allows no null here. Old records may hold it, and a default
  // in destructuring would not replace it: null groups light all lamps, and a null intensity
  // becomes 65.
  const stored = JSON.parse('{ "lightingMode": "on", "lightingGroups": null, "intensity": null }');
  expect(light(stored)).toContain(all);
  expect(light(stored)).toContain('整体照度65%');
  // The unknown id `moon` is ignored. Had no known id remained, all groups would be lit.
  expect(light({ lightingMode: 'on', lightingGroups: ['decor', 'moon'] })).toContain(
    '只点亮落地灯、台灯和壁灯；筒灯、射灯和吸顶灯、天花灯带、柜底灯和洗墙灯保持关闭且不产生光照。',
  );
  expect(light({ lightingMode: 'off' })).toContain('人工灯光：所有人工照明关闭；');
});

test('daylight, the view and the weather', () => {
  expect(renderLightPrompt('dazevi', NATURAL, null)).toBe('');
  // Zero is no colour temperature and gives way to 5600, but an intensity of 0 is a valid setting
  // and stays.
  expect(light({ temperature: 0, intensity: 0 })).toContain(
    '自然采光：自然日光，色温约5600K，整体照度0%，阴影柔度55%，主光方向为窗侧主光。',
  );
  // The picture takes precedence over the words, so 雪山 is not used here. Unless
  // `exteriorAffectLight` is false, the view also lights the room.
  const view = { exterior: { src: 'view.jpg' }, exteriorPrompt: '雪山' };
  expect(light(view)).toContain('外景色温、明暗和环境色只影响窗边自然光');
  expect(light({ ...view, exteriorAffectLight: false })).toContain('不改变室内自然光、人工灯、阴影和环境反射。');
  // The user's words are joined directly to the rule, so the comma after 雪山 is their own.
  expect(light({ exteriorPrompt: '雪山，' })).toContain('窗外外景：雪山，只替换窗外视野');
  // The weather section becomes empty and has to vanish with its title, which contains the same
  // word.
  expect(light({}, { includeWeather: false })).not.toContain('天气');
  expect(light({})).toContain('天气与自然光：天气氛围：晴天；晴天。');
});
