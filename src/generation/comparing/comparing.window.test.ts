/*
 * Runs the comparison through a real browser window: making the card, dragging its line, opening
 * it large, and losing or exchanging its pictures. Each test starts with a fresh project and goes
 * through the same commands, menus, keys and events as a user where it can. Pictures are read and
 * drawn asynchronously, so many expectations are polled. The viewer's state outlives a test, which
 * is why tests that open it also close it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { showAddNodeMenu } from '../../canvas/editing/connecting/add-node-menus';
import { setSelection } from '../../canvas/editing/selection/selection';
import { createGraphEdge, removeEdges } from '../../canvas/graph/edge-changes';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { undo } from '../../canvas/stage/history/history';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodes } from '../../canvas/stage/node-list';
import { type CardPicture, cardPictures, pictureTransform } from '../../canvas/stage/textures/card-pictures';
import { setView } from '../../canvas/stage/view/view';
import { hands } from '../../canvas/test-hands';
import { openFreshProject, openTestNodes, pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import { runCommand } from '../../shell/keys/commands';
import { part } from '../../shell/page-elements';
import { startVariants } from '../variants/start-variants';
import { isCompareNode } from './compare-node';
import { closeComparePanel } from './compare-viewer';
import { createCompareNode } from './create-compare';
import { startComparing } from './start-comparing';

const answers = openTestNodes();
// Stands in for the main process: the answer is the wanted state, which the full screen code then
// takes as the real one.
answers['window:set-fullscreen'] = (wanted: boolean) => wanted;
startComparing();
beforeEach(openFreshProject);

/**
 * The id serves as label too, so the names expected in messages and legends are the ids given
 * here.
 */
const put = (id: string, x: number, color: string) =>
  putNode({ id, type: 'image', x, ow: 600, oh: 400, src: pictureURL(600, 400, color), label: id });

// One long walk, in which later steps rely on the card and the selection of earlier ones.
test('two selected pictures are compared in one card, whose line can be dragged, and which opens large', async () => {
  const [before, after] = [await put('现状', 0, '#804020'), await put('方案', 700, '#204080')];
  setSelection([before, after], true);
  // Both halves of a double click.
  for (let press = 0; press < 2; press += 1) runCommand('compare');
  // The second message shows that the second command found the card of the first instead of making
  // another.
  await vi.waitFor(() => expect(toasts()).toEqual(['已生成对比节点：现状 → 方案', '已定位到已有对比节点']));
  const card = nodes.at(-1)?.sceneNode;
  if (!isCompareNode(card)) throw new Error('it is a comparison');
  // The card stands 50 to the right of the generated picture, whose box starts at 700 and is 612
  // wide. Its line starts in the middle.
  expect([card.x(), card.vdCompare.split]).toEqual([700 + 612 + 50, 0.5]);

  // Moves the card's left edge to the left edge of the view, so that the x of the pointer is the x
  // within the card. The card is 560 wide: the line is gripped at 280, which is 0.5, and let go at
  // 140, which is 0.25. The card itself must stay at 1362.
  setView({ x: -card.x(), y: 0, scale: 1 });
  hands.drag({ x: 280, y: 100 }, { x: 140, y: 100 });
  expect([card.vdCompare.split, card.x()]).toEqual([0.25, 1362]);
  expect(nodeKind('compare')?.write(card)).toMatchObject({ split: 0.25, refId: '现状', genId: '方案' });

  // The menu is the other way to a comparison, and has to find the same card: two pictures and one
  // card make 3 nodes.
  setSelection([before, after], true);
  showAddNodeMenu(0, 0, after, { x: 0, y: 0 });
  document.querySelector<HTMLElement>('[data-node="compare"]')?.click();
  expect([nodes.length, toasts().at(-1)]).toEqual([3, '已定位到已有对比节点']);

  nodeKind('compare')?.open?.(card);
  await vi.waitFor(() => expect(document.getElementById('compare-fullscreen')?.textContent).toBe('退出全屏'));
  expect(document.getElementById('compare-legend')?.textContent).toBe('左侧：现状 · 右侧：方案');
  const turn = (deltaY: number) =>
    part('compare-stage', HTMLElement).dispatchEvent(new WheelEvent('wheel', { deltaY }));
  const zoom = () => document.getElementById('compare-zoom-reset')?.textContent;
  // A notch of the wheel, which a touchpad sends as many small steps.
  for (let step = 0; step < 12; step += 1) turn(-10);
  expect(zoom()).toBe('112%');
  turn(-120);
  expect(zoom()).toBe('125%');
  // The arrow moves the line from 50 to 51, and the 0 resets the zoom without touching the line.
  await userEvent.keyboard('{ArrowRight}0');
  expect([zoom(), part('compare-range', HTMLInputElement).value]).toEqual(['100%', '51']);
  // The first Escape leaves full screen with the viewer still there, and the second one removes
  // it.
  await userEvent.keyboard('{Escape}');
  await vi.waitFor(() => expect(document.getElementById('compare-fullscreen')?.textContent).toBe('全屏'));
  await userEvent.keyboard('{Escape}');
  expect(document.getElementById('compare-mask')).toBeNull();

  // A single undo takes the card away, since dragging its line has not become a step of its own.
  await undo();
  expect(nodes).toHaveLength(2);
});

test('a result is called by its style, and is still compared when the other picture has been deleted', async () => {
  const before = await put('现状', 0, '#804020');
  startVariants();
  const results = [pictureURL(60, 40, '#204080')];
  const result = await putNode({ id: 'v', type: 'variant', x: 700, results, styleName: '侘寂' });
  const card = await createCompareNode(before, result);
  expect(toasts()).toEqual(['已生成对比节点：现状 → 侘寂']);
  setSelection([before]);
  // With its node gone, the reference can be shown only from the file that the card has kept.
  await userEvent.keyboard('{Delete}');
  if (card) nodeKind('compare')?.open?.(card);
  await expect
    .poll(() => document.querySelector<HTMLImageElement>('#compare-base img')?.src)
    .toBe(pictureURL(600, 400, '#804020'));
  expect(part('compare-mask', HTMLElement).style.getPropertyValue('--compare-pos')).toBe('50%');
  const line = part('compare-range', HTMLInputElement);
  line.value = '10';
  // The event makes the viewer take over the 10. Without it the position would still be 50, the
  // later reset to 50 would be no change for lit-html, and the slider would stay at 10.
  line.dispatchEvent(new InputEvent('input'));
  document.querySelector<HTMLElement>('.compare-tab')?.click();
  expect(line.value).toBe('50');
  // A viewer left open would make the next test's opening return at once.
  closeComparePanel();
});

test('a picture whose file is gone too says so on its side of the card', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const refSrc = 'content-gone.png';
  const card = await putNode({ id: 'c', type: 'compare', refSrc, genSrc: pictureURL(60, 40) });
  // The reference comes first and the generated picture second.
  const [gone, other] = cardPictures(card);
  await expect
    .poll(() => gone?.image())
    .toMatchObject({ src: expect.stringContaining('找不到图片文件，可能已被移动或删除') });
  await expect.poll(() => other?.image()).toMatchObject({ width: 60 });
});

test('a card keeps a picture as it was turned, also in another project, once its node has gone', async () => {
  const before = await put('现状', 0, '#804020');
  const card = await createCompareNode(before, await put('方案', 700, '#204080'));
  // The node is turned directly, so the change has to be announced before the node is deleted.
  before.rotation(90);
  afterMutation();
  setSelection([before]);
  await userEvent.keyboard('{Delete}');
  const record = card && nodeKind('compare')?.write(card);
  expect(record).toMatchObject({ refTurned: { rotation: 90, flipX: false, flipY: false } });
  expect(record).not.toHaveProperty('genTurned');
  // The copy gets its turn from the stored record alone, as the node of its reference no longer
  // exists.
  const copy = await putNode({ ...record, id: 'copy', type: 'compare' });
  const [shown] = cardPictures(copy);
  // Its left upper corner is seen on the right.
  const corner = () => shown && pictureTransform(shown)?.point({ x: 0, y: 0 });
  // The generated picture, 600 by 400, covers the card's 560 by 408 at 612 by 408. The turned
  // reference is fitted to the same 612, centred on 280, so its right edge lies at 280 + 306 =
  // 586.
  await expect.poll(() => Math.round(corner()?.x ?? 0)).toBe(586);
});

test('the reference stands on the left, and is cut to what the result shows of it', async () => {
  const before = await putNode({ id: 'r', type: 'image', ow: 600, oh: 300, src: pictureURL(600, 300, '#804020') });
  const after = await putNode({ id: 'g', type: 'image', ow: 400, oh: 400, src: pictureURL(400, 400, '#204080') });
  const card = await createCompareNode(before, after);
  const [reference, generated] = card ? cardPictures(card) : [];
  if (!card || !reference || !generated) throw new Error('there is a card with two pictures');
  // With the line in the middle of 560, the generated side is seen from 280 on.
  expect([reference.place.seen?.(), generated.place.seen?.()]).toMatchObject([{ x: 0 }, { x: 280 }]);
  // A chair in the middle third of the photograph's height is as high in both.
  const heightOf = (picture: CardPicture) =>
    Math.round(
      (pictureTransform(picture)?.point({ x: 0, y: 1 }).y ?? 0) -
        (pictureTransform(picture)?.point({ x: 0, y: 0 }).y ?? 0),
    );
  // The square result covers 560 by 408 at 560 by 560. The reference, twice as wide as high, has
  // to fill that same square and so is 560 high as well.
  await expect.poll(() => [heightOf(reference), heightOf(generated)]).toEqual([560, 560]);

  nodeKind('compare')?.open?.(card);
  const shown = (id: string) => document.querySelector<HTMLElement>(`#${id} img`);
  // Of a picture 600 wide and 300 high, a square shows the middle 300, which cuts 150 or 25% from
  // either side.
  await expect.poll(() => shown('compare-base')?.style.clipPath).toBe('inset(0% 25%)');
  await expect.poll(() => shown('compare-top')?.clientHeight).toBe(shown('compare-base')?.clientHeight);
  closeComparePanel();
});

test('a picture that is connected to a comparison is compared, until the line is taken away again', async () => {
  const [before, after] = [await put('现状', 0, '#804020'), await put('方案', 700, '#204080')];
  const card = await createCompareNode(before, after);
  const other = await put('另一方案', 1400, '#208040');
  if (!card) throw new Error('no comparison');
  // Port b is the generated side, and a would be the reference.
  createGraphEdge(other, card, 'flow', 'b');
  expect(card.vdCompare).toMatchObject({ refId: '现状', genId: '另一方案', genLabel: '另一方案' });
  // Cutting the line brings back what the side showed before, and undoing the cut brings back the
  // connected picture.
  removeEdges(({ to }) => to === card.vdId);
  expect(card.vdCompare).toMatchObject({ genId: '方案', genLabel: '方案' });
  await undo();
  expect(card.vdCompare.genId).toBe('另一方案');
});
