/*
 * Runs the inpaint card and its editor in a browser window against a test engine. Functions put
 * into `engine.fates` decide how orders end, and `engine.calls` tells how many were sent. The
 * tests draw areas or set them, order by a button or through `runInlineInpaint`, and then look at
 * pixels, error nodes and what the card shows. Places are fractions from 0 to 1: colours are asked
 * for in the picture as it is seen, while ops that are set directly count in the file.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../page/styles/index.css';
import { clickOn, pointOf, textsOn } from '../../canvas/cards/test-cards';
import { duplicateSelection } from '../../canvas/editing/copies/duplicate';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect, graphStore } from '../../canvas/graph/open-graph';
import { undo } from '../../canvas/stage/history/history';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { cardPictures, pictureTransform } from '../../canvas/stage/textures/card-pictures';
import { setView } from '../../canvas/stage/view/view';
import { hands } from '../../canvas/test-hands';
import { putNode, toasts } from '../../canvas/test-nodes';
import type { NodeRecord } from '../../contract/canvas-state';
import { isErrorNode } from '../../orders/failed/error-node';
import { retryErrorNode } from '../../orders/retrying/retry';
import { refusal } from '../../orders/test-engine';
import { putBackResult } from '../../orders/undone/put-back';
import { undoneResults } from '../../orders/undone/undone-results';
import { openToolFromNode } from '../card/open-tool-from-node';
import { createToolNode } from '../create-tool';
import { storedEdit } from '../masked-edit/edit-recipe';
import { chart, makeBlue, pixelsOf } from '../masked-edit/test-pictures';
import { openTestTools, pointOnPicture } from '../test-tools';
import type { ToolNode } from '../tool-node';
import { sourceOf } from '../tool-source';
import { sameColourAround } from './editor/wand';
import { areasOf, type InpaintNode, isInpaintNode } from './inpaint-card';
import { runInlineInpaint } from './run-inpaint';

await page.viewport(1200, 800);
const { engine } = openTestTools();

/** A card on a picture that lies on its side in its file. */
async function card(): Promise<InpaintNode> {
  // The file is 300 by 400; turned by 90 degrees, it is seen as 400 by 300. A place (x, y) of the
  // file is seen at (1 - y, x).
  const src = await chart(300, 400);
  const room = await putNode({ id: 'room', type: 'image', x: -3000, y: 0, ow: 300, oh: 400, src, rotation: 90 });
  const made = createToolNode('inpaint', room, { at: { x: 0, y: 0 } });
  if (!isInpaintNode(made)) throw new Error('it repaints');
  setView({ x: 0, y: 0, scale: 1 });
  return made;
}

/**
 * The dialog is not there at once after the click, so this waits for its field before it fills it
 * in and confirms.
 */
async function say(words: string): Promise<void> {
  const field = await vi.waitUntil(() => document.querySelector<HTMLTextAreaElement>('.dialog-card textarea'));
  field.value = words;
  field.focus();
  hands.press('Enter');
}

/** Before that, a press can be the second half of a double click. */
const aMoment = () => new Promise((resolve) => setTimeout(resolve, 600));
/**
 * Results are told from other nodes by the beginning of their label.
 */
const results = () => canvasNodes().filter(({ vdLabel }) => vdLabel?.startsWith('局部重绘 · '));

/** Where a result is bluer than the picture was, at places of what is seen. */
async function blueAt(result: unknown, ...places: [x: number, y: number][]): Promise<boolean[]> {
  const pixel = await pixelsOf(result);
  return places.map(([x, y]) => pixel(x, y)[2] > 200);
}

test('what is drawn on a turned picture is repainted there, once, and can be tried again', async () => {
  const made = await card();
  clickOn(made, '生成重绘');
  expect(toasts().at(-1)).toBe('先在节点上框选或圈选要重绘的区域');
  // In the file, this lies below on the left; it is seen above, on the left.
  const draw = (left: number, right: number) => {
    // The pairs come out column by column; the order 0, 1, 3, 2 leads around the rectangle, where
    // 0, 1, 2, 3 would cross it.
    const points = [left, right].flatMap((x) => [0.6, 0.9].map((y) => ({ x, y })));
    made.vdInlineOps = [{ type: 'rect', points: [0, 1, 3, 2].flatMap((at) => points[at] ?? []), on: 'picture' }];
  };
  draw(0.1, 0.3);

  await aMoment();
  engine.fates.push(async () => refusal(400, 'content policy'));
  clickOn(made, '生成重绘');
  await say('换成绿植');
  await vi.waitFor(() => expect(canvasNodes().some(isErrorNode)).toBe(true));
  const failed = canvasNodes().find(isErrorNode);
  await vi.waitFor(() => expect(textsOn(made)).toContain('生成重绘'));
  await aMoment();
  // The card stands for what was asked for, and not for what is selected by now.
  draw(0.7, 0.9);
  // Mirrors the source after the request has failed. The pixels below show that the retry still
  // goes by the picture as it was.
  nodeById('room')?.scaleX(-1);
  engine.fates.push(makeBlue);
  // Not awaited yet, so that the card can be seen at work and its button pressed meanwhile.
  const again = failed && retryErrorNode(failed);
  await vi.waitFor(() => expect(textsOn(made)).toContain('取消重绘'));
  clickOn(made, '取消重绘');
  await again;
  // Cancelling on the card does not lose the order that is under way: its one result arrives and
  // the error node goes. The two calls are the refused one and the retry.
  expect([results().length, engine.calls.length, canvasNodes().some(isErrorNode)]).toEqual([1, 2, false]);

  const [result] = results();
  // Seen at (0.75, 0.8), this is (0.8, 0.25) in the file, and the expected red and green are these
  // two numbers.
  const [red, green] = (await pixelsOf(mediaNodeSource(result)))(0.75, 0.8);
  expect([red / 255, green / 255]).toEqual([expect.closeTo(0.8, 1), expect.closeTo(0.25, 1)]);
  // The first area, 0.1 to 0.3 by 0.6 to 0.9 in the file, is seen at 0.1 to 0.4 by 0.1 to 0.3,
  // which holds (0.25, 0.2). The last place lies in the area drawn after the failure, and must not
  // be blue.
  expect(await blueAt(mediaNodeSource(result), [0.25, 0.2], [0.75, 0.2], [0.25, 0.8])).toEqual([true, false, false]);
  const makers = () =>
    graphStore()
      .edgesFor(result?.vdId ?? '')
      .map(({ from }) => from);
  expect(makers()).toEqual([made.vdId]);
  // Undo takes the result away but leaves the drawn area on the card. Putting the result back also
  // restores its edge from the card.
  await undo();
  expect([results().length, made.vdInlineOps.length]).toEqual([0, 1]);
  const [undone] = undoneResults();
  if (undone) await putBackResult(undone);
  expect([results().length, makers()]).toEqual([1, [made.vdId]]);

  // Who asks for the same by the card's own button is not offered it once more; something else that has failed still is.
  engine.fates = [async () => refusal(400, 'content policy'), async () => refusal(400, 'content policy')];
  // The first two orders are refused. The third repeats the second and succeeds, which removes the
  // failure of those words and leaves the one about the carpet.
  for (const request of ['换成地毯', '换成书柜', '换成书柜']) await runInlineInpaint(made, request);
  const failures = () => canvasNodes().flatMap((node) => (isErrorNode(node) ? storedEdit(node.vdRecipe)?.prompt : []));
  expect(failures()).toEqual(['换成地毯']);
  // The same words for the next object are another request.
  draw(0.4, 0.6);
  await runInlineInpaint(made, '换成地毯');
  expect(failures()).toEqual(['换成地毯']);
  // Back on the area where the carpet had failed: only now are both the words and the place the
  // same, and the failure goes.
  draw(0.7, 0.9);
  await runInlineInpaint(made, '换成地毯');
  expect(failures()).toEqual([]);
});

test('beneath marks, the card shows the picture that is chosen there, and each keeps the areas that are drawn on it', async () => {
  for (const [place, id] of ['room', 'hall'].entries()) {
    const [ow, oh] = [400 + place, 300];
    await putNode({ id, type: 'image', x: -3000, y: 900 * place, ow, oh, src: await chart(ow, oh) });
  }
  const marks = createToolNode('mark', nodeById('room') ?? undefined, { at: { x: 0, y: 0 } });
  connect({ from: 'hall', to: marks.vdId, port: 'image' });
  const made = createToolNode('inpaint', marks, { at: { x: 500, y: 0 } });
  setView({ x: 0, y: 0, scale: 1 });
  // Waits until the card's pictures have a transform, as the places for the drag are worked out
  // from it.
  const draw = async (x: number, card = made) => {
    await expect.poll(() => cardPictures(card).every((picture) => pictureTransform(picture))).toBe(true);
    hands.drag(pointOnPicture(card, x, 0.2), pointOnPicture(card, x + 0.2, 0.4));
  };
  // The id of the picture that is shown, and the left edge of each area that counts for it.
  const shown = (card = made) =>
    isInpaintNode(card) && [sourceOf(card)?.vdId, areasOf(card).map(({ points }) => points?.[0]?.x.toFixed(1))];
  await draw(0.1);
  clickOn(marks, '机位 2');
  expect(shown()).toEqual(['hall', []]);
  // The area on 'room' does not count while 'hall' is shown, so there is nothing to repaint.
  if (isInpaintNode(made)) expect(await runInlineInpaint(made, '换成绿植')).toMatchObject({ ending: 'refused' });
  await draw(0.5);
  expect(shown()).toEqual(['hall', ['0.5']]);
  engine.fates.push(async () => refusal(400, 'content policy'));
  if (isInpaintNode(made)) await runInlineInpaint(made, '换成绿植');
  await aMoment();
  // The card shows 'room' again before the retry, which must still work on 'hall', where the order
  // had failed.
  clickOn(marks, '机位 1');
  expect(shown()).toEqual(['room', ['0.1']]);
  const failed = canvasNodes().find(isErrorNode);
  if (failed) await retryErrorNode(failed);
  expect(results()).toMatchObject([{ vdWorkedOnId: 'hall' }]);

  // So it was stored when a card had areas of one picture only.
  const record = { ...nodeKind('tool')?.write(made), id: 'earlier', x: 0, y: 400, drawnOn: 'hall' } as NodeRecord;
  // Without `of`, both ops fall to the picture named in `drawnOn`, which is 'hall'. The card shows
  // 'room', so none of them may appear, neither before nor after a stroke is drawn there.
  record.inlineOps = [record.inlineOps].flat().map((op) => ({ ...Object(op), of: undefined }));
  const earlier = (await putNode(record)) as ToolNode;
  expect(shown(earlier)).toEqual(['room', []]);
  await draw(0.7, earlier);
  expect(shown(earlier)).toEqual(['room', ['0.7']]);
  // Otherwise it would be selected and duplicated below together with the rest.
  deleteNodes(new Set(['earlier']));
  await aMoment();
  // Clears the areas of 'room' only; the one on 'hall' has to survive, as the copy shows.
  clickOn(made, '清空');
  expect(shown()).toEqual(['room', []]);
  clickOn(marks, '机位 2');
  setSelection(canvasNodes());
  await duplicateSelection();
  const copy = canvasNodes().filter(isInpaintNode).at(-1);
  // The copied card shows the copy of 'hall' under a new id. Its area is found only if the `of` in
  // it has been changed to that id as well.
  expect(copy && shown(copy)).toEqual([expect.not.stringContaining('hall'), ['0.5']]);
});

test('a card that is deleted before its order is sent buys nothing', async () => {
  const made = await card();
  const corners = [0.1, 0.3].flatMap((x) => [0.6, 0.9].map((y) => ({ x, y })));
  made.vdInlineOps = [{ type: 'rect', points: corners, on: 'picture' }];
  const asked = engine.calls.length;
  // Not awaited, so that the card is deleted while the run has begun but has sent nothing.
  const run = runInlineInpaint(made, '换成绿植');
  deleteNodes(new Set([made.vdId]));
  expect(await run).toMatchObject({ ending: 'nothing', message: '来源已删除，1 张没有下单' });
  expect(engine.calls.length).toBe(asked);
});

test('in the editor, the newest selection goes first, and everything else can be meant', async () => {
  const made = await card();
  openToolFromNode(made);
  const sheet = await vi.waitUntil(() => document.querySelector('.inpaint-selected'));
  // Finds a button of the editor by its exact words. Where none has them, nothing is pressed and
  // nothing fails here.
  const press = (name: string) =>
    [...document.querySelectorAll<HTMLElement>('.editor-shell button')]
      .find(({ textContent }) => textContent?.trim() === name)
      ?.click();
  const at = (x: number, y: number) => {
    const { left, top, width, height } = sheet.getBoundingClientRect();
    return { x: left + x * width, y: top + y * height };
  };
  press('生成');
  expect(toasts().at(-1)).toBe('请先框选、圈选或用魔术棒选择要重绘的区域');
  hands.drag(at(0.1, 0.1), at(0.4, 0.4));
  hands.drag(at(0.6, 0.6), at(0.9, 0.9));
  // Takes back the second rectangle. Inverting then means everything except the first, from 0.1 to
  // 0.4 both ways.
  press('撤销');
  press('反选');
  press('生成');
  expect(toasts().at(-1)).toBe('请填写要修改成什么');
  const field = document.querySelector<HTMLInputElement>('.inpaint-request');
  if (field) field.value = '换成夜景';
  // The editor takes the words from the input event; setting the value alone would leave its
  // request blank.
  field?.dispatchEvent(new Event('input'));
  engine.fates.push(makeBlue);
  press('生成');
  // A second press while the order is under way must not send another, hence the single call at
  // the end.
  press('重绘中…');
  await vi.waitFor(() => expect(results()).toHaveLength(1));
  await vi.waitFor(() => expect(document.querySelector('.editor-shell')).toBe(null));
  // Only the first place lies within the rectangle that was kept, so it alone stays as it was.
  expect(await blueAt(mediaNodeSource(results()[0]), [0.25, 0.25], [0.75, 0.75], [0.75, 0.2])).toEqual([
    false,
    true,
    true,
  ]);
  expect([engine.calls.length, pointOf(made, '生成重绘').x > 0]).toEqual([1, true]);
});

test('the wand takes what hangs together and has the colour, around corners', () => {
  // From the upper left, six a's hang together: three, one and two in the rows. The a on the right
  // in the third row touches them nowhere and counts alone.
  const picture = ['aaabb', 'bbabb', 'baaba', 'bbbbb'];
  const pixels = new ImageData(5, 4);
  for (const [at, letter] of [...picture.join('')].entries())
    pixels.data.set(letter === 'a' ? [10, 10, 10, 255] : [60, 60, 60, 255], 4 * at);
  const taken = (x: number, y: number, tolerance: number) => {
    const runs = sameColourAround(pixels, { x, y }, tolerance);
    let count = 0;
    for (let at = 0; at < runs.length; at += 2) count += Number(runs[at + 1]) - Number(runs[at]);
    return count;
  };
  // The letters differ by 50 in each colour, 7500 as a sum of squares. Tolerance 41 allows 3 *
  // 49.2 ** 2, about 7262, and 42 allows about 7620, so all 20 pixels are taken. The place (9, 9)
  // lies outside and gives no runs.
  expect([taken(0.5, 0.9, 0), taken(4, 2, 0), taken(0, 0, 41), taken(0, 0, 42), taken(9, 9, 100)]).toEqual([
    6, 1, 6, 20, 0,
  ]);
});
