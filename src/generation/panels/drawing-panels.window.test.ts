import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { nextFrame } from '../../canvas/stage/test-canvas';
import '../../page/styles/index.css';
import { describeNode } from '../../canvas/editing/selection/descriptions';
import { graphNodePortTypes } from '../../canvas/graph/node-ports';
import { connect } from '../../canvas/graph/open-graph';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { undo } from '../../canvas/stage/history/history';
import { nodeById } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { openTestNodes, pictureURL } from '../../canvas/test-nodes';
import { loadConfigs, saveConfig } from '../../providers/engine-configs';
import { aliasOf } from '../../providers/registry/model-names';
import { createConceptNode, createPlanNode } from '../generator/create-generator';
import type { GeneratorNode } from '../generator/generator-node';
import type { GeneratorParams } from '../recipes/generator-params';
import type { ParamNode } from '../recipes/param-node';
import { startGeneration } from '../start-generation';
import { button, connectPictures, list, openPanelProject } from '../test-panels';
import { paramKind } from './param-kind';

await page.viewport(1200, 1000);
openTestNodes();
startGeneration();
beforeEach(openPanelProject);

const at = { x: 200, y: 20 };
const panelElement = () => document.querySelector<HTMLElement>('.vd-node-panel') ?? document.body;
const pressed = () =>
  [...panelElement().querySelectorAll('[aria-pressed="true"] b')].map(({ textContent }) =>
    textContent?.replace(/推荐|实验/, ''),
  );
const slider = (name: string) => page.getByRole('slider', { name });

async function plan(params: Partial<GeneratorParams> = {}): Promise<GeneratorNode> {
  const node = createPlanNode(null, at);
  if (!node) throw new Error('no plan');
  Object.assign(node.vdParams, params);
  afterMutation();
  await nextFrame();
  return node;
}

test('a new plan follows its project, until a style or a palette is chosen', async () => {
  const node = await plan();
  const detail = () => panelElement().querySelector('.ni-detail')?.textContent;
  expect([pressed(), detail()]).toEqual([['彩平图'], '彩平图 · 跟随项目风格']);
  expect(slider('鸟瞰俯角').element()).toHaveProperty('disabled', true);
  await expect.element(button('生成 彩平图')).toBeVisible();
  const status = () => panelElement().querySelector('[data-status]')?.textContent;
  expect(status()).toBe('先连接平面图，再生成表现图');
  await connectPictures(node, 3);
  await expect.element(button('生成 彩平图 · 共 3 张')).toBeVisible();
  expect(status()).toBe('参数实时保存');
  await button(/^奶油原木/).click();
  await nextFrame();
  expect([pressed(), node.vdParams.planFollowProject]).toEqual([['彩平图', '扁平建筑图', '奶油原木'], false]);
  await page.getByRole('checkbox', { name: '跟随当前空间' }).click();
  await nextFrame();
  expect([pressed(), detail()]).toEqual([['彩平图'], '彩平图 · 跟随项目风格']);
});

test('a drawing of the canvas names the model that the panel shows, though none was chosen', async () => {
  const node = await plan({ model: undefined });
  const shown = aliasOf((list('模型').element() as HTMLSelectElement).value);
  expect(describeNode(node)).toBe(`图片生成节点 · 彩平图 · 扁平建筑图 · ${shown}`);
});

test.each<[stored: Partial<GeneratorParams>, chosen: RegExp, expected: Partial<GeneratorParams>]>([
  [{ planWallHeight: undefined }, /^轴测图/, { planStyleId: 'axo-line', planWallHeight: 2800 }],
  [{ planWallHeight: 1200 }, /^轻透视鸟瞰/, { planStyleId: 'bird-day', planWallHeight: 1200 }],
  [
    { planProjection: 'axonometric', planWallHeight: 4000 },
    /^彩平图/,
    { planStyleId: 'plan-clean', planWallHeight: 3500 },
  ],
  [{ planWallHeight: 3000 }, /^扁平建筑图/, { planFollowProject: false, planWallHeight: 1200 }],
])('of a plan with %o, %s makes %o', async (stored, chosen, expected) => {
  const node = await plan(stored);
  const before = structuredClone(node.vdParams);
  await button(chosen).click();
  expect(node.vdParams).toMatchObject(expected);
  await undo();
  expect(JSON.stringify(node.vdParams)).toBe(JSON.stringify({ ...node.vdParams, ...before }));
});

test('a style reference brings its colours, and nothing else can be chosen meanwhile', async () => {
  const node = await plan({ planFollowProject: false });
  const height = panelElement().offsetHeight;
  const box = () => panelElement().querySelector('.reference-colours')?.textContent?.replace(/\s+/g, ' ');
  const [unreadable] = await connectPictures(node, 1, 'style');
  await vi.waitFor(() => expect(box()).toContain('参考图已接管 自动读取 参考图读取失败'));
  expect([pressed(), button(/^奶油原木/).element()]).toEqual([['彩平图'], expect.objectContaining({ disabled: true })]);
  expect(panelElement().offsetHeight).toBeGreaterThan(height);

  if (unreadable) unreadable.vdSrc = pictureURL(40, 30, '#3366cc');
  afterMutation();
  await vi.waitFor(() => expect(box()).toContain('参考图配色接管 偏冷蓝'));
});

test('a concept is looked at from where the user chooses', async () => {
  const node = createConceptNode(null, at);
  await nextFrame();
  expect(pressed()).toEqual(['剖透视', '奶油风']);
  await button(/^室内人视/).click();
  await button('暖木居').click();
  await userEvent.type(page.getByPlaceholder('例如：只做客厅，暖木色，傍晚侧光'), '只做客厅');
  expect(node?.vdParams).toMatchObject({
    conceptView: 'interior',
    styleId: 'warm',
    blocks: { people: '两人' },
    conceptNote: '只做客厅',
  });
  await expect.element(button('生成室内人视概念图')).toBeVisible();
  button('取消选择')
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(selection()).toEqual([]);
});

test('a generator says what its parameter node decides, and leads there', async () => {
  const node = createConceptNode(null, at);
  const record = { id: 'param', type: 'param', x: 700, y: 20, params: { designMode: 'space', size: '2K' } };
  const shared = await paramKind.build(record, { deferMedia: false });
  connect({ from: 'param', to: node?.vdId, port: 'params' });
  await nextFrame();
  // It is going to render rooms: nothing that is said of concepts counts.
  await expect.element(page.getByText('参数节点使它按「空间渲染」生成')).toBeVisible();
  await expect.element(button('生成 1 张渲染')).toBeVisible();
  expect([button(/^室内人视/).element(), list('清晰度').first().element()]).toEqual([
    expect.objectContaining({ disabled: true, title: '由参数节点控制' }),
    expect.objectContaining({ disabled: true, title: '由参数节点控制', value: '2K' }),
  ]);
  expect(node?.vdParams).toMatchObject({ designMode: 'concept', size: 'auto' });
  await button('去修改').click();
  expect(selection()).toEqual([shared]);
});

test('a plan takes no light, unless its parameter node has it render rooms', async () => {
  const { vdId } = await plan();
  const takesLight = () => graphNodePortTypes(nodeById(vdId), 'in').includes('light');
  expect(takesLight()).toBe(false);
  const record = { id: 'param', type: 'param', x: 700, y: 20, params: { designMode: 'space' } };
  await paramKind.build(record, { deferMedia: false });
  connect({ from: 'param', to: vdId, port: 'params' });
  expect(takesLight()).toBe(true);
});

test('a parameter node sets what its generators work by', async () => {
  saveConfig('volc', {});
  const record = { id: 'param', type: 'param', ...at, params: { designMode: 'plan', engineId: 'volc' } };
  const node = (await paramKind.build(record, { deferMedia: false })) as ParamNode;
  afterMutation();
  await nextFrame();
  // A mode that it does not offer is shown as a space render, with its own styles.
  expect([list('设计模式').element(), list('风格').element()]).toEqual([
    expect.objectContaining({ value: 'space' }),
    expect.objectContaining({ value: 'plan-clean' }),
  ]);
  await list('设计模式').selectOptions('visual');
  await nextFrame();
  expect([node.vdParams.aspect, node.vdLabel]).toEqual(['1:1', '视觉平面参数']);
  await list('构图').selectOptions('左右分栏');
  await list('设计模式').selectOptions('space');
  await nextFrame();
  slider('结构保持').element().focus();
  await userEvent.keyboard('{Home}');
  await nextFrame();
  expect([node.vdParams.strength, slider('结构保持').element()]).toEqual([0, expect.objectContaining({ value: '0' })]);
  await userEvent.keyboard('{Tab}');
  afterMutation();
  await nextFrame();
  expect(slider('结构保持').element()).toHaveProperty('value', '85');
  const model = (list('模型').element() as HTMLSelectElement).options[0]?.value;
  await list('模型').selectOptions(model ?? '');
  expect(loadConfigs().volc?.model ?? model).toBe(model);
});
