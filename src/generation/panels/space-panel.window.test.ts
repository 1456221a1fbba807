/*
 * Tests the generator's panel in a real browser page, with a graph, an undo history and stored
 * engine settings. The tests work the panel as a user would, through lists, buttons, typing,
 * dragging and dropped files, and then compare the node's parameters, the lines of the graph, the
 * toasts or the text on the panel. Each test starts with a fresh project and one empty generator.
 * The panel is redrawn after a change, so most checks of what it shows wait for a frame first.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../page/styles/index.css';
import { connectAll } from '../../canvas/editing/connecting/pairs';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connectCanvasImages } from '../../canvas/graph/edge-changes';
import { connect, disconnect, graphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { buildImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { pushUndoCommand, redo, undo } from '../../canvas/stage/history/history';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { nodeById, nodes } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { nextFrame, putCard } from '../../canvas/stage/test-canvas';
import { mouse } from '../../canvas/stage/test-mouse';
import { openTestNodes, pictureURL, storePicture, toasts } from '../../canvas/test-nodes';
import { loadConfigs, saveConfig } from '../../providers/engine-configs';
import { syncModels } from '../../providers/registry/sync-models';
import { changeParams } from '../controls/edits';
import { attachImageFileToGraphPort } from '../controls/feeding';
import { createGeneratorNode, createTextToImageNode } from '../generator/create-generator';
import { effectiveGeneratorParams } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { registerGeneratorInputs } from '../inputs';
import type { GeneratorParams } from '../recipes/generator-params';
import { recipeDefaults } from '../recipes/recipe';
import { startGeneration } from '../start-generation';
import { putMarks } from '../test-marks';
import { button, connectPictures, list, openPanelProject } from '../test-panels';
import { openGeneratorAdvanced } from './advanced';
import { paramKind } from './param-kind';

// Runs once for all the tests. The fixed size matters to the tests that move the mouse by
// coordinates.
await page.viewport(1000, 800);
const answers = openTestNodes();
startGeneration();

let generator: GeneratorNode;

// The answer for storing pictures is set again each time, because one test replaces it with a
// failure. The model is set, too, since other tests save a different one for the same engine.
beforeEach(async () => {
  answers['img:write'] = storePicture;
  openPanelProject();
  saveConfig('dazevi', { model: 'nano-banana-2' });
  generator = createGeneratorNode(null, { x: 480, y: 100 }, {}, { allowEmpty: true, silentAfter: true });
  await nextFrame();
});

/**
 * Gives each line as the label of its source and the port, in the order of the graph. The order
 * counts: the tests of replaced and swapped cameras compare it.
 */
const inputs = () =>
  graphStore()
    .serialize()
    .map(({ from, port }) => `${nodeById(from)?.vdLabel} ${port}`);

// Each row names only the fields that matter to it. The comparison is a partial one, so a choice
// may change others as well, and the undo check covers those.
test.each<[what: string, choose: () => Promise<void>, chosen: Partial<GeneratorParams>]>([
  [
    'a style, with its scene',
    () => list('方案配方').selectOptions('warm'),
    {
      styleId: 'warm',
      styleName: '暖木居',
      blocks: { time: '黄昏 · 暖光', view: '小区园景', people: '两人', light: '电影级布光' },
    },
  ],
  [
    'a weather, with its light',
    () => list('天气').selectOptions('夜晚'),
    { weather: '夜晚', blocks: { time: '夜晚 · 灯光', view: '小区园景', people: '无', light: '烛光氛围' } },
  ],
  ['an engine, with its model', () => list('模型商').selectOptions('volc'), { engineId: 'volc', size: 'auto' }],
  ['how many', () => list('数量').selectOptions('4'), { batch: 4 }],
  [
    'base images, which are square unless told otherwise',
    () => button('视觉平面').click(),
    { designMode: 'visual', styleId: 'visual-editorial', aspect: '1:1' },
  ],
])('the panel sets %s, and an undo takes it back', async (_, choose, chosen) => {
  // A copy is needed: if the parameters were changed in place, a mere reference would change along
  // and the check after the undo would prove nothing.
  const before = structuredClone(generator.vdParams);
  await choose();
  expect(generator.vdParams).toMatchObject(chosen);
  await undo();
  expect(generator.vdParams).toEqual(before);
  await redo();
  expect(generator.vdParams).toMatchObject(chosen);
});

test('a size that the model does not make brings another model along', async () => {
  await list('模型').selectOptions('doubao-seedream-5-0-260128');
  // Choosing a model on the panel also saves it in the settings of its engine, not only on the
  // node.
  expect(loadConfigs().dazevi?.model).toBe('doubao-seedream-5-0-260128');
  await list('清晰度').selectOptions('4K');
  // Which model comes instead is left open here; it only must not be a seedream one. The toast is
  // matched in the same loose way.
  expect(generator.vdParams).toMatchObject({ size: '4K', model: expect.not.stringContaining('seedream') });
  expect(toasts().at(-1)).toMatch(/^已切换到 .+ 出 4K$/);
  await nextFrame();
  expect(list('清晰度').element()).toHaveProperty('value', '4K');
});

test('an open panel offers the models that the settings have just listed, or been told', async () => {
  const reply = { status: 200, type: 'application/json', text: '{"data":["nano-banana-9"]}', pictures: [] };
  // Stands in for the service's list of models, with a single name that is in no list before.
  answers['service:call'] = () => ({ ok: true, reply });
  // Clears the saved settings even if the test fails, so that they do not reach the tests after
  // it.
  onTestFinished(() => localStorage.clear());
  await syncModels('dazevi', { apiKey: 'any', baseURL: 'https://relay.example' });
  // Nothing has changed on the generator itself, so this frame shows that the open panel follows
  // the settings on its own.
  await nextFrame();
  await list('模型').selectOptions('nano-banana-9');
  expect(generator.vdParams.model).toBe('nano-banana-9');

  // A name that was typed there stands in no list.
  changeParams(generator, { engineId: 'custom', model: 'flux-pro' });
  // The node asks for 'flux-pro' while the settings hold 'own-model'. The list has to offer the
  // latter all the same.
  saveConfig('custom', { apiKey: 'any', model: 'own-model' });
  await nextFrame();
  await list('模型').selectOptions('own-model');
  expect(generator.vdParams.model).toBe('own-model');
});

test('another model makes no size that it does not offer, wherever it is chosen', async () => {
  // Called before each half, because the first one leaves the generator with another engine and
  // the size 'auto'. The first half changes the engine in the advanced settings, the second the
  // model on the panel, and both must drop '4K'.
  const orderLarge = () => changeParams(generator, { engineId: 'dazevi', model: 'nano-banana-pro', size: '4K' });
  orderLarge();
  openGeneratorAdvanced(generator);
  await list('生成引擎').selectOptions('volc');
  expect(generator.vdParams).toMatchObject({ engineId: 'volc', size: 'auto' });
  await button('完成').click();
  orderLarge();
  await nextFrame();
  await list('模型').selectOptions('doubao-seedream-5-0-260128');
  expect(generator.vdParams.size).toBe('auto');
});

test('the wheel scrolls an open list, and zooms the canvas anywhere else on the panel', async () => {
  const isTaken = (element?: Element | null) => {
    // The event has to be cancelable, or defaultPrevented would stay false whoever handles it. A
    // prevented turn means that the canvas has taken it; one that is not prevented is left to the
    // browser, which scrolls the list.
    const turn = new WheelEvent('wheel', { deltaY: 120, bubbles: true, cancelable: true });
    element?.dispatchEvent(turn);
    return turn.defaultPrevented;
  };
  const models = list('模型').element();
  const option = models.querySelector('option[value]');
  // The list is still closed here, so a turn over it belongs to the canvas. The same list is then
  // opened, and a turn over one of its options does not.
  expect(isTaken(models)).toBe(true);
  await list('模型').click();
  expect(isTaken(option)).toBe(false);
  await userEvent.keyboard('{Escape}');
});

test('what is written in a stay is one step, and the cursor stays where it is', async () => {
  const words = createTextToImageNode({ x: 20, y: 100 });
  await nextFrame();
  const field = page.getByPlaceholder('描述空间、风格、材质、家具和光线');
  // The arrow key puts the cursor between the two characters, so '小' makes '木小屋'. Had a redraw
  // moved the cursor to the end, the result would be '木屋小'.
  await userEvent.type(field, '木屋{ArrowLeft}小');
  await nextFrame();
  expect([words?.vdPrompt, document.activeElement]).toEqual(['木小屋', field.element()]);
  // Escape ends the stay in the field, and with it the undo step. What is typed next is a second
  // step, so the first undo takes back only '，雪' and the second one all the rest.
  await userEvent.keyboard('{Escape}');
  await userEvent.type(field, '，雪');
  await userEvent.keyboard('{Escape}');
  await undo();
  await nextFrame();
  expect([words?.vdPrompt, field.element()]).toEqual(['木小屋', expect.objectContaining({ value: '木小屋' })]);
  await undo();
  await nextFrame();
  expect([words?.vdPrompt, field.element()]).toEqual(['', expect.objectContaining({ value: '' })]);
});

test('what is set after another change is a step of its own, and leaves nothing to redo', async () => {
  const both = () => [generator.vdParams.strength, generator.vdParams.batch];
  // The undo takes back only the batch, from 1 to the 3 it began with. Setting the strength to 70
  // then drops what could be redone, so the redo does nothing and 70 and 3 remain.
  changeParams(generator, { strength: 50 });
  changeParams(generator, { strength: 60 });
  changeParams(generator, { batch: 1 });
  await undo();
  changeParams(generator, { strength: 70 });
  await redo();
  expect(both()).toEqual([70, 3]);
  // A step that does nothing by itself, put between two changes of the same field. It keeps 80
  // from being joined with 70, so one undo leads back to exactly 70.
  pushUndoCommand({ undo: () => undefined, redo: () => undefined });
  changeParams(generator, { strength: 80 });
  await undo();
  expect(both()).toEqual([70, 3]);
});

test('what decides in the place of a list is said there', async () => {
  // For both lists: whether it is locked, its tooltip, and the text of its first child, which
  // carries the words shown in place of a choice.
  const said = () =>
    ['方案配方', '天气'].map((name) => {
      const { disabled, title, firstElementChild } = list(name).element() as HTMLSelectElement;
      return [disabled, title, firstElementChild?.textContent?.trim()];
    });
  // Lets a plain card of the type 'light' act as a light with a fixed name and weather.
  registerGeneratorInputs({ light: () => ({ name: '柔光漫射', weather: '雨天' }) });
  putCard('light', 0, 0, 9, 9, 'light');
  connect({ from: 'light', to: generator.vdId, port: 'light' });
  await nextFrame();
  const byLight = [true, '由光影参数节点控制', '天气 · 雨天'];
  expect(said()).toEqual([[true, '由光影参数节点控制', '方案 · 跟随光影 · 柔光漫射'], byLight]);
  // With both connected, the reference takes over the style list while the weather stays with the
  // light, because the two lists check them in a different order.
  await connectPictures(generator, 1, 'style');
  expect(said()).toEqual([[true, '已连接参考图，方案预设只读并跟随参考图', '外观 · 跟随参考图（已锁定）'], byLight]);
});

test('what is written in the settings behind the panel is seen on it', async () => {
  // Both are set while the generator renders rooms, where the visual prompt has no say. It shows
  // up only after the switch to base images, and then stands before the constraint.
  changeParams(generator, { constraint: '保留壁炉', visualPrompt: '秋季新品海报' });
  await expect.element(page.getByText('补充要求：保留壁炉')).toBeVisible();
  await button('视觉平面').click();
  await expect.element(page.getByText('视觉要求：秋季新品海报 · 保留壁炉')).toBeVisible();
});

test('the weather on the panel is the one that is ordered, in each style, also where a parameter node gives that', async () => {
  const shown = () => (list('天气').element() as HTMLSelectElement).value;
  // Writes what is shown and what is ordered as one line: the weather in the list, then time and
  // light of the effective blocks. The stored weather is added only where it differs. 'neoch'
  // gives '黄昏: 黄昏 · 暖光, 电影级布光, 晴天', as its scene suggests dusk while '晴天' is still stored.
  const ordered = () => {
    const { weather, blocks } = effectiveGeneratorParams(generator);
    return `${shown()}: ${blocks.time}, ${blocks.light}${weather === shown() ? '' : `, ${weather}`}`;
  };
  // What each weather brings with it, in the order in which they are chosen. '晴天' comes twice, so
  // that it is reached from rain and from dusk and must give the same scene both times.
  const SUGGESTED = [
    '雨天: 阴天 · 漫射, 自然柔光',
    '晴天: 中午 · 晴朗, 明亮通透',
    '黄昏: 黄昏 · 暖光, 电影级布光',
    '晴天: 中午 · 晴朗, 明亮通透',
  ];
  // Notes the state before any choice and after each one, so the result has one entry more than
  // SUGGESTED. The weather to choose is the part before the colon.
  const press = async () => {
    const seen = [ordered()];
    for (const [weather = ''] of SUGGESTED.map((each) => each.split(':'))) {
      await list('天气').selectOptions(weather);
      await nextFrame();
      seen.push(ordered());
    }
    return seen;
  };
  const OWN = {
    cream: '晴天: 中午 · 晴朗, 自然柔光',
    neoch: '黄昏: 黄昏 · 暖光, 电影级布光, 晴天',
    wabi: '晴天: 清晨 · 柔光, 自然柔光',
    warm: '黄昏: 黄昏 · 暖光, 电影级布光, 晴天',
  };
  for (const [style, own] of Object.entries(OWN)) {
    // A chosen weather outlives a change of style, so each style has to start from the defaults to
    // show the scene of its own.
    changeParams(generator, recipeDefaults());
    await nextFrame();
    await list('方案配方').selectOptions(style);
    await nextFrame();
    expect(await press(), style).toEqual([own, ...SUGGESTED]);
  }
  // What has been chosen stays in each style, also where it is what all begin with.
  await list('方案配方').selectOptions('neoch');
  await nextFrame();
  expect(ordered()).toBe(SUGGESTED.at(-1));
  // A shape that the model does not list stays, too.
  changeParams(generator, recipeDefaults());
  changeParams(generator, { aspect: '21:9' });
  // From here on the style comes from a parameter node and not from the generator. Its scene must
  // show at first, and a weather chosen on the generator must still win over it.
  const record = { id: 'param', type: 'param', x: 700, y: 20, params: { styleId: 'neoch', styleName: '新中式' } };
  await paramKind.build(record, { deferMedia: false });
  connect({ from: 'param', to: generator.vdId, port: 'params' });
  await nextFrame();
  expect(await press()).toEqual([OWN.neoch, ...SUGGESTED]);
  expect(generator.vdParams.aspect).toBe('21:9');
});

test('where only marks are followed, nothing else can be chosen; an unmarked picture takes the choices', async () => {
  const shown = () => ['方案配方', '天气'].map((name) => list(name).element().firstElementChild?.textContent?.trim());
  const frame = () => document.querySelector('[data-input-port="style"]')?.parentElement?.textContent;
  await connectPictures(generator, 1, 'style', 's');
  const [source] = await connectPictures(generator, 1);
  // Takes away the picture's direct line, so that it reaches the generator only through the marks
  // connected below. The single camera is then a marked one, and the style reference goes unused.
  disconnect(({ from }) => from === source?.vdId);
  const marks = { sourceId: source?.vdId ?? '', isMarked: true, isDrawn: true, instruction: '' };
  connect({ from: putMarks({ ...marks, markedPicture: async () => '' }).vdId, to: generator.vdId, port: 'structure' });
  await nextFrame();
  expect(shown()).toEqual(['方案 · 保持原图', '天气 · 保持原图']);
  expect(frame()).toContain('未用');
  // One camera without marks is enough to end the lock: the style reference counts again and the
  // weather can be chosen.
  await connectPictures(generator, 1, 'structure', 'q');
  await nextFrame();
  expect(shown()).toEqual(['外观 · 跟随参考图（已锁定）', '天气 · 晴天']);
});

test('words that a connected tool has found are seen, and changed there', async () => {
  const words = createTextToImageNode({ x: 20, y: 100 });
  // Lets any connected prompt card report these words. The generator's own prompt is still empty,
  // so what the field shows can only come from the tool.
  registerGeneratorInputs({ prompt: () => '木屋' });
  putCard('tool', 0, 0, 9, 9, 'tool');
  connect({ from: 'tool', to: words?.vdId, port: 'prompt' });
  await nextFrame();
  const field = page.getByPlaceholder('描述空间、风格、材质、家具和光线').element();
  expect(field).toMatchObject({ value: '木屋', disabled: true });
});

/** Drags the first of these pictures, or all that are selected, to the middle of a part of the panel. */
async function dragTo(selector: string): Promise<void> {
  const { x, y, width, height } = document.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect();
  // The point lies on the picture at (0, 200), so a test has to put one there before it calls
  // this. That picture must also be back in its place for the next call, which the tests check.
  await mouse.press(20, 220);
  await mouse.move(300, 220);
  await mouse.move(x + width / 2, y + height / 2);
  await mouse.release(x + width / 2, y + height / 2);
}

test('pictures that are dragged into a frame are connected there, and stay where they were', async () => {
  const all = Array.from({ length: 5 }, (_, place) => {
    const node = buildImageNode({ id: `p${place}`, type: 'image', x: 50 * place, y: 200 }, placeholderPicture());
    node.scale({ x: 0.1, y: 0.1 });
    return node;
  });
  afterMutation();
  await nextFrame();
  const [first, second] = all;
  // The role is part of the comparison: a picture in the style frame gets 'style', a camera gets
  // 'flow'.
  const edges = () => [...graphStore().edges.values()].map(({ from, port, role }) => `${from} ${port} ${role}`);
  await dragTo('[data-input-port="style"]');
  expect([edges(), toasts(), first?.position()]).toEqual([['p0 style style'], ['已连接为风格参考'], { x: 0, y: 200 }]);
  // One undo removes the line, and the picture has not moved, so the drag itself left no step
  // behind.
  await undo();
  expect([edges(), first?.x()]).toEqual([[], 0]);

  setSelection([first, second].flatMap((node) => node ?? []));
  await dragTo('[data-camera-slot]');
  expect(edges()).toEqual(['p0 structure flow', 'p1 structure flow']);
  await nextFrame();
  // Both pictures are cameras already, so the second drag is refused as a whole and the graph
  // keeps its two lines.
  await dragTo('[data-camera-slot]');
  expect([edges().length, toasts().at(-1), first?.x()]).toEqual([2, '机位连接失败：这个机位已经连接', 0]);

  // Two of the five are connected, which leaves three new ones for two free places. Two are added,
  // making four lines, and one is reported as left out.
  setSelection(all);
  await dragTo('[data-camera-slot]');
  expect([edges().length, toasts().at(-1)]).toEqual([4, '1 张未添加（最多连接 4 个机位）']);
});

test('where one line brings four pictures, a fifth is refused and not brought in; marks on one of them still come', async () => {
  const pictures = await connectPictures(generator, 4);
  setSelection(pictures.flatMap((node) => node ?? []));
  // Collapsing the group turns four lines into one. The limit of four therefore has to count the
  // pictures behind a line, not the lines.
  toggleCollapseSelection();
  await nextFrame();
  expect(graphStore().inputCount(generator.vdId, 'structure')).toBe(1);
  const count = nodes.length;
  await drop('[data-camera-slot]', [await pictureFile('新.png')]);
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('机位添加失败：最多连接 4 个机位'));
  // The refused file must not leave a picture lying on the canvas either.
  expect(nodes.length).toBe(count);
  const other = buildImageNode({ id: 'other', type: 'image' }, placeholderPicture());
  expect(() => connectCanvasImages([other], generator, 'structure')).toThrow('最多连接 4 个机位');
  // The marks are on a picture that is a camera already, so they take no further place and are
  // accepted although the limit is reached.
  const marks = { sourceId: pictures[0]?.vdId ?? '', isMarked: true, isDrawn: true, instruction: '' };
  expect(connectCanvasImages([putMarks({ ...marks, markedPicture: async () => '' })], generator, 'structure')).toBe('');
});

test('of a line that brings more pictures than there is room for, the user is told which have no say', async () => {
  const merged = await connectPictures(generator, 4);
  setSelection(merged.flatMap((node) => node ?? []));
  toggleCollapseSelection();
  // After collapsing, the selection holds the card that stands for the four pictures. Its lines
  // are then cut, and two other pictures are connected first.
  const [card] = selection();
  disconnect(() => true);
  await connectPictures(generator, 2, 'structure', 'q');
  if (card) connectAll({ nodes: [card], side: 'out' }, generator);
  // Two cameras and four more from the card make six, so two go beyond the limit of four. The line
  // is made all the same, and the panel keeps saying how many are unused.
  expect(toasts().slice(-2)).toEqual(['2 张未用（最多连接 4 个机位）', '已连接']);
  await nextFrame();
  expect(document.querySelector('[data-camera-slot]')?.parentElement?.textContent).toContain('另有 2 张未用');
});

/**
 * The content is that of a picture whatever type is asked for. The '合同.pdf' below is therefore
 * refused for its name or type, not for its bytes.
 */
const pictureFile = async (name: string, type = 'image/png') =>
  new File([await (await fetch(pictureURL(30, 20))).blob()], name, { type });

/**
 * Only sends the event and does not wait for the import that it starts, so the tests wait for a
 * toast before they go on.
 */
async function drop(selector: string, files: File[]): Promise<void> {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  const target = document.querySelector(selector);
  target?.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
}

test('a dropped file takes the place of the style reference once it is stored, and an undo brings that back', async () => {
  await connectPictures(generator, 1, 'style');
  const before = inputs();
  // Storing fails first, and then a file of the wrong kind is dropped. Neither may touch the
  // present reference, which is why the lines are compared after both.
  answers['img:write'] = () => ({ ok: false, msg: '磁盘已满' });
  await drop('[data-input-port="style"]', [await pictureFile('布.png')]);
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('图片导入失败：布.png：磁盘已满'));
  await drop('[data-input-port="style"]', [await pictureFile('合同.pdf', 'application/pdf')]);
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('图片导入失败：请拖入 PNG、JPG 或 WEBP 图片'));
  expect(inputs()).toEqual(before);

  answers['img:write'] = storePicture;
  await drop('[data-input-port="style"]', [await pictureFile('布.png')]);
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('风格参考图已更新'));
  expect(inputs()).toEqual(['布 style']);
  // Counted with the new picture in place. The undo must remove that picture and bring the old
  // line back in one step, hence one node less, and the redo must restore both.
  const count = nodes.length;
  await undo();
  expect([inputs(), nodes.length]).toEqual([before, count - 1]);
  await redo();
  expect([inputs(), nodes.length]).toEqual([['布 style'], count]);
});

test('a file that takes the place of the first of several cameras becomes the first one', async () => {
  await connectPictures(generator, 2);
  const before = inputs();
  await attachImageFileToGraphPort(generator, 'structure', await pictureFile('新.png'));
  // The new line stands first in the list and not at the end, so the other camera keeps its
  // number.
  expect(inputs()).toEqual(['新 structure', '<i>p1</i> structure']);
  await undo();
  expect(inputs()).toEqual(before);
});

test('of six dropped files, as many become cameras as there is room for', async () => {
  await connectPictures(generator, 1);
  await drop('[data-camera-slot]', await Promise.all(['1', '2', '3', '4', '5', '6'].map((name) => pictureFile(name))));
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('已添加 3 机位'));
  // One camera is there, so three of the six files fit and three are left out. The message about
  // those comes first, and four lines remain.
  expect([toasts()[0], inputs().length]).toEqual(['3 张未添加（最多连接 4 个机位）', 4]);
  // As many different positions as nodes: no added picture lies exactly on top of another.
  expect(new Set(nodes.map(({ sceneNode }) => `${sceneNode.x()} ${sceneNode.y()}`)).size).toBe(nodes.length);
  // The three cameras were added by one drop and go with one undo.
  await undo();
  expect(inputs().length).toBe(1);
});

test('cameras are taken away one by one, and change places with the style reference', async () => {
  await connectPictures(generator, 3);
  await connectPictures(generator, 1, 'style', 's');
  const before = inputs();
  // The labels hold markup on purpose: it has to arrive in the title as plain characters.
  expect(document.querySelector('.camera-tile button')?.getAttribute('title')).toBe('机位 1 · <i>p0</i>');
  await button('移除机位 2').click();
  // Of three cameras and one style reference, two cameras and the reference are left.
  expect([inputs().length, toasts().at(-1)]).toEqual([3, '已移除机位']);
  await undo();
  expect(inputs()).toEqual(before);
  await nextFrame();
  await button('交换结构图与风格参考').click();
  // Only the first camera changes places with the reference: 's0' takes the place of 'p0' at the
  // front, 'p1' and 'p2' stay, and 'p0' becomes the style.
  expect(inputs()).toEqual([...['s0', 'p1', 'p2'].map((name) => `<i>${name}</i> structure`), '<i>p0</i> style']);
  await undo();
  expect(inputs()).toEqual(before);
});

test('an engine that has been set up meanwhile is offered as such', async () => {
  const engines = list('模型商');
  // Counts the small notes beside the engines. Saving a key for one engine must remove exactly one
  // of them once the list has the focus and a frame has passed.
  const notes = () => [...engines.element().querySelectorAll('option small')].map(({ textContent }) => textContent);
  const before = notes().length;
  saveConfig('runninghub', { apiKey: 'any' });
  engines.element().focus();
  await nextFrame();
  expect(notes().length).toBe(before - 1);
});
