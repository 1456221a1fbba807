/*
 * Runs the real panel in a browser, with a test engine behind it and the drawer forced open. Each
 * test starts from a fresh project and a recipe of two pictures for an image. `choose()` is the
 * usual way in: it selects nodes, lets the panel draw and answers its text, after which tests read
 * the recipe or press buttons. The last test takes over the clock, so it has to do its choosing
 * first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { setSelection } from '../../canvas/editing/selection/selection';
import { buildImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { setNodeReferences } from '../../canvas/stage/node-references';
import { changeProject } from '../../canvas/stage/project-scope';
import { openFreshProject, openTestNodes, toasts } from '../../canvas/test-nodes';
import { buildErrorNode } from '../../orders/failed/error-kind';
import { openTestEngine } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { part } from '../../shell/page-elements';
import { editedRecipe, replaceRecipe } from '../recipes/current-recipe';
import { startGeneration } from '../start-generation';
import { rebuildVariant } from '../variants/variant-card';

openTestEngine(openTestNodes());
startGeneration();
const drawer = part('side-right', HTMLElement);
drawer.classList.add('open');
// The drawer is made visible and pinned to a corner at a fixed size, so that real typing can reach
// its fields.
Object.assign(drawer.style, {
  visibility: 'visible',
  inset: '0 auto auto 0',
  display: 'flex',
  flexDirection: 'column',
  width: '312px',
  height: '560px',
});

beforeEach(() => {
  openFreshProject();
  // The counts on the button rest on this batch: one image gives ×2, three images give ×6.
  replaceRecipe({ engineId: 'custom', batch: 2 });
});

const image = (id: string, room = '') => buildImageNode({ id, type: 'image', room }, placeholderPicture());
const failed = (id: string) => buildErrorNode({ id, type: 'error' });
const result = (id: string, more = {}) =>
  rebuildVariant({ id, type: 'variant', results: [], styleName: '侘寂', ...more });

/**
 * The empty timer lets the drawing that follows a selection happen before the text is read. Under
 * a faked `setTimeout` this would wait until somebody advances the clock.
 */
async function choose(...chosen: CanvasNode[]): Promise<string> {
  afterMutation();
  setSelection(chosen, true);
  await new Promise((resolve) => setTimeout(resolve));
  return shown();
}
const shown = () => part('gen-scroll', HTMLElement).textContent.replace(/\s+/g, ' ').trim();
const button = () => part('gp-gen', HTMLButtonElement);

test('the panel says what to do until an image is selected', async () => {
  expect(await choose()).toMatch(/^三步出方案.*＋ 先导入第一张空间参考图$/);
  expect(await choose(result('v'))).toMatch(/^空间一致性.*三步出方案/);
  expect(await choose(failed('e'), failed('f'))).toMatch(/^已选中 2 个失败占位框 ?按 Delete 可清除/);
  // The image wins over the failed card next to it, and only the image is counted: 1 × 2.
  expect(await choose(image('a'), failed('g'))).toContain('生成渲染 ×2');
  changeProject(null);
  expect(await choose()).toBe('打开项目后，选中一张图即可开始配方生成');
});

test('a weather brings time and light along, while the words that are being written stay', async () => {
  await choose(image('a'));
  await userEvent.type(page.getByLabelText('核心约束'), '保留壁炉');
  // The element itself is kept, as a redraw that put an equal field in its place would lose the
  // focus.
  const field = document.activeElement;
  // A dispatched click does not move the focus as a real one would, so the last check depends on
  // the redraw alone.
  page
    .getByRole('button', { name: '雪天' })
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(editedRecipe()).toMatchObject({ constraint: '保留壁炉', weather: '雪天' });
  expect([...document.querySelectorAll<HTMLSelectElement>('#gp-blocks select')].map(({ value }) => value)).toEqual([
    '清晨 · 柔光',
    '小区园景',
    '无',
    '自然柔光',
  ]);
  expect(document.activeElement).toBe(field);
});

// 95 and 94 stand on either side of a limit, while 39 and 0 share a name, so the lowest tier
// reaches down to zero.
test.each([
  [95, '绝对锁定'],
  [94, '严格锁死'],
  [84, '保持构图'],
  [39, '大胆重构'],
  [0, '大胆重构'],
])('a strength of %i is called %s', async (strength, tier) => {
  replaceRecipe({ strength });
  expect(await choose(image('a'))).toContain(`结构保持（${tier}）${strength}`);
});

test('the recipe keeps to what its engine makes, and follows the engine’s settings', async () => {
  replaceRecipe({ engineId: 'runninghub', model: 'flux-pro', size: '8K', aspect: '7:1' });
  // Settling happens as the panel is drawn, so an image has to be chosen before the recipe is read
  // back.
  await choose(image('a'));
  expect(editedRecipe()).toMatchObject({ model: 'doubao-seedream-5-0-pro-250930', size: 'auto', aspect: 'auto' });
  saveConfig('dazevi', { model: 'gpt-image-2' });
  replaceRecipe({ engineId: 'dazevi', size: '4K' });
  expect(await choose(image('b'))).toContain('该引擎未配置 Key');
  expect(editedRecipe().model).toBe('gpt-image-2');
  // Only the engine's saved model changes here, not the recipe; the 4K asked for above has to be
  // `auto` after the next drawing.
  saveConfig('dazevi', { model: 'doubao-seedream-5-0-260128' });
  await choose(image('c'));
  expect(editedRecipe().size).toBe('auto');
});

test('a style that clashes with the room’s reference is brought in line with it', async () => {
  // No time of day is named here, yet one is expected after the button is pressed: aligning must
  // not leave that block empty.
  const made = { weather: '雨天', blocks: { view: '江景' } };
  result('style', { recipe: made });
  // A node id is enough for a reference to count; its time and version may be missing.
  setNodeReferences({ anchor: null, rooms: { 客厅: { nodeId: 'style' } } });
  expect(await choose(image('a', '客厅'))).toContain('空间参考风格：侘寂 · 与当前基底不一致，可能互相冲突');
  part('gp-align-ref', HTMLButtonElement).click();
  expect(editedRecipe()).toMatchObject({
    styleId: 'wabi',
    weather: '雨天',
    blocks: { time: '清晨 · 柔光', view: '江景' },
  });
  expect(shown()).toContain('空间参考风格：侘寂 · 已一致');

  // A style that is no preset's is shown as it is called, and each preset can be chosen in its place.
  result('own', { styleName: '茶室' });
  setNodeReferences({ anchor: null, rooms: { 客厅: { nodeId: 'own' } } });
  await choose(image('b', '客厅'));
  part('gp-align-ref', HTMLButtonElement).click();
  const style = page.getByLabelText('风格基底').element() as HTMLSelectElement;
  // An empty value means that no preset is chosen; the style's own name stands in the button
  // inside the select.
  expect([style.value, style.querySelector('button')?.textContent.trim()]).toEqual(['', '茶室']);
});

/** Presses the button now, on a clock that the test can set. */
function press(): void {
  const click = new MouseEvent('click', { bubbles: true });
  // An event's own time stamp would follow the real clock. This property hides it, and
  // `performance.now()` follows the faked one once that is in use.
  Object.defineProperty(click, 'timeStamp', { value: performance.now() });
  button().dispatchEvent(click);
}

test('only a second press within four seconds costs money, and only once', async () => {
  await choose(image('x'));
  press();
  // What has been confirmed was for one image.
  await choose(image('a'), image('b'), image('c'));
  expect(button().textContent.trim()).toBe('生成渲染 ×6');
  // From here on time moves only by `advanceTimersByTime()`, for the time stamps of the presses as
  // well as for the timers.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout'] });
  press();
  expect([button().textContent.trim(), toasts().at(-1)]).toEqual([
    '再点一次确认生成 6 张',
    '已就绪：请在 4 秒内再点一次「生成」按钮确认',
  ]);
  // The whole four seconds pass without a second press, so the button asks from the beginning
  // again.
  vi.advanceTimersByTime(4000);
  expect(button().textContent.trim()).toBe('生成渲染 ×6');
  // An impatient hand has not read what there is to confirm.
  for (const _press of [1, 2, 3]) press();
  expect(document.querySelectorAll('.pending-visual').length).toBe(0);
  // The three presses above fell on one moment: the first asks for confirmation and the others are
  // ignored. Half a second later a press counts.
  vi.advanceTimersByTime(500);
  press();
  vi.advanceTimersByTime(1);
  // Three images with a batch of two give six places, and the disabled button keeps a further
  // press from starting more.
  expect([document.querySelectorAll('.pending-visual').length, button().disabled]).toEqual([6, true]);
  vi.useRealTimers();
  // The message counts the images that were worked through, 3, and not the 6 pictures.
  await vi.waitFor(() => expect(toasts().some((text) => text?.startsWith('3 张图已依次生成'))).toBe(true));
});
