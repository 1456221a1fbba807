/*
 * Presses the bar and the corner control of a selected picture in a real browser page, and reads
 * back geometry, ARIA states and the last toast. The canvas and the engine are opened once, and a
 * project before each test. `photograph` puts a picture down, selects it and waits for a frame, so
 * that its buttons can be looked for. Entries put into `answers` and `engine.fates` decide what an
 * action gets back, and when.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { nextFrame } from '../../canvas/stage/test-canvas';
import '../../page/styles/index.css';
import { select, setSelection } from '../../canvas/editing/selection/selection';
import { connect } from '../../canvas/graph/open-graph';
import type { ImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { undo } from '../../canvas/stage/history/history';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { selection } from '../../canvas/stage/selection';
import { mount, transformer } from '../../canvas/stage/stage';
import { visualNodeRect } from '../../canvas/stage/view/boxes';
import { openTestNodes, toasts } from '../../canvas/test-nodes';
import { openTestEngine, picture } from '../../orders/test-engine';
import { buildGeneratorGroup } from '../generator/generator-node';
import { startGeneration } from '../start-generation';
import { button, openPanelProject } from '../test-panels';
import { putPhotograph } from '../test-photographs';

await page.viewport(1000, 800);
const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();
beforeEach(openPanelProject);

async function photograph(id = 'photo', x = 100): Promise<ImageNode> {
  const node = await putPhotograph({ id, x, y: 100, label: '客厅' });
  select(node);
  await nextFrame();
  return node;
}

/**
 * Mirroring flips the sign of a scale and turning changes the angle, and both can move the node as
 * well, so an undo has to bring all five back.
 */
const geometry = (node: ImageNode) => [node.x(), node.y(), node.scaleX(), node.scaleY(), node.rotation()];
const middle = (node: ImageNode) => {
  const { x, y, width, height } = visualNodeRect(node);
  return [Math.round(x + width / 2), Math.round(y + height / 2)];
};

// The number is how often the button is pressed, and then undone. Two mirrorings cancel each other
// out, so the geometry is the first one even before an undo; after one quarter turn only the undo
// leads back.
test.each([
  ['水平翻转', '图片已水平翻转', 2],
  ['垂直翻转', '图片已垂直翻转', 2],
  ['左转 90°', '图片已左转 90°', 1],
  ['右转 90°', '图片已右转 90°', 1],
])('%s: the middle of the picture stays, and an undo takes it back', async (name, said, backAfter) => {
  const node = await photograph();
  const [before, centre] = [geometry(node), middle(node)];
  await button('变换').click();
  for (let time = 0; time < backAfter; time += 1) {
    await button(name).click();
    expect([toasts().at(-1), middle(node)]).toEqual([said, centre]);
  }
  if (backAfter === 2) expect(geometry(node)).toEqual(before);
  for (let time = 0; time < backAfter; time += 1) await undo();
  expect(geometry(node)).toEqual(before);
});

test('a turned picture is mirrored as it is seen', async () => {
  const node = await photograph();
  await button('变换').click();
  await button('右转 90°').click();
  // The node's own corner, wherever turns and mirrorings have put it on the canvas: after a
  // quarter turn to the right it is seen at the top right.
  const topLeft = () => {
    const { x, y } = node.getTransform().point({ x: 0, y: 0 });
    return [Math.round(x), Math.round(y)];
  };
  const [left = 0, top] = topLeft();
  await button('水平翻转').click();
  // Its corner was seen on the right, and is on the left, as high as before.
  expect(topLeft()).toEqual([left - node.height(), top]);
  // Lying on its side, the picture is mirrored by `scaleY` for the user's left and right.
  // `isMirrored` swaps the axes in the same way, so only the horizontal button shows as pressed.
  const isPressed = (name: string) => button(name).element().getAttribute('aria-pressed');
  expect(['水平翻转', '垂直翻转'].map(isPressed)).toEqual(['true', 'false']);
});

test('the bar belongs to one selected picture, and folds when the user has done with it', async () => {
  const [first, second] = [await photograph('first'), await photograph('second', 300)];
  const bar = document.getElementById('vd-media-quickbar');
  const buttons = () => bar?.querySelectorAll('button').length;
  await button('变换').click();
  expect(buttons()).toBe(10);
  select(first);
  expect(buttons()).toBe(1);
  await button('变换').click();
  await userEvent.keyboard('{Escape}');
  // The picture is still selected, so the bar folds but does not get the class `hidden`.
  expect([buttons(), bar?.className]).toEqual([1, '']);
  setSelection([first, second]);
  expect(bar?.className).toBe('hidden');
});

test('a picture is kept among the favourites, copied and saved from the bar', async () => {
  const node = await photograph();
  const written: unknown[] = [];
  // `push` returns the new length, which is truthy, so the answer is the object after it.
  answers['clipboard:writeImage'] = (dataURL: string) => written.push(dataURL) && { ok: true };
  answers['export:png'] = ({ name }: { name: string }) => `/home/${name}.png`;
  await button('变换').click();
  await button('收藏').click();
  expect([node.vdFavorite, toasts().at(-1)]).toEqual([true, '图片已收藏到项目资源']);
  await undo();
  expect(node.vdFavorite).toBe(false);
  await button('等比缩放：开').click();
  expect(transformer().keepRatio()).toBe(false);
  await button('等比缩放：关').click();

  await button('复制图片').click();
  await vi.waitFor(() => expect([written, toasts().at(-1)]).toEqual([[node.vdSrc], '图片已复制到剪贴板']));
  // Copying folds the bar when it is done, so it is unfolded again; the favourite and the ratio
  // leave it open.
  await button('变换').click();
  await button('下载图片').click();
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('图片已导出：/home/客厅.png'));
  answers['clipboard:writeImage'] = () => ({ ok: false, msg: '图片格式无法复制' });
  await button('变换').click();
  await button('复制图片').click();
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('图片操作失败：图片格式无法复制'));
});

test('a result is made anew from its corner, unless it is locked', async () => {
  const room = await photograph('room', -800);
  const generator = buildGeneratorGroup({ id: 'generator', type: 'generator', x: 900, params: { engineId: 'custom' } });
  const result = await photograph('result');
  afterMutation();
  connect({ from: 'room', to: 'generator', port: 'structure' });
  connect({ from: 'generator', to: 'result', port: 'source', role: 'result' });
  select(room);
  expect(document.getElementById('vd-generated-result-control')?.className).toBe('hidden');
  select(result);
  await nextFrame();
  await button('锁定当前结果').click();
  expect([result.vdConfirmed, button('重绘此张').query()]).toEqual([true, null]);
  await button('已锁定 · 点击解锁').click();

  // The first of two clicks on the picture brings the button under the pointer.
  const { x, y } = button('重绘此张').element().getBoundingClientRect();
  // With `room` selected the button is gone, and the first click lands on the picture where it
  // stood. The second has a `detail` of 2, so it opens the picture and starts no work.
  select(room);
  await userEvent.dblClick(mount(), { position: { x: x + 5, y: y + 5 }, force: true });
  await vi.waitFor(() => expect(document.querySelector('#lightbox-stage')?.checkVisibility()).toBe(true));
  expect([selection(), workOn(result)]).toEqual([[result], undefined]);
  await userEvent.keyboard('{Escape}');

  let answer = (_: ReturnType<typeof picture>) => {};
  // The promise stays open until `answer` is called, so the reroll is still going on while the
  // timer and the disabled button are looked at.
  engine.fates = [
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  ];
  await button('重绘此张').click();
  await expect.element(page.getByRole('timer')).toHaveTextContent(/^\d+s$/);
  expect(button('重绘此张').element()).toHaveProperty('disabled', true);
  // The seconds follow the ongoing work and not the selection, so they stay when another node is
  // selected.
  select(generator);
  await nextFrame();
  await expect.element(page.getByRole('timer')).toBeInTheDocument();
  answer(picture(3));
  await vi.waitFor(() => expect(page.getByRole('timer').query()).toBeNull());
  expect(toasts().at(-1)).toMatch(/^已重绘机位 1/);
});
