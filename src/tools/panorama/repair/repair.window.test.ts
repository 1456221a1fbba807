/*
 * Runs repairs in a browser, from the press of a button to the node on the canvas, with the
 * services answered by the tests. Colours carry the proof: the panorama is blue and a successful
 * repair is painted green, so single pixels tell which parts were replaced, and the pictures noted
 * in `seen` tell what was sent. `openRepair` sets the scene, and `answers` and `engine` are
 * shared, so a test sets up its services before it presses anything.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../../page/styles/index.css';
import { graphStore } from '../../../canvas/graph/open-graph';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { undo } from '../../../canvas/stage/history/history';
import { loadImageElement } from '../../../canvas/stage/media/pictures';
import { mediaNodeSource } from '../../../canvas/stage/media/sources';
import { colorAt } from '../../../canvas/stage/media/test-photographs';
import { canvasNodes, nodeById } from '../../../canvas/stage/node-list';
import { followNodeWork } from '../../../canvas/stage/node-work/node-work';
import { pictureURL, putNode, storePicture, toasts } from '../../../canvas/test-nodes';
import type { PanoramaRequest } from '../../../contract/image-services';
import type { ServiceCall } from '../../../contract/services';
import { readCosts } from '../../../orders/log/generation-log';
import { saveConfig } from '../../../providers/engine-configs';
import { createToolNode } from '../../create-tool';
import { openTestTools } from '../../test-tools';
import type { ToolNode } from '../../tool-node';
import { openPanoramaRepair } from './repair-dialog';

const { answers, engine } = openTestTools();

beforeEach(() => {
  // A test that fails halfway leaves its dialog in the page, where the next one would find its
  // buttons twice.
  document.querySelector('.panorama-repair')?.remove();
  for (const id of ['bailian', 'replicate', 'runninghub', 'custom']) saveConfig(id, { apiKey: '' });
  // The costs are compared as a whole list, so entries of an earlier test would break the
  // comparison.
  localStorage.removeItem('vd_costs');
  localStorage.setItem('vd_panorama_runninghub_v1', JSON.stringify({ appId: '1', maskNodeId: '' }));
  answers['img:write'] = storePicture;
  // The dialog asks this before it opens. A test that wants the local runtime puts another answer
  // in its place.
  answers['local-lama:status'] = () => ({ ok: false, message: '' });
});

/**
 * The default size is exactly 2:1, without which the poles cannot be repaired.
 */
async function openRepair(width = 1600, height = 800): Promise<ToolNode> {
  const src = pictureURL(width, height, '#0000c0');
  const hall = await putNode({ id: 'hall', type: 'image', x: 0, y: 0, ow: width, oh: height, src, label: '大厅' });
  const card = createToolNode('panorama', hall, { at: { x: 3000, y: 0 } });
  await openPanoramaRepair(card);
  return card;
}

/**
 * Has to match the whole name: `关闭` is also part of `取消修复并关闭`, and so is `取消`.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const made = () => canvasNodes().filter((node) => node.vdLabel?.startsWith('全景修复'));
const pictureOf = async (node?: CanvasNode) => loadImageElement(mediaNodeSource(node));

/** What a service gets, and gives back in green. */
const seen: Record<string, unknown>[] = [];
/**
 * The answer has the size of the sheet that was sent, so it passes the check of its shape, and
 * green does not look like a leftover red mark. `seen` is not emptied between tests, which is why
 * they read its last entry.
 */
async function paint({ imageDataURL = '', ...more }: PanoramaRequest & { marked?: string }): Promise<string> {
  const { width, height } = await loadImageElement(imageDataURL);
  seen.push({ imageDataURL, ...more });
  return pictureURL(width, height, '#00c000');
}

const job = async (order: PanoramaRequest) => ({ ok: true, dataURL: await paint(order), taskId: '1' });

/** An engine that makes any picture, asked in a form or in a conversation. */
async function asEngine({ body, form = [] }: ServiceCall) {
  const files = form.flatMap((field) => ('dataURL' in field ? [field] : []));
  // A data URL holds no quotation mark, so the match ends with the JSON string it stands in.
  const inBody = JSON.stringify(body ?? {}).match(/data:image[^"]+/g) ?? [];
  // The mask is kept apart by its field name. Of the rest, the first is the sheet and the second,
  // if there is one, the marked copy.
  const pictures = [...files.filter(({ name }) => name !== 'mask').map(({ dataURL }) => dataURL), ...inBody];
  // Fields and body are joined, so one pattern can look for the prompt whichever way it was sent.
  const words = form.map((field) => ('value' in field ? field.value : '')).join('\n') + JSON.stringify(body ?? {});
  const maskDataURL = files.find(({ name }) => name === 'mask')?.dataURL;
  const address = await paint({ imageDataURL: pictures[0], marked: pictures[1], maskDataURL, prompt: words });
  const { width: w, height: h } = await loadImageElement(address);
  const reply = { status: 200, type: 'image/png', text: '', pictures: [{ address, size: { w, h } }] };
  return { ok: true as const, reply };
}

/** The colours of a sheet's left view, in its middle and beside the part to repair. */
async function sheetColours(address: unknown): Promise<string> {
  // The left view fills half the sheet, so its middle is at 0.25. On a 2:1 sheet, 0.05 lies 0.8 of
  // the way from there to the view's edge: with 70° in view that is atan(0.8 × tan 35°), about 29°
  // from the pole and well outside the 12° to repair.
  const picture = await loadImageElement(String(address));
  return `${colorAt(picture, 0.25, 0.5)} ${colorAt(picture, 0.05, 0.5)}`;
}

// Each row has an engine, its settings, the expected colours of the pictures sent, in the middle
// and beside it, and words of the prompt. A mask is white or transparent in the middle, depending
// on the engine. The mark reads as `r` since it covers nine tenths: over the blue of 192 it gives
// about 230, 53, 62. The `s` flag lets a pattern span the lines of the prompt.
test.each([
  ['replicate', {}, { maskDataURL: 'white 0,0,0' }, undefined],
  ['bailian', {}, { maskDataURL: 'white 0,0,0', foregroundDataURL: '0,0,0 white' }, /只修复遮罩标出/],
  ['runninghub', {}, { imageDataURL: 'r b' }, /只修复红色圆形标出/],
  ['custom', { model: 'gpt-image-1' }, { maskDataURL: 'none 0,0,0' }, /只修复遮罩标出.*输出 3:2 图片/s],
  ['custom', { model: 'flux-pro' }, { marked: 'r b', imageDataURL: 'b b' }, /只修复图2中红色圆形标出/],
])('%s repairs the poles, and nothing else changes %j', async (id, config, sent, words) => {
  saveConfig(id, { apiKey: 'any', ...(id === 'custom' && { baseURL: 'https://own.example' }), ...config });
  for (const name of ['replicate:lama-repair', 'bailian:panorama-repair', 'runninghub:panorama-repair']) {
    answers[name] = job;
  }
  engine.fates.push(asEngine);
  const card = await openRepair();
  await button('智能修复').click();
  // The toasts serve as the message, so a repair that fails shows what the user was told.
  await expect.poll(() => made().length, { message: toasts().join() }).toBe(1);

  const order = seen.at(-1) ?? {};
  for (const [name, colours] of Object.entries(sent)) {
    // The name stands on both sides, so a mismatch says which picture is wrong.
    expect(`${name} ${await sheetColours(order[name])}`).toBe(`${name} ${colours}`);
  }
  if (words) expect(order.prompt).toMatch(words);
  const [node] = made();
  const picture = await pictureOf(node);
  expect([picture.width, picture.height]).toEqual([1600, 800]);
  // In 800 rows, 0.005 is row 4 and 0.9° from the pole, where the repair has its full weight. At
  // 0.1 it is 18°, beyond the 12° that a repair reaches, so the blue has to be there still.
  expect([0.005, 0.1, 0.5, 0.9, 0.995].map((y) => colorAt(picture, 0.3, y)).join('')).toBe('gbbbg');
  expect(node).toMatchObject({ vdLabel: '全景修复 · 智能极点', vdToolKind: 'panorama-repair', vdSourceId: card.vdId });
  expect(readCosts()).toMatchObject([{ engine: id, n: 1 }]);
  await expect.poll(() => document.querySelector('.panorama-repair')).toBeNull();
  // A single undo has to take the whole result away.
  await undo();
  expect(made()).toEqual([]);
});

// Against a 2:1 frame, 1536 by 1000 is far more than a fiftieth off, as the height should be 768.
// The second answer has the right shape, but is filled with the very red of the mark.
test.each([
  ['#00c000', 1000, '不是 2:1'],
  ['#ff3b30', 768, '红色遮罩画进了修复结果'],
])('what cannot be put back is told, and does not wait: %s of %i', async (color, height, reason) => {
  saveConfig('replicate', { apiKey: 'any' });
  answers['replicate:lama-repair'] = () => ({ ok: true, dataURL: pictureURL(1536, height, color), predictionId: '1' });
  await openRepair();
  await button('智能修复').click();
  await vi.waitFor(() => expect(toasts().at(-1)).toContain(reason));
  // It may have been billed: a card says so for as long as the user wants.
  expect([made().length, canvasNodes().length]).toEqual([0, 3]);
  await vi.waitFor(() => expect(engine.kept.size).toBe(0));
  await expect.element(button('智能修复')).toBeEnabled();
});

test('the runtime on this computer gets all of the panorama, and has to give back all of it', async () => {
  answers['local-lama:status'] = () => ({ ok: true, label: '本地 LaMa', mode: 'fast', root: '' });
  // The first answer has half the height and is refused, the second has the full size.
  const sizes = [400, 800];
  answers['local-lama:panorama-repair'] = async ({ imageDataURL }: PanoramaRequest) => {
    const { width } = await loadImageElement(String(imageDataURL));
    const dataURL = pictureURL(width, sizes.shift() ?? 0, '#00c000');
    return { ok: true, dataURL, engine: 'local-lama-onnx', warning: '' };
  };
  await openRepair();
  await button('智能修复').click();
  await vi.waitFor(() => expect(toasts().at(-1)).toContain('返回尺寸与原全景不一致'));
  await button('智能修复').click();
  await expect.poll(() => made().length).toBe(1);
  // The middle of the picture is green too: here the answer is taken whole, not just its poles.
  // Nothing is billed for it.
  expect([colorAt(await pictureOf(made()[0]), 0.5, 0.5), readCosts()]).toEqual(['g', []]);
  // The card of the first try has gone.
  expect(canvasNodes().length).toBe(3);
});

test('a repair tells how long it has taken, whatever it does next, and comes into the room that it shows', async () => {
  saveConfig('replicate', { apiKey: 'any' });
  const words: string[] = [];
  const unfollow = followNodeWork((work) => words.push(work.words));
  // The native function needs `performance` as its receiver, hence the `call` below.
  const { now } = performance;
  answers['replicate:lama-repair'] = async (order: PanoramaRequest) => {
    // The clock jumps by 65 seconds while the service works, so the step that follows has to count
    // from the start of the repair to show them.
    performance.now = () => now.call(performance) + 65_000;
    return job(order);
  };
  await openRepair();
  // Set after the dialog has opened, so a room remembered from the opening would be the wrong one.
  Object.assign(nodeById('hall') ?? {}, { vdRoom: '门厅' });
  await button('智能修复').click();
  await expect.poll(() => made().length).toBe(1);
  performance.now = now;
  unfollow();
  // The words start with the seconds. If none match, parsing gives NaN and the comparison fails.
  expect(Number.parseInt(words.find((each) => each.includes('回投极点')) ?? '', 10)).toBeGreaterThanOrEqual(65);
  expect(made()[0]?.vdRoom).toBe('门厅');
});

test('who leaves while a service works is asked first; what is cancelled leaves nothing', async () => {
  saveConfig('replicate', { apiKey: 'any' });
  const cancelled = vi.fn();
  // The service does not answer by itself: its promise settles only when the cancel request
  // arrives and rejects it.
  answers['replicate:lama-repair'] = () =>
    new Promise((_, reject) => cancelled.mockImplementation(() => reject(new Error('已取消'))));
  const { tell } = window.desktop;
  window.desktop.tell = (name) => name === 'request:cancel' && cancelled();
  await openRepair();
  await button('智能修复').click();
  await expect.element(page.getByText(/Replicate LaMa · 上传极点小块/)).toBeVisible();
  await button('关闭').click();
  // The repair dialog has a button of the same name, so the search is limited to the question,
  // which opened last.
  await page.getByRole('dialog').last().getByRole('button', { name: '取消', exact: true }).click();
  expect(cancelled).not.toHaveBeenCalled();
  await button('关闭').click();
  await button('取消修复并关闭').click();
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('已取消全景 AI 修复'));
  expect([made(), document.querySelector('.panorama-repair')]).toEqual([[], null]);
  window.desktop.tell = tell;
});

test('panoramas with an evened seam come one below the other; of other shapes, only the seam is repaired', async () => {
  // With an engine at hand, only the shape of the panorama can be what disables the button.
  saveConfig('replicate', { apiKey: 'any' });
  const card = await openRepair(1600, 798);
  await expect.element(page.getByText(/不是标准 2:1/)).toBeVisible();
  await expect.element(button('智能修复')).toBeDisabled();
  await button('保存接缝修复').click();
  await expect.poll(() => made().length).toBe(1);
  await openPanoramaRepair(card);
  await button('高级接缝融合').click();
  // The button gets this name once the advanced preview is ready, so the click waits for the
  // blend.
  await button('保存高级接缝修复').click();
  await expect.poll(() => made().length).toBe(2);
  const [first, second] = made();
  expect([first?.vdLabel, second?.vdLabel]).toEqual(['全景修复 · 快速接缝', '全景修复 · 高级接缝']);
  expect([first?.x(), first?.y()]).toEqual([card.x() + card.width() + 48, card.y()]);
  // The second result starts 40 below the end of the first, in the same column.
  expect([second?.x(), second?.y()]).toEqual([first?.x(), (first?.y() ?? 0) + (first?.height() ?? 0) + 40]);
  const edges = [...graphStore().edges.values()].filter(({ from }) => from === card.vdId);
  expect(edges.map(({ to, role }) => [to, role])).toEqual(made().map(({ vdId }) => [vdId, 'flow']));
});
