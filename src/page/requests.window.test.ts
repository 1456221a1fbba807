/*
 * Sends every kind of picture request to a test engine and compares what went out with one
 * Markdown snapshot, so that a changed word, picture or order shows as a difference. A row of
 * `ROWS` is a function that fills the canvas, connects nodes and starts a run; `put`, `run`,
 * `redraw`, `refine` and their like build such functions. The rows share one canvas and the array
 * `engine.calls`, so the test opens the rooms and empties the array before each row, and helpers
 * that need an earlier run empty it again before the run that counts. `written` then brings the
 * different forms of a request into one list of parts, and `shownBy` recognises each picture by
 * its pixel size alone.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { deleteNodes } from '../canvas/editing/history/deletion';
import { connect, disconnect } from '../canvas/graph/open-graph';
import { type ImageNode, isImageNode } from '../canvas/kinds/image/image-node';
import { afterMutation } from '../canvas/stage/after-mutation';
import { shownPicture } from '../canvas/stage/media/outputs';
import { loadImageElement } from '../canvas/stage/media/pictures';
import { registerNodeKind } from '../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../canvas/stage/node-list';
import { nodeReferences, setNodeReferences } from '../canvas/stage/node-references';
import { pictureURL, putNode } from '../canvas/test-nodes';
import type { ServiceCall, ServiceField } from '../contract/services';
import { readSentence } from '../copilot/intents/read-request';
import { wishedParams } from '../copilot/plans/wished-params';
import type { SoftPlantConfig, SoftPlantItem } from '../deliverables/planting/planting';
import { runSoftPlant } from '../deliverables/planting/run-planting';
import { isSoftPlantNode } from '../deliverables/planting/soft-plant-node';
import { startPlanting } from '../deliverables/planting/start-planting';
import { runGenerate } from '../generation/drawer/runs/run-generate';
import { buildGeneratorGroup, type GeneratorNode } from '../generation/generator/generator-node';
import { recipeDefaults, sceneInWeather } from '../generation/recipes/recipe';
import { rerollGeneratedImage } from '../generation/reroll/reroll';
import { storedContext } from '../generation/results/generation-context';
import { runGeneratorNode } from '../generation/runs/run-generator';
import { putMarks } from '../generation/test-marks';
import { putPhotograph } from '../generation/test-photographs';
import { createLightNode } from '../materials/light/create-light';
import type { LightSettings } from '../materials/light/light-settings';
import { changeMaterials } from '../materials/store/store';
import { openRooms, openTestMaterials, putMaterials } from '../materials/test-materials';
import { openTestEngine, refusal } from '../orders/test-engine';
import { saveConfig } from '../providers/engine-configs';
import { asDataURL } from '../shell/workers/off-screen';
import { createToolNode } from '../tools/create-tool';
import { runLayerSeparation } from '../tools/layers/separate-layers';
import { MARK_PROMPT_PRESETS } from '../tools/marking/requests';
import { startMaskedEdits } from '../tools/masked-edit/prepare-masked-edit';
import { runMaskedEdit } from '../tools/masked-edit/run';
import { repairPoles } from '../tools/panorama/repair/run-poles';
import { startPanoramas } from '../tools/panorama/start-panoramas';
import { toolKind } from '../tools/tool-kind';

const answers = openTestMaterials();
/**
 * Works on the same table of answers that is read and overridden below, so it is opened first. Its
 * `calls` array is what the table is written from; it is emptied in place through its length and
 * never replaced.
 */
const engine = openTestEngine(answers);
startMaskedEdits();
startPlanting();
registerNodeKind(toolKind);
startPanoramas();
saveConfig('volc', { apiKey: 'any' });

// The engine is spoken to, unless it takes a mask: then each picture comes with what is said of it.
const { 'service:call': serve } = answers;
// The handler has to be taken out of the table before this assignment, or the new one would call
// itself without end. A form without a mask field gets the 404, while a form with a mask and a
// call with only a body go on to the earlier handler.
answers['service:call'] = (call: ServiceCall) =>
  call.form && !isMasked(call) ? refusal(404, 'Invalid URL (POST /v1/images/edits)') : serve?.(call as never);

beforeEach(() => {
  // Nothing is stored: the data URL itself comes back as the name, and the size is given as 30 by
  // 20 whatever the picture measures.
  answers['img:write'] = ({ dataURL }: { dataURL: string }) => ({ ok: true, name: dataURL, w: 30, h: 20 });
});

/** What the pictures of the table show, each of them in a shape of its own. */
const SHAPES = {
  客厅: { width: 60, height: 40 },
  餐厅: { width: 60, height: 45 },
  平面图: { width: 50, height: 50 },
  二层平面图: { width: 54, height: 50 },
  沙发: { width: 30, height: 40 },
  台灯: { width: 20, height: 40 },
  参考图: { width: 40, height: 60 },
  标记图: { width: 66, height: 44 },
  外景图: { width: 64, height: 36 },
  全景图: { width: 400, height: 200 },
  大图: { width: 600, height: 600 },
};

/**
 * Doubles as the id and the label of the photographs, so a row can only name pictures whose size
 * `shownBy` knows.
 */
type Shown = keyof typeof SHAPES;

/**
 * What a row wants on the canvas, all of it optional. `pictures` go to the structure port in their
 * order and `style` to the style port; `words` turns the generator into one that works from text
 * alone; `record` sets fields of the node itself, `params` the settings in it.
 */
interface Setting {
  pictures?: Shown[];
  style?: Shown;
  words?: string;
  light?: Partial<LightSettings>;
  hasMaterials?: boolean;
  params?: object;
  record?: object;
  /** What is to be changed where something is marked. */
  change?: string;
}

/**
 * Photographs and generator are put first, then `afterMutation` runs, and only then is anything
 * connected. The structure connections follow the order of `pictures`, which matters because the
 * snapshot records the order of the pictures sent.
 */
async function put({
  pictures = [],
  style,
  words,
  light,
  hasMaterials,
  params,
  record,
}: Setting): Promise<GeneratorNode> {
  const shown = [...pictures, ...(style ? [style] : [])];
  for (const id of shown) await putPhotograph({ id, label: id }, '#b08968', SHAPES[id]);
  // Later entries win. `record` may replace the id and the position, as `refine` does with 'next'
  // and 2900, but not `params`, which comes after it. Within `params` a row's own values override
  // the engine, the model and the single picture per run set here. Even an empty `words` would
  // count as given, since only undefined is left out.
  const generator = buildGeneratorGroup({
    id: 'generator',
    type: 'generator',
    x: 900,
    ...(words !== undefined && { textOnly: true, prompt: words }),
    ...record,
    params: { engineId: 'custom', model: 'nano-banana-pro', batch: 1, concurrency: 1, ...params },
  });
  afterMutation();
  for (const from of pictures) connect({ from, to: generator.vdId, port: 'structure' });
  if (style) connect({ from: style, to: generator.vdId, port: 'style' });
  if (light) {
    const node = createLightNode({ x: 0, y: 3000 });
    // Only the named light settings are overwritten; the others stay as the new light node has
    // them.
    Object.assign(node?.vdLight ?? {}, light);
    connect({ from: node?.vdId, to: generator.vdId, port: 'light' });
  }
  if (hasMaterials) connectMaterials(generator.vdId);
  return generator;
}

/**
 * The default target lets `redraw` take this function as its `meanwhile`, which is called without
 * arguments: the materials are then connected to 'generator' after its first run. The materials of
 * the room are set before the board that is connected is put.
 */
function connectMaterials(to = 'generator'): void {
  changeMaterials('客厅', MATERIALS, '');
  connect({ from: putMaterials().vdId, to, port: 'material' });
}

const stored = ({ width, height }: { width: number; height: number }, color: string) => ({
  src: pictureURL(width, height, color),
  name: '',
  w: width,
  h: height,
  at: 1,
});

const OAK = stored({ width: 60, height: 40 }, '#a08060');
const MATERIALS = { floor: { name: '人字拼木地板', ref: OAK }, wall: { name: '米色涂料' } };
const NIGHT = { name: '夜景灯光', weather: '夜晚', lightingMode: 'on' };
/**
 * Says nothing of the lighting mode, unlike the night, so the light node keeps its own. Rows may
 * spread it together with `VIEW`, because the two have no field in common.
 */
const RAIN = { name: '冷调柔光', weather: '雨天' };
/**
 * The outdoor view has the size listed for 外景图, so a request that carries it unscaled shows it
 * under that name.
 */
const VIEW = { exterior: { ...stored(SHAPES.外景图, '#204080'), linkedLight: {}, analysis: null } };

/** The user marks on a picture what is to change, for a generator, or only says it. */
function mark(sourceId: string, generatorId: string, instruction = '换掉茶几', isDrawn = true): void {
  // The marks are connected to the structure port, just as a photograph would be. A change that is
  // only said keeps `isMarked` true but yields an empty string instead of a picture. A drawn one
  // yields 66 by 44 pixels, a size that no other entry of `SHAPES` has.
  const markedPicture = async () => (isDrawn ? pictureURL(SHAPES.标记图.width, SHAPES.标记图.height, '#ff0000') : '');
  const camera = { sourceId, isMarked: true, isDrawn, instruction, markedPicture };
  connect({ from: putMarks(camera).vdId, to: generatorId, port: 'structure' });
}

/** The same with a picture on which the user has marked what is to change. */
const runMarked =
  (setting: Setting, sourceId: Shown = '客厅') =>
  async () => {
    // The photograph itself is not connected to the generator, only the marks that refer to it by
    // its id. It is put after the generator and before the marks. Without `setting.change`, the
    // default instruction of `mark` applies.
    const generator = await put(setting);
    await putPhotograph({ id: sourceId, label: sourceId }, '#b08968', SHAPES[sourceId]);
    mark(sourceId, generator.vdId, setting.change);
    await runGeneratorNode(generator);
  };

/**
 * Only builds the function. The canvas is filled when the test calls it, after the rooms have been
 * opened for that row.
 */
const run = (setting: Setting) => async () => void (await runGeneratorNode(await put(setting)));

/** Of the generator that has worked last. */
function results(): ImageNode[] {
  // A generator 'next' exists only where `refine` has made one, and then its results count instead
  // of those of the first. This relies on no 'next' being left over from an earlier row.
  const maker = nodeById('next') ? 'next' : 'generator';
  return canvasNodes().filter((node): node is ImageNode => isImageNode(node) && node.vdSourceId === maker);
}

/** Makes the first result of a generator anew. */
const redraw =
  (setting: Setting, meanwhile?: () => void, make: () => Promise<void> = run(setting)) =>
  async () => {
    // When `make` is passed, `setting` is not used, which is why such rows pass an empty one.
    // `meanwhile` changes the canvas between the run and the redrawing, for instance by deleting
    // the reference. The calls are emptied after both, so the table shows the redrawing alone;
    // without a first result, the row would have a heading and nothing below it.
    await make();
    meanwhile?.();
    const [first] = results();
    engine.calls.length = 0;
    if (first) await rerollGeneratedImage(first);
  };

/**
 * Has another generator refine the first result, with marks on it, with a change that is only said, or without. `beside` is what is
 * connected there, too.
 */
const refine =
  (setting: Setting, changed: object = {}, change: 'marked' | 'said' | '' = '', beside: Setting = {}) =>
  async () => {
    await run(setting)();
    // The first result is refined and the rest of its group become consistency references. With a
    // batch of 3 from one photograph that gives one base and two references.
    const [base, ...others] = results();
    if (!base) throw new Error('no result');
    engine.calls.length = 0;
    const continuationContext = {
      version: 1,
      baseResultId: base.vdId,
      refinementRound: 2,
      consistencyReferenceIds: others.map(({ vdId }) => vdId),
    };
    const record = { id: 'next', x: 2900, continuationContext };
    // Starts from the settings stored with the base, so a batch of 3 would be repeated unless
    // `changed` sets it back to 1, as those rows do. Where nothing is stored, the defaults in
    // `put` remain.
    const params = { ...storedContext(base)?.paramsSnapshot, ...changed };
    // Whatever `beside` brings is connected here, before the base result or its marks, so an
    // additional photograph comes first among the structure connections.
    const next = await put({ ...beside, params, record });
    if (change) mark(base.vdId, 'next', '换掉茶几', change === 'marked');
    else connect({ from: base.vdId, to: 'next', port: 'structure' });
    await runGeneratorNode(next);
  };

/** The picture itself is made anew by the recipe of the drawer. */
const byRecipe = (recipe: object, reference?: Shown, hasMaterials?: boolean) => async () => {
  // Here no generator node takes part: the picture goes straight to `runGenerate`. Its room is
  // what ties it to the reference, which is entered under that room's name and not connected.
  const image = await putPhotograph({ id: '客厅', room: '客厅' }, '#b08968', SHAPES.客厅);
  if (reference) {
    await putPhotograph({ id: reference }, '#b08968', SHAPES[reference]);
    setNodeReferences({ ...nodeReferences(), rooms: { 客厅: { nodeId: reference } } });
  }
  if (hasMaterials) {
    changeMaterials('客厅', MATERIALS, '');
    // The connection runs the other way round from `connectMaterials`: from the picture to the
    // board, at its reference port.
    connect({ from: '客厅', to: putMaterials().vdId, port: 'reference' });
  }
  await runGenerate([image], {
    ...recipeDefaults(),
    engineId: 'custom',
    model: 'nano-banana-pro',
    batch: 1,
    ...recipe,
  });
};

/** The settings of the generator that is made for an order in words. */
function wishedIn(sentence: string): object {
  // Called while `ROWS` is being built, not when its row runs. A sentence that is not understood
  // therefore throws as the file loads, and no row is tried at all.
  const { request } = readSentence(sentence);
  if (!request) throw new Error(`${sentence} orders nothing`);
  // The engine is dropped so that the 'custom' one set in `put` stays in force; the other wished
  // settings are kept, with the batch held at 1.
  const { engineId: _own, ...params } = wishedParams(recipeDefaults(), request, false);
  return { ...params, batch: 1 };
}

const SOFA_BOX = [0.2, 0.5, 0.7, 0.9] as const;

/** Has products placed in a picture of a space. */
const plant =
  (items: Partial<SoftPlantItem>[], config: Partial<SoftPlantConfig> = {}, space: Shown = '客厅') =>
  async () => {
    await putPhotograph({ id: space, label: space }, '#b08968', SHAPES[space]);
    await putPhotograph({ id: '沙发' }, '#a0522d', SHAPES.沙发);
    // An item only has to name what differs from the sofa. Two items without a `sourceNodeId`
    // share the one product photograph, even where their category is another.
    const all = items.map((item) => ({ category: '沙发', name: '米白三人沙发', sourceNodeId: '沙发', ...item }));
    // `items` stands last so that `config` can't replace the completed list.
    const softPlant = { engine: 'custom', model: 'nano-banana-pro', ...config, items: all };
    const card = await putNode({ id: 'card', type: 'softplant', x: 900, softPlant });
    connect({ from: space, to: 'card', port: 'source' });
    if (isSoftPlantNode(card)) await runSoftPlant(card);
  };

/** Has an area of a picture repainted. */
const repaint = (model: string) => async () => {
  await putPhotograph({ id: '客厅' }, '#b08968', SHAPES.客厅);
  // The mask has the size of the photograph, 60 by 40. Filling half its height makes the upper 20
  // rows opaque and leaves the lower 20 transparent, a difference that the PNG made by
  // `convertToBlob` keeps.
  const mask = new OffscreenCanvas(SHAPES.客厅.width, SHAPES.客厅.height);
  const pen = mask.getContext('2d');
  pen?.fillRect(0, 0, mask.width, mask.height / 2);
  const maskDataURL = await asDataURL(await mask.convertToBlob());
  await runMaskedEdit({ sourceId: '客厅', engineId: 'custom', model, maskDataURL, prompt: '换成圆形茶几' });
};

/** Has the poles of a panorama repaired. */
const repair = (model: string) => async () => {
  const hall = await putPhotograph({ id: '全景图' }, '#b08968', SHAPES.全景图);
  const address = pictureURL(SHAPES.全景图.width, SHAPES.全景图.height);
  const panorama = { from: hall, picture: shownPicture(hall), address, size: SHAPES.全景图 };
  await repairPoles(createToolNode('panorama', hall), panorama, { engineId: 'custom', model, label: '' });
};

/** Has a picture taken apart into what the user names. */
async function separate(): Promise<void> {
  // Not awaited yet, because the run needs the names typed in below before it can finish. Waiting
  // here would keep the text box from ever being filled; the end is awaited after Enter.
  const run = runLayerSeparation(await putPhotograph({ id: '大图' }, '#b08968', SHAPES.大图));
  await page.getByRole('textbox').fill('沙发、落地灯');
  await userEvent.keyboard('{Enter}');
  await run;
}

const WISH = '沙发换成L形，加一块圆形地毯';
/**
 * The wording comes from the presets themselves, so the rows follow it when it changes. Without a
 * preset 'remove' this would be undefined, and `mark` would fall back to its default instruction.
 */
const [REMOVAL] = MARK_PROMPT_PRESETS.filter(({ id }) => id === 'remove').map(({ prompt }) => prompt);

/**
 * The keys become the headings of the snapshot and their order its order, so renaming or moving a
 * row changes the file. A name must be unique, since a later row with the same name would take the
 * place of the earlier.
 */
const ROWS: Record<string, () => Promise<void>> = {
  '空间渲染 · 一张照片': run({ pictures: ['客厅'] }),
  '空间渲染 · 一张照片，补充要求，雨天': run({
    pictures: ['客厅'],
    params: {
      constraint: '保留壁炉',
      weather: '雨天',
      blocks: sceneInWeather(recipeDefaults().blocks, { weather: '雨天' }),
    },
  }),
  '空间渲染 · 两个机位，结构保持 20，画面中有人': run({
    pictures: ['客厅', '餐厅'],
    params: { strength: 20, styleId: 'warm', styleName: '暖木居', blocks: { people: '两人' } },
  }),
  '空间渲染 · 画面中有人': run({ pictures: ['客厅'], params: { blocks: { people: '两人' } } }),
  '空间渲染 · 两个机位': run({ pictures: ['客厅', '餐厅'] }),
  '空间渲染 · 参考图：材质与光影': run({ pictures: ['客厅'], style: '参考图' }),
  '空间渲染 · 参考图：氛围': run({
    pictures: ['客厅'],
    style: '参考图',
    params: { referenceMode: 'atmosphere' },
  }),
  '空间渲染 · 结构保持 20，参考图：材质与光影': run({ pictures: ['客厅'], style: '参考图', params: { strength: 20 } }),
  '空间渲染 · 第一个机位也是参考图': async () => {
    // The second connection is made by hand because naming 客厅 as `style` too would put the same
    // photograph on the canvas twice.
    const generator = await put({ pictures: ['客厅', '餐厅'] });
    connect({ from: '客厅', to: 'generator', port: 'style' });
    await runGeneratorNode(generator);
  },
  '空间渲染 · 标记过的照片，参考图，材质': runMarked({ style: '参考图', hasMaterials: true }),
  '空间渲染 · 标记过的照片，夜晚的光影': runMarked({ light: NIGHT }),
  '空间渲染 · 标记过的照片，雨天的光影': runMarked({ light: RAIN }),
  '空间渲染 · 标记过的照片，移除对象，补充要求，夜晚的光影，材质': runMarked({
    change: REMOVAL,
    light: NIGHT,
    hasMaterials: true,
    params: { constraint: WISH },
  }),
  '空间渲染 · 补充要求，参考图：材质与光影，夜晚的光影与它的补充要求': run({
    pictures: ['客厅'],
    style: '参考图',
    light: { ...NIGHT, note: '加两盏落地灯。' },
    params: { constraint: WISH },
  }),
  '空间渲染 · 材质': run({ pictures: ['客厅'], hasMaterials: true }),
  '空间渲染 · 材质，参考图：氛围': run({
    pictures: ['客厅'],
    style: '参考图',
    hasMaterials: true,
    params: { referenceMode: 'atmosphere' },
  }),
  '空间渲染 · 夜晚的光影': run({ pictures: ['客厅'], light: NIGHT }),
  '空间渲染 · 结构保持 20，通用材质，手调的光影': async () => {
    // `hasMaterials` would bring the floor and the wall; this row needs a room with nothing but a
    // general reference, so it sets and connects the materials itself.
    const light = { presetId: 'custom', name: '自定义光影', temperature: 3200 };
    const generator = await put({ pictures: ['客厅'], light, params: { strength: 20 } });
    changeMaterials('客厅', { reference: OAK }, '');
    connect({ from: putMaterials().vdId, to: 'generator', port: 'material' });
    await runGeneratorNode(generator);
  },
  '空间渲染 · 雪天的光影，外景图': run({ pictures: ['客厅'], light: { ...VIEW, weather: '雪天' } }),
  '空间渲染 · 外景图，材质': run({ pictures: ['客厅'], light: VIEW, hasMaterials: true }),
  '空间渲染 · 外景图，参考图：材质与光影': run({ pictures: ['客厅'], style: '参考图', light: VIEW }),
  '空间渲染 · Seedream · 一张照片': run({ pictures: ['客厅'], params: { model: 'doubao-seedream-4-5' } }),
  '空间渲染 · Seedream · 参考图：材质与光影': run({
    pictures: ['客厅'],
    style: '参考图',
    params: { model: 'doubao-seedream-4-5' },
  }),
  '空间渲染 · Seedream · 参考图：氛围': run({
    pictures: ['客厅'],
    style: '参考图',
    params: { model: 'doubao-seedream-4-5', referenceMode: 'atmosphere' },
  }),
  '空间渲染 · 火山方舟 · 外景图，参考图：材质与光影，材质': run({
    pictures: ['客厅'],
    style: '参考图',
    light: VIEW,
    hasMaterials: true,
    params: { engineId: 'volc', model: 'doubao-seedream-5-0-pro-260628' },
  }),
  '精修 · 火山方舟 · 空间渲染，同组两张': refine({
    pictures: ['客厅', '餐厅'],
    params: { engineId: 'volc', model: 'doubao-seedream-5-0-pro-260628' },
  }),
  '平面表现 · 新建的节点': run({
    pictures: ['平面图'],
    params: { designMode: 'plan', planStyleId: 'plan-flat' },
  }),
  '平面表现 · 跟随项目的风格': async () => {
    // The space is rendered first so that the canvas already holds work in a style when the plan
    // is drawn. Its request is then emptied out of the record, and the second generator has an id
    // of its own to stand beside the first.
    await run({ pictures: ['客厅'], params: { styleId: 'wabi', styleName: '侘寂' } })();
    engine.calls.length = 0;
    await runGeneratorNode(await put({ pictures: ['平面图'], params: { designMode: 'plan' }, record: { id: 'plan' } }));
  },
  '平面表现 · 自选风格与配色，轴测图': run({
    pictures: ['平面图'],
    params: { designMode: 'plan', planProjection: 'axonometric', planFollowProject: false, planConstraint: '突出动线' },
  }),
  '平面表现 · 两层，参考图：材质与光影': run({
    pictures: ['平面图', '二层平面图'],
    style: '参考图',
    params: { designMode: 'plan' },
  }),
  '平面表现 · 火山方舟 · 两层': run({
    pictures: ['平面图', '二层平面图'],
    params: { designMode: 'plan', engineId: 'volc', model: 'doubao-seedream-5-0-pro-260628' },
  }),
  '平面表现 · 标记过的平面图': runMarked({ params: { designMode: 'plan' } }, '平面图'),
  '平面表现 · 标记过的平面图，移除对象，补充要求': runMarked(
    { change: REMOVAL, params: { designMode: 'plan', planConstraint: WISH } },
    '平面图',
  ),
  '平面表现 · 两层，标记过的一层': runMarked({ pictures: ['二层平面图'], params: { designMode: 'plan' } }, '平面图'),
  '平面表现 · 雨天的光影，外景图': run({
    pictures: ['平面图'],
    light: { ...RAIN, ...VIEW },
    params: { designMode: 'plan' },
  }),
  '概念效果图 · 标记过的平面图': runMarked({ params: { designMode: 'concept' } }, '平面图'),
  '概念效果图 · 雨天的光影，外景图': run({
    pictures: ['平面图'],
    light: { ...RAIN, ...VIEW },
    params: { designMode: 'concept' },
  }),
  '概念效果图 · 一张平面图': run({ pictures: ['平面图'], params: { designMode: 'concept', conceptNote: '只做客厅' } }),
  '概念效果图 · 氛围参考': run({
    pictures: ['平面图'],
    style: '参考图',
    params: { designMode: 'concept', conceptView: 'interior', referenceMode: 'atmosphere' },
  }),
  '概念效果图 · 竖幅': run({
    pictures: ['平面图'],
    params: { designMode: 'concept', conceptView: 'interior', aspect: '3:4' },
  }),
  '概念效果图 · 参考图：材质与光影': run({
    pictures: ['平面图'],
    style: '参考图',
    params: { designMode: 'concept', conceptView: 'interior', referenceMode: 'material' },
  }),
  '概念效果图 · 夜晚的光影，材质，氛围参考': run({
    pictures: ['平面图'],
    style: '参考图',
    light: NIGHT,
    hasMaterials: true,
    params: { designMode: 'concept', referenceMode: 'atmosphere' },
  }),
  '概念效果图 · 两张来源图': run({ pictures: ['平面图', '二层平面图'], params: { designMode: 'concept' } }),
  '视觉平面 · 只有视觉要求': run({ params: { designMode: 'visual', visualPrompt: '秋季新品海报' } }),
  '视觉平面 · 一个主体': run({ pictures: ['沙发'], params: { designMode: 'visual' } }),
  '视觉平面 · 一个主体，补充要求': run({
    pictures: ['沙发'],
    params: { designMode: 'visual', constraint: '换成绿色' },
  }),
  '视觉平面 · 两个主体，参考图：材质与光影': run({
    pictures: ['沙发', '台灯'],
    style: '参考图',
    params: { designMode: 'visual' },
  }),
  '视觉平面 · 一个主体，参考图：氛围': run({
    pictures: ['沙发'],
    style: '参考图',
    params: { designMode: 'visual', referenceMode: 'atmosphere' },
  }),
  '视觉平面 · 没有主体，参考图：材质与光影': run({
    style: '参考图',
    params: { designMode: 'visual', visualPrompt: '秋季新品海报' },
  }),
  '视觉平面 · 没有主体，参考图：氛围': run({
    style: '参考图',
    params: { designMode: 'visual', visualPrompt: '秋季新品海报', referenceMode: 'atmosphere' },
  }),
  '文生图 · 空间渲染': run({ words: '海边的木屋客厅', params: { constraint: '不要地毯', aspect: '3:2' } }),
  '文生图 · 视觉平面': run({
    words: '一把藤椅，秋日',
    params: {
      designMode: 'visual',
      visualComposition: '左右分栏',
      visualPalette: '雾蓝',
      visualPrompt: '留出价格位置',
    },
  }),
  '文生图 · 夜晚的光影，材质': run({ words: '海边的木屋客厅', light: NIGHT, hasMaterials: true }),
  '文生图 · 外景图': run({ words: '海边的木屋客厅', light: VIEW }),
  '精修 · 空间渲染，同组两张': refine({ pictures: ['客厅', '餐厅'] }),
  '精修 · 空间渲染，同组两张，改了天气与补充要求': refine(
    { pictures: ['客厅', '餐厅'], params: { constraint: '保留壁炉' } },
    { weather: '雨天', constraint: '壁炉改为书架' },
  ),
  '精修 · 空间渲染，同组两张，改了天气，另一张照片': refine({ pictures: ['客厅', '餐厅'] }, { weather: '雨天' }, '', {
    pictures: ['参考图'],
  }),
  '精修 · 空间渲染，改了风格': refine({ pictures: ['客厅', '餐厅'] }, { styleId: 'wabi', styleName: '侘寂' }),
  '精修 · 空间渲染，三个版本中的一个，改了补充要求': refine(
    { pictures: ['客厅'], params: { batch: 3 } },
    { batch: 1, constraint: '壁炉改为书架' },
  ),
  '精修 · 空间渲染，三个版本中的一个，有标记，改了补充要求': refine(
    { pictures: ['客厅'], params: { batch: 3 } },
    { batch: 1, constraint: '壁炉改为书架' },
    'marked',
  ),
  '精修 · 空间渲染，同组两张，有标记，改了补充要求': refine(
    { pictures: ['客厅', '餐厅'] },
    { constraint: '壁炉改为书架' },
    'marked',
  ),
  '精修 · 空间渲染，同组两张，只写了修改，夜晚的光影': refine({ pictures: ['客厅', '餐厅'], light: NIGHT }, {}, 'said'),
  '精修 · 空间渲染，同组两张，夜晚的光影，改了天气': refine(
    { pictures: ['客厅', '餐厅'], light: NIGHT },
    { weather: '雨天' },
  ),
  '精修 · 平面表现': refine({ pictures: ['平面图', '二层平面图'], params: { designMode: 'plan' } }),
  '精修 · 概念效果图': refine({ pictures: ['平面图', '二层平面图'], params: { designMode: 'concept' } }),
  '精修 · 概念效果图，参考图：氛围，夜晚的光影，另一张平面图': refine(
    { pictures: ['平面图'], params: { designMode: 'concept', referenceMode: 'atmosphere' } },
    {},
    '',
    { pictures: ['二层平面图'], style: '参考图', light: NIGHT },
  ),
  '重绘 · 空间渲染': redraw({ pictures: ['客厅'] }),
  '重绘 · 空间渲染，外景图': redraw({ pictures: ['客厅'], light: VIEW }),
  '重绘 · 空间渲染，同组两张': redraw({ pictures: ['客厅', '餐厅'] }),
  '重绘 · 空间渲染，同组两张，雨天': redraw({ pictures: ['客厅', '餐厅'], params: { weather: '雨天' } }),
  '重绘 · 空间渲染，同组两张，雨天的光影': redraw({ pictures: ['客厅', '餐厅'], light: RAIN }),
  '重绘 · 空间渲染，同组两张，夜晚的光影，精修时改成晴天': redraw(
    {},
    undefined,
    refine({ pictures: ['客厅', '餐厅'], light: NIGHT }, { weather: '晴天', blocks: recipeDefaults().blocks }),
  ),
  '重绘 · 平面表现，两层中的一层': redraw({ pictures: ['平面图', '二层平面图'], params: { designMode: 'plan' } }),
  '重绘 · 空间渲染，参考图：材质与光影': redraw({ pictures: ['客厅'], style: '参考图' }),
  '重绘 · 空间渲染，参考图：材质与光影，材质，只写了修改': redraw({}, undefined, async () => {
    // Written out because `runMarked` always draws its marks, while here the change is only said.
    const generator = await put({ style: '参考图', hasMaterials: true });
    await putPhotograph({ id: '客厅', label: '客厅' }, '#b08968', SHAPES.客厅);
    mark('客厅', 'generator', '换掉茶几', false);
    await runGeneratorNode(generator);
  }),
  '重绘 · 空间渲染，同组的另一张已删除': redraw({}, undefined, async () => {
    // The inner redrawing leaves a picture that has already been made anew, and the other of the
    // group is deleted after it. The outer `redraw` then empties the calls and makes the first
    // remaining result anew, so only that last request is shown.
    await redraw({ pictures: ['客厅', '餐厅'] })();
    const [, other] = results();
    if (other) deleteNodes(new Set([other.vdId]));
  }),
  '重绘 · 空间渲染，同组两张，参考图：氛围': redraw({
    pictures: ['客厅', '餐厅'],
    style: '参考图',
    params: { referenceMode: 'atmosphere' },
  }),
  '重绘 · 空间渲染，参考图已删除，外景图，材质': redraw(
    { pictures: ['客厅'], style: '参考图', light: { ...VIEW, weather: '雨天' }, hasMaterials: true },
    () => deleteNodes(new Set(['参考图'])),
  ),
  '重绘 · 空间渲染，自己是参考图': redraw({}, undefined, async () => {
    await put({ pictures: ['客厅', '餐厅'] });
    connect({ from: '客厅', to: 'generator', port: 'style' });
    await runGeneratorNode(nodeById('generator') as GeneratorNode);
  }),
  '重绘 · 空间渲染，标记过的照片': redraw({}, undefined, runMarked({})),
  '重绘 · 空间渲染，标记过的照片，后来连接了材质': redraw({}, connectMaterials, runMarked({})),
  '重绘 · 空间渲染，早期的结果，没有记录，照片上有标记': redraw(
    {},
    () => {
      // Takes away the stored record after the run, so the redrawing has to manage without it
      // while the marks are still on the canvas.
      for (const result of results()) result.vdGenerationContext = null;
    },
    runMarked({ change: REMOVAL }),
  ),
  '重绘 · 空间渲染，标记已删除': redraw({}, () => deleteNodes(new Set(['marks'])), runMarked({})),
  '重绘 · 空间渲染，同组两张，标记已删除': redraw(
    {},
    () => deleteNodes(new Set(['marks'])),
    async () => {
      // Marks come first and the second photograph after them. `put` would connect its pictures
      // before any marks, which would turn the order round, and the first result is the one that
      // is redrawn.
      await putPhotograph({ id: '客厅', label: '客厅' }, '#b08968', SHAPES.客厅);
      const generator = await put({});
      mark('客厅', 'generator');
      await putPhotograph({ id: '餐厅', label: '餐厅' }, '#b08968', SHAPES.餐厅);
      connect({ from: '餐厅', to: 'generator', port: 'structure' });
      await runGeneratorNode(generator);
    },
  ),
  '重绘 · 平面表现，参考图已删除': redraw(
    { pictures: ['平面图'], style: '参考图', params: { designMode: 'plan' } },
    () => deleteNodes(new Set(['参考图'])),
  ),
  '重绘 · 平面表现，参考图': redraw({ pictures: ['平面图'], style: '参考图', params: { designMode: 'plan' } }),
  '重绘 · 概念效果图，标记已删除，补充要求': redraw(
    {},
    () => deleteNodes(new Set(['marks'])),
    runMarked({ params: { designMode: 'concept', conceptNote: '只做客厅' } }, '平面图'),
  ),
  '重绘 · 概念效果图，精修时改了视角，氛围参考': redraw(
    {},
    undefined,
    refine(
      { pictures: ['平面图'], params: { designMode: 'concept', referenceMode: 'atmosphere' } },
      { conceptView: 'aerial' },
      '',
      { style: '参考图' },
    ),
  ),
  '重绘 · 概念效果图，精修过，被精修的那张与它的节点断开了': redraw(
    {},
    () => void disconnect(({ from }) => from === 'generator'),
    refine({ pictures: ['平面图'], params: { designMode: 'concept' } }),
  ),
  '重绘 · 概念效果图，氛围参考': redraw({
    pictures: ['平面图'],
    style: '参考图',
    params: { designMode: 'concept', referenceMode: 'atmosphere' },
  }),
  ...Object.fromEntries(
    ['渲成新中式夜景，保留壁炉', '渲成雨夜', '按法式风格渲染，上午的光'].map((sentence) => [
      `助手 · 「${sentence}」`,
      run({ pictures: ['客厅'], params: wishedIn(sentence) }),
    ]),
  ),
  '配方 · 一张照片': byRecipe({ constraint: '保留壁炉' }),
  '配方 · 空间参考': byRecipe({}, '参考图'),
  '配方 · 空间参考，画面中有宠物': byRecipe({ blocks: { ...recipeDefaults().blocks, people: '宠物' } }, '参考图'),
  '配方 · 材质': byRecipe({}, undefined, true),
  '配方 · 空间参考，材质': byRecipe({}, '参考图', true),
  局部重绘: repaint('nano-banana-pro'),
  '局部重绘 · GPT Image': repaint('gpt-image-1'),
  全景修复: repair('nano-banana-pro'),
  '全景修复 · GPT Image': repair('gpt-image-1'),
  图像分层: separate,
  '软装植入 · 落位框': plant([{ box: [...SOFA_BOX] }]),
  '软装植入 · 落位框，6 件，位置': plant([
    { category: '餐椅', name: '藤编餐椅', qty: 6, note: '围着餐桌', box: [...SOFA_BOX] },
  ]),
  '软装植入 · 整张': plant([{}]),
  '软装植入 · 整张，两件': plant([{ qty: 2 }]),
  '软装植入 · 置换，落位框': plant([{ box: [...SOFA_BOX] }], { mode: 'replace' }),
  '软装植入 · 置换，整张': plant([{}], { mode: 'replace' }),
  '软装植入 · 平面图，先整张，再落位框': plant([{}, { box: [...SOFA_BOX] }], { spaceType: 'plan' }, '平面图'),
  '软装植入 · 平面图，落位框': plant([{ box: [...SOFA_BOX] }], { spaceType: 'plan' }, '平面图'),
  '软装植入 · 白模，落位框': plant([{ box: [...SOFA_BOX] }], { spaceType: 'white' }),
  '软装植入 · 白模，整张，两种商品': plant([{}, { category: '茶几', name: '' }], { spaceType: 'white' }),
  '软装植入 · 置换，整张，其他': plant([{ category: '其他', name: '藤编摇马' }], { mode: 'replace' }),
  '软装植入 · GPT Image，落位框': plant([{ box: [...SOFA_BOX] }], { model: 'gpt-image-1' }),
  '软装植入 · 火山方舟，落位框': plant([{ box: [...SOFA_BOX] }], { engine: 'volc', model: 'doubao-seedream-4-5' }),
};

// One test for all rows, since they share one snapshot file. A row that throws ends it before the
// comparison, so the rows after it are not tried either.
test('each request says one thing, and sends the pictures that it speaks of', async () => {
  const table: string[] = ['# 每种请求：发出的图片与提示词'];
  for (const [name, ask] of Object.entries(ROWS)) {
    // Rows use the same ids over and over, such as 客厅, 'generator' and 'marks', so each has to
    // begin without the nodes of the one before.
    openRooms();
    engine.calls.length = 0;
    await ask();
    table.push(`## ${name}`);
    for (const call of engine.calls) table.push(await written(call));
  }
  await expect(`${table.join('\n\n')}\n`).toMatchFileSnapshot('./requests.md');
});

/**
 * The common shape into which every request is brought: a part holds either text or a picture. A
 * text directly before a picture is its caption, and the first part of a request is the prompt.
 */
interface Part {
  text?: string;
  image_url?: { url: string };
}

/**
 * A call without a form counts as unmasked, because the missing form is read as an empty list.
 */
function isMasked({ form = [] }: ServiceCall): boolean {
  return form.some(({ name }) => name === 'mask');
}

/** What a form says, as if it were spoken: its pictures are called by the names of their files. */
function spoken(form: ServiceField[]): Part[] {
  // The prompt goes first wherever it stands in the form, and each file becomes two parts, its
  // name and then its picture. A prompt with two files thus gives five parts.
  const prompt = form.find(({ name }) => name === 'prompt');
  const files = form.flatMap((field) => ('dataURL' in field ? [field] : []));
  return [
    { text: prompt && 'value' in prompt ? prompt.value : '' },
    ...files.flatMap(({ name, fileName, dataURL }) => [
      { text: name === 'mask' ? '遮罩' : fileName },
      { image_url: { url: dataURL } },
    ]),
  ];
}

/** The pictures of a request that says nothing beside them. */
function listed(images: unknown): Part[] {
  // Takes nothing, one picture or a list alike: undefined gives no parts, a single string one, and
  // an array is flattened into one part for each entry.
  return [images ?? []].flat().map((url) => ({ image_url: { url: String(url) } }));
}

/** A request as its reader sees it: the pictures in their order, each with what is said of it, and the prompt. */
async function written({ body = {}, form }: ServiceCall): Promise<string> {
  const messages = body.messages as Array<{ content: Part[] }> | undefined;
  const plain = () => [{ text: String(body.prompt) }, ...listed(body.image)];
  // A form is read first, then the first chat message, and only where neither is there the plain
  // prompt with its images.
  const [prompt, ...parts] = form ? spoken(form) : (messages?.[0]?.content ?? plain());
  // One name serves for all large unlisted pictures of the request, chosen by whether the prompt
  // speaks of the poles.
  const large = prompt?.text?.includes('极点') ? '全景图的上下极点' : '材质参考板';
  const lines: string[] = [];
  let caption = '';
  for (const { text, image_url: picture } of parts) {
    if (picture) lines.push(`${lines.length + 1}. **${await shownBy(picture.url, large)}** ${caption}`.trim());
    // Every part resets the caption, and a picture has no text, so a caption holds only for the
    // picture right after it. From a text, a picture and another picture come '1. **客厅** text' and
    // '2. **餐厅**', where `trim` removes the space left by the empty caption.
    caption = text ?? '';
  }
  // Each line of the prompt becomes a quoted paragraph of its own: 'a' and 'b' are written as '>
  // a', '>' and '> b', which keeps Markdown from running them together.
  const words = prompt?.text?.split('\n').map((line) => `> ${line}`) ?? [];
  return [lines.join('\n') || '没有图片', words.join('\n>\n')].join('\n\n');
}

async function shownBy(url: string, large: string): Promise<string> {
  const { naturalWidth: across, naturalHeight: down } = await loadImageElement(url);
  // Width and height must both match exactly, so 60 by 45 is 餐厅 and never 客厅 at 60 by 40. A new
  // entry in `SHAPES` needs a size that no other has, because the first match wins. Without a
  // match, a picture wider than 300 gets the name passed in, and a smaller one is called a result
  // with its size, such as 结果 30×20.
  const shape = Object.entries(SHAPES).find(([, { width, height }]) => width === across && height === down);
  return shape?.[0] ?? (across > 300 ? large : `结果 ${across}×${down}`);
}
