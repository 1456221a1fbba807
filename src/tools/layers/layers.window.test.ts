/*
 * Runs `runLayerSeparation` from the dialog to the finished cards, against a service and a disk
 * that are played by test tools. Each test queues what the service will do in `engine.fates`,
 * starts the run without awaiting it, confirms the dialog, and only then awaits the outcome. The
 * tests cover the grid, undo, costs, and the retry of layers that were not stored, not fetched or
 * refused.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { isImageNode } from '../../canvas/kinds/image/image-node';
import { undo } from '../../canvas/stage/history/history';
import { tellOfSave } from '../../canvas/stage/into-project';
import { loadDataURLImage } from '../../canvas/stage/media/pictures';
import { canvasNodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { selection } from '../../canvas/stage/selection';
import { fastVisualNodeRect, isWithin } from '../../canvas/stage/view/boxes';
import { seenWorld } from '../../canvas/stage/view/on-screen';
import { pictureURL, putNode, storePicture, toasts } from '../../canvas/test-nodes';
import type { ServiceCall } from '../../contract/services';
import { isErrorNode } from '../../orders/failed/error-node';
import { readCosts } from '../../orders/log/generation-log';
import { retryErrorNode } from '../../orders/retrying/retry';
import { undoneResults } from '../../orders/undone/undone-results';
import { saveConfig } from '../../providers/engine-configs';
import { openTestTools } from '../test-tools';
import { runLayerSeparation } from './separate-layers';

const { answers, engine } = openTestTools();

// Tests replace the disk's answer and take away the key, so both are set anew. The costs are
// cleared because one test compares the whole list.
beforeEach(() => {
  answers['img:write'] = storePicture;
  localStorage.removeItem('vd_costs');
  saveConfig('volc', { apiKey: 'any', baseURL: 'https://layers.example/api/v3', model: '' });
});

/** A service that takes a picture apart into so many layers; one can lie where nobody can fetch it yet. */
function separates(count: number, late = -1): void {
  // Widths differ by place, 60, 61, 62 and so on, which tells the pictures apart. The late layer
  // gets an address in place of its data, and the layer at place 1 gets no name, to show the label
  // that is then made up.
  engine.fates.push(async () => {
    const pictures = Array.from({ length: count }, (_, place) => ({
      address: pictureURL(60 + place, 60),
      size: { w: 60 + place, h: 60 },
    }));
    const data = pictures.map(({ address, size: { w, h } }, place) => ({
      ...(place === late ? { url: 'https://layers.example/late.png' } : { b64_json: address }),
      size: `${w}x${h}`,
      ...(place !== 1 && { name: `家具 ${place}` }),
    }));
    return { ok: true, reply: { status: 200, type: 'application/json', text: JSON.stringify({ data }), pictures } };
  });
}

const room = () =>
  putNode({ id: '客厅', type: 'image', x: 0, y: 0, ow: 3000, oh: 1500, src: pictureURL(3000, 1500), label: '客厅' });
/**
 * The room is put on the canvas before any layer, so dropping the first image card leaves the
 * layers.
 */
const layers = () => canvasNodes().filter(isImageNode).slice(1);

/** Confirms what is to be separated. */
async function confirm(): Promise<void> {
  // The dialog opens some time after the run has started, hence the polling. The run cannot end
  // before this click, so awaiting it earlier would hang the test.
  const primary = () => document.querySelector<HTMLElement>('.dialog-card .primary');
  await expect.poll(primary).toBeTruthy();
  primary()?.click();
}

test('all layers of a picture come in rows of three, as one undo step; the service gets a picture of a fitting size', async () => {
  // Sixteen layers make five full rows of three and a last row of one.
  separates(16);
  const source = await room();
  const run = runLayerSeparation(source);
  await confirm();
  expect(await run).toMatchObject({ ending: 'made', failed: 0 });
  expect(layers().map(({ vdLabel }) => vdLabel)).toEqual([
    '背景',
    '图层 1',
    ...Array.from({ length: 14 }, (_, n) => `家具 ${n + 2}`),
  ]);
  expect(selection()).toEqual(layers());
  expect(layers().every((layer) => isWithin(fastVisualNodeRect(layer), seenWorld()))).toBe(true);
  const [first, second, third, fourth] = layers();
  if (!first || !second || !third || !fourth) throw new Error('there are more');
  // 36 is the gap of the grid: the second card starts that far from the right edge of the first,
  // the third stays in the same row, and the fourth is back at the left.
  expect([second.x() - first.x() - first.width(), third.y(), fourth.x()]).toEqual([36, first.y(), first.x()]);
  expect(fourth.y() - first.y() - first.height()).toBe(36);
  expect(readCosts().at(-1)).toMatchObject({ engine: 'volc', n: 16 });

  const { image, prompt } = (engine.calls[0] as ServiceCall).body as { image: string[]; prompt: string };
  // The room is 3000 by 1500; brought down to 2048 on the longer side it is 1024 high.
  const sent = await loadDataURLImage(image[0] ?? '');
  expect([prompt, sent.width, sent.height]).toEqual(['将以下内容进行拆分，自动分离主要元素', 2048, 1024]);
  // A single undo has to take away all sixteen cards and leave the room.
  await undo();
  // They were paid for, and can be put back whatever is done next.
  expect([canvasNodes(), undoneResults().length]).toEqual([[source], 16]);
});

test('a layer that no disk has taken yet waits on a card, and costs nothing more', async () => {
  separates(3);
  let written = 0;
  // Only the second write fails. The retry writes later than that, so it succeeds without another
  // call to the service.
  answers['img:write'] = (given: { dataURL: string }) =>
    ++written === 2 ? { ok: false, msg: '磁盘已满' } : storePicture(given);
  const run = runLayerSeparation(await room());
  await confirm();
  expect(await run).toMatchObject({ ending: 'made' });
  expect([layers().length, toasts().some((text) => text?.includes('磁盘已满'))]).toEqual([2, true]);
  const left = canvasNodes().find(isErrorNode);
  if (left) await retryErrorNode(left);
  expect([layers().length, canvasNodes().some(isErrorNode), engine.calls.length]).toEqual([3, false, 1]);
  expect(readCosts()).toMatchObject([{ engine: 'volc', n: 3 }]);
  const scope = projectScope();
  // The kept answer may go only once the project is saved, and it goes a little later, hence the
  // wait.
  if (scope) tellOfSave(scope);
  await vi.waitFor(() => expect(engine.kept.size).toBe(0));
});

test('a layer that comes late has its place between the others', async () => {
  separates(3, 1);
  answers['service:picture'] = () => ({ ok: false, msg: '生成图片下载失败：HTTP 404' });
  const run = runLayerSeparation(await room());
  await confirm();
  await run;
  const [first, third] = layers();
  if (!first || !third) throw new Error('there are two');
  // The missing middle layer keeps a place of the usual width, 816, with a gap of 36 on both
  // sides. Positions are rounded, so the comparison allows for a fraction.
  expect([layers().length, third.x() - first.x()]).toEqual([2, expect.closeTo(first.width() + 816 + 2 * 36, 0)]);
  answers['service:picture'] = () => ({ ok: true, picture: { address: pictureURL(61, 60), size: { w: 61, h: 60 } } });
  const card = canvasNodes().find(isErrorNode);
  if (card) await retryErrorNode(card);
  expect([layers().length, canvasNodes().some(isErrorNode), engine.calls.length]).toEqual([3, false, 1]);
});

test('what the service has refused is asked for again from its card, in the same words', async () => {
  const refuse = async () => ({
    ok: true as const,
    reply: { status: 402, type: 'application/json', text: '{"error":{"message":"余额不足"}}', pictures: [] },
  });
  engine.fates.push(refuse, refuse);
  const run = runLayerSeparation(await room());
  await confirm();
  expect(await run).toMatchObject({ ending: 'nothing' });
  // The count is taken after the first try, so that the retry must add exactly one call, however
  // many the refusal took.
  const asked = engine.calls.length;
  const left = canvasNodes().find(isErrorNode);
  // A refusal that is still queued would otherwise meet the retry before the new answer does.
  engine.fates.length = 0;
  separates(2);
  if (left) await retryErrorNode(left);
  expect([layers().length, canvasNodes().some(isErrorNode), engine.calls.length]).toEqual([2, false, asked + 1]);
});

test('without a key nobody is asked what to separate', async () => {
  saveConfig('volc', {});
  // There is no `confirm` here: the run ends before the dialog would open.
  expect(await runLayerSeparation(await room())).toMatchObject({ ending: 'refused' });
  expect([toasts().at(-1), canvasNodes().some(isErrorNode)]).toEqual([expect.stringContaining('API Key'), false]);
});
