/*
 * Pins what the lookups make of the table of models: display names, ids to order, sizes, ratios,
 * lists to choose from and the check of the table itself. A new test window is opened before each
 * test, and its stored map holds what a service has listed, under vd_models_ and the engine's
 * name, with the time and source under the same key plus _meta. Many answers change with that
 * list, so a test stores it before it asks.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { saveConfig } from '../engine-configs';
import { openTestWindow, type TestWindow } from '../test-window';
import {
  getAspects,
  getSizes,
  inpaintRouteFor,
  isRegisteredModel,
  seedreamResolutionGate,
  vendorMeta,
} from './capabilities';
import { modelAvailability, modelsForEngine } from './catalogue';
import { modelCatalogStatus } from './listed-models';
import type { ModelEntry } from './model-entry';
import { dedupeModels, filterImageModels, visionModelsForEngine } from './model-lists';
import { aliasOf, realIdOf } from './model-names';
import { MODEL_REGISTRY } from './model-registry';
import { validateModelRegistry } from './registry-check';
import { bestModelForSize, sizeOptions } from './size-options';

let page: TestWindow;

beforeEach(() => {
  page = openTestWindow();
});

// Surrounding spaces and a size ending such as -4k do not hinder a match, and an id that fits
// nothing comes back as it was given. The constructor case guards against a lookup that finds
// members every object inherits.
test.each([
  ['gemini-3.1-flash-image-4k', 'Gemini 3.1 Flash Image'],
  [' nano-banana-pro ', 'NanoBanana Pro'],
  // The first pattern that fits counts, though a later row is closer.
  ['gpt-4o-2025-01-01', 'GPT-5 Vision'],
  ['gpt-5.2-2025-12-11', 'GPT-5.2 Vision'],
  ['gpt-5.4', 'gpt-5.4'],
  ['DALL-E 3', 'DALL·E 3'],
  ['gemini-3-pro-image-preview', 'Gemini 3 Pro Image'],
  // Another model than GPT Image 1, at another price.
  ['gpt-image-1.5', 'gpt-image-1.5'],
  ['my-own-model', 'my-own-model'],
  ['constructor', 'constructor'],
  ['', ''],
])('the display name of %j', (id, name) => {
  expect(aliasOf(id)).toBe(name);
});

// One display name can stand for different ids: Seedream 5 Flash is seedream-v5-flash on dazevi
// and a doubao release on volc. The size ending is dropped from nano-banana-pro-4K on dazevi, but
// custom keeps my-own-model-2k whole.
test.each([
  ['dazevi', 'NanoBanana Pro', 'nano-banana-pro'],
  ['dazevi', 'nano-banana-pro-4K', 'nano-banana-pro'],
  ['dazevi', 'Seedream 5 Flash', 'seedream-v5-flash'],
  ['volc', 'Seedream 5 Flash', 'doubao-seedream-5-0-flash-260915'],
  ['runninghub', 'Seedream 5 Pro', 'doubao-seedream-5-0-pro-250930'],
  // A model that the engine does not have gives way to its default model, where there is one.
  ['volc', 'gpt-image-1', 'doubao-seedream-5-0-pro-260628'],
  ['volc', 'NanoBanana Pro', 'doubao-seedream-5-0-pro-260628'],
  ['custom', 'NanoBanana Pro', 'nano-banana-pro'],
  ['volc', 'FLUX Pro', 'flux-pro'],
  ['custom', 'my-own-model-2k', 'my-own-model-2k'],
  // Elsewhere, these are short for a release, or for the size.
  ['custom', 'seedream-v5', 'seedream-v5'],
  ['custom', 'flux-pro-4k', 'flux-pro-4k'],
  // What makes pictures does not stand in for what talks.
  ['dazevi', 'deepseek-flash', 'deepseek-flash'],
  ['custom', '', ''],
])('on %s, %j is the model %j', (engine, name, id) => {
  expect(realIdOf(name, engine)).toBe(id);
});

test('a model that a service has listed is ordered as it is called there', () => {
  const [older, oldest] = ['doubao-seedream-5-0-260128', 'doubao-seedream-4-5-251128'];
  page.stored.set('vd_models_volc', JSON.stringify([older]));
  page.stored.set('vd_models_dazevi', JSON.stringify([oldest]));
  expect([realIdOf(older, 'volc'), realIdOf(oldest, 'dazevi')]).toEqual([older, oldest]);

  // Names that stand for a known model, later releases of one, and what is no picture of it.
  const layers = 'seedream-v5-pro/layer-decomposition';
  // The -4k entry stands before the -preview release, yet the release is what gemini-3-pro-image
  // finds. Seedream 5.0 Pro keeps its usual id, because the one listed id that begins with it is
  // the layer model, which is reached only by its full name.
  const relay = ['seedream-v5', 'gemini-3-pro-image-4k', 'gemini-3-pro-image-preview', layers];
  page.stored.set('vd_models_dazevi', JSON.stringify(relay));
  page.stored.set('vd_models_volc', '["doubao-seedream-5-0-pro-layer", "doubao-seedream-5-0-pro-270101"]');
  const asked = ['Seedream 5.0', 'gemini-3-pro-image', 'Gemini 3 Pro Image', 'Seedream 5.0 Pro', layers];
  expect(asked.map((name) => realIdOf(name, 'dazevi'))).toEqual([
    'seedream-v5',
    'gemini-3-pro-image-preview',
    'gemini-3-pro-image-preview',
    'seedream-v5-pro',
    layers,
  ]);
  // The listed release 270101 takes the place of 260628. The -layer entry comes first in the list
  // and is still not taken for a release.
  expect(realIdOf('doubao-seedream-5-0-pro-260628', 'volc')).toBe('doubao-seedream-5-0-pro-270101');
  const offered = dedupeModels(filterImageModels(modelsForEngine('dazevi'), 'dazevi'), 'dazevi');
  // Two of the four listed ids remain: filterImageModels drops the layer model, and dedupeModels
  // drops the -4k name, which shares its display name with the release.
  expect(offered.filter((id) => relay.includes(id))).toEqual(['seedream-v5', 'gemini-3-pro-image-preview']);
  expect(getSizes('dazevi', 'seedream-v5')).toEqual(getSizes('dazevi', 'Seedream 5.0'));
});

// Only the vanished release gives way, from 261001 to the listed 270101. gpt-image-1.5 is not
// taken for gpt-image-1, nor the /edit id for seedream-v5-pro, and gpt-image-2-2k keeps its ending
// because it is listed with it.
test.each([
  ['a release that has gone', 'volc', 'doubao-seedream-5-0-pro-261001', 'doubao-seedream-5-0-pro-270101'],
  ['GPT Image 1', 'dazevi', 'gpt-image-1', 'gpt-image-1'],
  ['Seedream 5.0 Pro', 'dazevi', 'seedream-v5-pro', 'seedream-v5-pro'],
  ['a model that is sold in one size', 'dazevi', 'gpt-image-2-2k', 'gpt-image-2-2k'],
])('in place of %s, no relative is ordered', (_what, engine, stored, ordered) => {
  page.stored.set('vd_models_volc', '["doubao-seedream-5-0-pro-270101"]');
  page.stored.set('vd_models_dazevi', '["gpt-image-1.5", "seedream-v5-pro/edit", "gpt-image-2-2k"]');
  expect(realIdOf(stored, engine)).toBe(ordered);
});

test('a list names relatives of a known model by themselves', () => {
  page.stored.set('vd_models_custom', '["qwen-image-edit", "gpt-image-1", "gpt-image-1.5"]');
  const offered = dedupeModels(modelsForEngine('custom'), 'custom');
  // qwen-image is the last of the known models; the three listed ids follow it in their own order,
  // none folded into another.
  expect(offered.slice(-4)).toEqual(['qwen-image', 'qwen-image-edit', 'gpt-image-1', 'gpt-image-1.5']);
  // Nobody but the relay is asked for a larger picture by another name, unless the user chooses that.
  const sizes = ['nano-banana-pro', 'nano-banana-pro-4k'];
  expect(dedupeModels(sizes, 'custom')).toEqual(sizes);
});

// A model without a row gets its sizes from the engine: unheard-of reaches 4K on dazevi, 2K with a
// step at 1.5K on volc, and plain 2K on custom.
test.each([
  ['dazevi', 'nano-banana-pro-4k', 'auto 1K 2K 4K', 'google', 'reference'],
  ['dazevi', 'unheard-of', 'auto 1K 2K 4K', 'generic', 'reference'],
  ['volc', 'unheard-of', 'auto 1K 1.5K 2K', 'generic', 'reference'],
  ['custom', 'unheard-of', 'auto 1K 2K', 'generic', 'reference'],
  ['dazevi', 'flux-pro', 'auto 1K 2K', 'flux', 'reference'],
  ['dazevi', 'gpt-image-1-mini', 'auto 1K', 'openai', 'mask'],
  ['dazevi', 'dall-e-3', 'auto 1K 2K', 'openai', 'unsupported'],
  ['dazevi', 'gpt-4o', 'auto', 'openai', 'unsupported'],
  ['deepseek', 'deepseek-v4-pro', 'auto', 'deepseek', 'unsupported'],
  ['runninghub', 'seedream-v5-pro', 'auto 1K 2K', 'volc', 'reference'],
  ['custom', '', 'auto 1K 2K', 'generic', 'unsupported'],
])('on %s, %j makes %s, is by %s and repaints by %s', (engine, model, sizes, vendor, route) => {
  expect(getSizes(engine, model).join(' ')).toBe(sizes);
  expect(vendorMeta(engine, model).id).toBe(vendor);
  expect(inpaintRouteFor(engine, model)).toBe(route);
  // In these cases the vendor is generic exactly when the model has no row, so one column of the
  // table serves both expectations.
  expect(isRegisteredModel(engine, model)).toBe(vendor !== 'generic');
});

test('a model that is known from another engine makes no more than there', () => {
  page.stored.set('vd_models_dazevi', '["doubao-seedream-5-0-pro-260628", "doubao-seedream-4-5-251128"]');
  // A model unknown everywhere would get 1K, 2K and 4K on dazevi. Here the other engine's row
  // decides: the 5.0 Pro release stops at 2K, and the 4.5 release has no 1K.
  expect(getSizes('dazevi', 'doubao-seedream-5-0-pro-260628')).toEqual(['auto', '1K', '2K']);
  expect(getSizes('dazevi', 'doubao-seedream-4-5-251128')).toEqual(['auto', '2K', '4K']);
  expect(getAspects('custom', 'gpt-image-1')).toEqual(['auto', '1:1', '3:2', '2:3']);
});

test('a list that was handed out is the asker’s own', () => {
  // Setting the length to 0 empties the array in place. Were it the row's own, the next caller
  // would get no ratios at all.
  getAspects('dazevi', 'gpt-image-1').length = 0;
  expect(getAspects('dazevi', 'gpt-image-1')).toEqual(['auto', '1:1', '3:2', '2:3']);
});

// A long side of 3839 is one pixel short and fails 4K, while 3840 × 2160 passes. With auto there
// is no size to reach, and a picture of 0 × 0 is let through as well.
test.each([
  ['2k', 2048, 1152, true],
  ['2K', 1080, 1920, false],
  ['4K', 3840, 2160, true],
  ['4K', 2160, 3839, false],
  ['auto', 10, 10, true],
  ['2K', 0, 0, true],
])('a Seedream picture for %s of %i × %i passes: %s', (size, w, h, passes) => {
  expect(seedreamResolutionGate(size, { w, h })).toBe(passes);
});

test('the models of an engine are the known ones and those that its service has listed', () => {
  // As long as no list is stored, a model cannot be called missing, only unknown. An empty model
  // name is a case of its own.
  expect(modelAvailability('volc', 'gpt-4o').status).toBe('unknown');
  expect(modelAvailability('custom', '').status).toBe('unset');
  // FLUX-PRO differs from a known id only in case and adds no entry, sdxl loses its spaces, the
  // empty string is dropped and the number 7 becomes text. That leaves four listed models for the
  // count below.
  page.stored.set('vd_models_custom', JSON.stringify(['FLUX-PRO', ' sdxl ', '', 7, 'GPT-4o']));
  page.stored.set('vd_models_custom_meta', JSON.stringify({ version: 1, syncedAt: 5, source: 'http://one/models' }));
  expect(modelsForEngine('custom')).toEqual([
    'flux-pro',
    'flux-dev',
    'flux-schnell',
    'qwen-image',
    'sdxl',
    '7',
    'GPT-4o',
  ]);
  expect(modelAvailability('custom', 'gpt-4o')).toMatchObject({ status: 'available', model: 'gpt-4o' });
  expect(modelAvailability('custom', 'gpt-5').status).toBe('missing');
  // The ending -2k is part of the listed id here, so the id has to be found whole and not only
  // without its size.
  page.stored.set('vd_models_volc', '["doubao-seedream-5-0-pro-layer-2k"]');
  expect(modelAvailability('volc', 'doubao-seedream-5-0-pro-layer-2k').status).toBe('available');
  expect(modelCatalogStatus('custom')).toMatchObject({ count: 4, syncedAt: 5, source: 'http://one/models' });

  // The service at another address has models of its own, and may list none.
  saveConfig('custom', { baseURL: 'http://one:8080/v1' });
  expect([modelsForEngine('custom').length, modelAvailability('custom', 'gpt-5').status]).toEqual([4, 'unknown']);
  // The list was kept all along and counts again once the host fits; the /v1 behind it makes no
  // difference.
  saveConfig('custom', { baseURL: 'http://one/v1' });
  expect(modelAvailability('custom', 'gpt-5').status).toBe('missing');

  // A list cut off in the middle of its JSON and details that are no object both read as if
  // nothing had been stored, without an error.
  page.stored.set('vd_models_custom', '["cut');
  page.stored.set('vd_models_custom_meta', '"odd"');
  expect(modelCatalogStatus('custom')).toEqual({ count: 0, syncedAt: 0, source: '', models: [] });
});

test('lists of image models leave out what makes no pictures', () => {
  const relay = ['nano-banana-pro', 'gemini-3.1-flash-image', 'seedream-v5-pro', 'gpt-image-1'];
  const others = [
    'gpt-5',
    'gemini-2.5-pro',
    'deepseek-v4-pro',
    'seedream-v5-pro/layer-decomposition',
    'doubao-seedream-5-0-pro-layer-2k',
    'chat-image',
    '',
  ];
  // Layer models go although their names contain seedream, and chat-image goes too, which custom
  // keeps below.
  expect(filterImageModels([...relay, ...others], 'dazevi')).toEqual(relay);
  const own = ['step-1x', 'ideogram-3', 'sora-2', 'chat-image'];
  const unlikely = ['whisper-dream', 'sdxl-turbo', 'kling-v2'];
  // Nothing is dropped on custom. The three unlikely ids were put first and end up last, and both
  // groups keep their order.
  expect(filterImageModels([...unlikely, ...own], 'custom')).toEqual([...own, ...unlikely]);
});

test('a list shows each display name once, the preferred model first', () => {
  const models = ['nano-banana-pro', 'nano-banana-pro-4k', 'gemini-3-pro-image'];
  // Both nano-banana-pro ids are called NanoBanana Pro, so one entry stands for them.
  expect(dedupeModels(models, 'dazevi', 'NanoBanana Pro')).toEqual(['nano-banana-pro', 'gemini-3-pro-image']);
  // The preferred model heads the list even when it was not among the models given.
  expect(dedupeModels(models, 'dazevi', 'gpt-image-2')[0]).toBe('gpt-image-2');
});

test('what reads pictures: known models, listed ones, and the one that the user has set', () => {
  expect(visionModelsForEngine('openai').map(({ alias }) => alias)).toEqual([
    'GPT-5.2 Vision',
    'GPT-5 Vision',
    'GPT-4.1 Vision',
    'GPT-4o Vision',
  ]);
  expect(visionModelsForEngine('deepseek')).toEqual([{ id: 'deepseek-flash', alias: 'DeepSeek Flash' }]);
  page.stored.set('vd_models_dazevi', JSON.stringify(['claude-opus-9', 'gemini-9-image', 'qwen3-vl-plus']));
  // The two listed models that read pictures follow the known ones; gemini-9-image is left out.
  expect(visionModelsForEngine('dazevi').map(({ id }) => id)).toEqual([
    'gpt-5',
    'gpt-4.1',
    'gpt-4o',
    'gemini-2.5-pro',
    'gemini-2.5-flash',
    'gemini-3-pro-preview',
    'claude-sonnet-4-20250514',
    'claude-opus-9',
    'qwen3-vl-plus',
  ]);
  page.stored.set('vd_models_openai', JSON.stringify(['gpt-4o-mini', 'gpt-4o-realtime', 'gpt-9']));
  const names = visionModelsForEngine('openai').map(({ alias }) => alias);
  // gpt-9 was listed last, so it would end these names if it were taken up. gpt-4o-mini shows its
  // own id and not GPT-4o Vision, since it is another model.
  expect(names.slice(-2)).toEqual(['gpt-4o-mini', 'gpt-4o-realtime']);
});

test('the relay reaches 4K with any model, through the fastest that makes it', () => {
  // No list is stored yet, so no row counts as missing and the whole table competes.
  expect(bestModelForSize('4k')).toMatchObject({ id: 'gemini-3.1-flash-image', latencySec: 28 });
  // With a reference, a row is ranked by its latency for references where it has one; the fastest
  // then takes 29 instead of 28.
  expect(bestModelForSize('4K', { withRef: true })).toMatchObject({ latencySec: 29 });
  expect(bestModelForSize('1.5K')).toMatchObject({ id: 'doubao-seedream-5-0-260128', latencySec: 42 });
  // The size is compared in upper case, and AUTO equals no tier, so there is nothing to suggest.
  expect(bestModelForSize('auto')).toBeNull();

  const labels = (engine: string, model: string) => sizeOptions(engine, model).map(({ label }) => label);
  expect(labels('dazevi', 'doubao-seedream-5-0-260128')).toEqual(['跟随原图', '1K', '1.5K', '2K', '4K · 换模型']);
  // The empty objects match whatever stands at their place; they only hold the positions of 1K and
  // 2K.
  expect(sizeOptions('dazevi', 'gpt-image-2', { autoLabel: '自动' })).toMatchObject([
    { value: 'auto', label: '自动' },
    {},
    {},
    { value: '4K', switchModel: 'gemini-3.1-flash-image', switchAlias: 'Gemini 3.1 Flash Image' },
  ]);
  // This model makes 4K itself, so no entry is added. Custom gets none either, because only dazevi
  // is offered another model.
  expect(labels('dazevi', 'nano-banana-pro')).toEqual(['跟随原图', '1K', '2K', '4K']);
  expect(labels('custom', 'flux-pro')).toEqual(['跟随原图', '1K', '2K']);

  // The relay now lists two models, so other rows count as missing and nano-banana-pro is left for
  // 4K. With a reference it drops out too, as 4K is among its slow reference sizes, and the answer
  // is null.
  page.stored.set('vd_models_dazevi', '["seedream-v5-pro", "nano-banana-pro"]');
  expect(bestModelForSize('4K')).toMatchObject({ id: 'nano-banana-pro' });
  expect(bestModelForSize('4K', { withRef: true })).toBeNull();
  expect(labels('dazevi', 'seedream-v5-pro').at(-1)).toBe('4K · 换模型');
});

test('the table of models is sound, and the check finds what is not', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  validateModelRegistry();
  expect(warn).not.toHaveBeenCalled();

  const [first] = MODEL_REGISTRY;
  // The spread keeps the other names of the first row, but under the engine nobody, so they do not
  // count as repeated.
  const odd = { ...first, id: 'odd', alias: '', engine: 'nobody', sizes: [], aspects: ['auto', '7:3'] };
  validateModelRegistry([...MODEL_REGISTRY, first, odd] as ModelEntry[]);
  // Findings about rows come first, in the order of the rows. The five repeated names all belong
  // to the first row, which is in the table twice.
  expect(window.__modelRegistryProblems).toEqual([
    'doubao-seedream-5-0-260128: 同一引擎内 id 重复',
    '缺少 engine/id/alias: odd',
    'odd: sizes 为空',
    'odd: 缺少 auto 尺寸',
    'odd: 未知比例 7:3',
    'odd: 未知引擎 nobody',
    'dazevi|Seedream 5.0: 别名重复',
    expect.stringContaining('别名重复'),
    expect.stringContaining('别名重复'),
    expect.stringContaining('别名重复'),
    expect.stringContaining('别名重复'),
  ]);
});
