/*
 * Puts pictures on the canvas, selects them, and reads the island's buttons, place and visibility
 * from the page. After a selection the island is drawn in the next animation frame, so a direct
 * read of it comes after `nextFrame()`. A change of the view must move it at once: nothing is
 * awaited after `setView`.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import '../../../page/styles/index.css';
import { createImageNode, type ImageNode } from '../../kinds/image/image-node';
import { afterMutation } from '../../stage/after-mutation';
import { undo } from '../../stage/history/history';
import { selection } from '../../stage/selection';
import { wrap } from '../../stage/stage';
import { nextFrame } from '../../stage/test-canvas';
import { setView } from '../../stage/view/view';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { select, setSelection } from '../selection/selection';

await page.viewport(800, 600);
openTestNodes();
beforeEach(() => {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 1 });
});

async function picture(id: string, x = 300, y = 300): Promise<ImageNode> {
  const node = await createImageNode({ id, type: 'image', x, y, src: pictureURL(300, 200) }, pictureURL(300, 200));
  if (!node) throw new Error('no project');
  afterMutation();
  return node;
}

/**
 * The element stays in the page and drawing only toggles its class, so null means that nothing is
 * offered. An island hidden by `visibility` alone is still found here.
 */
const island = () => document.querySelector<HTMLElement>('#island:not(.hidden)');
const acts = () => [...(island()?.querySelectorAll('button') ?? [])].map((button) => button.ariaLabel);

test('the island offers what can be done with the selected pictures, and nothing for anything else', async () => {
  const [one, other] = [await picture('one'), await picture('other', 700)];
  expect(island()).toBeNull();
  select(one);
  await nextFrame();
  expect(acts()).toContain('定稿');
  setSelection([one, other]);
  await nextFrame();
  // No button is shown directly for two pictures; swapping them stands behind the last one.
  expect(acts()).toEqual(['更多']);
  await page.getByRole('button', { name: '更多' }).click();
  await page.getByRole('menuitem', { name: '交换参考顺序' }).click();
  expect(selection().map(({ vdId }) => vdId)).toEqual(['other', 'one']);
  select();
  await nextFrame();
  expect(island()).toBeNull();
});

test('a picture is made final and back, and undo knows it', async () => {
  const node = await picture('one');
  select(node);
  // Without `exact` the name would also match 取消定稿, which contains it.
  await page.getByRole('button', { name: '定稿', exact: true }).click();
  expect(node.vdStar).toBe(true);
  await page.getByRole('button', { name: '取消定稿' }).click();
  expect(node.vdStar).toBe(false);
  await undo();
  expect(node.vdStar).toBe(true);
  await nextFrame();
  expect(island()?.querySelector('[aria-pressed=true]')).not.toBeNull();
  expect(toasts()).toEqual(['已设为定稿', '已取消定稿', '已撤销']);
});

// The picture's top is at 300, so the island ends at 300 - 10 = 290. With the lower edge of its
// box at 708, the places below it are -400 + 708 + 10 = 318 and 708 * 0.05 + 10 = 45.4. At scale 3
// neither side has room, and the margin of 8 holds it.
test.each([
  ['above its picture', { x: 0, y: 0, scale: 1 }, (box: DOMRect) => expect(Math.round(box.bottom)).toBe(290)],
  ['there as large at any zoom', { x: 0, y: 0, scale: 0.5 }, (box: DOMRect) => expect(Math.round(box.height)).toBe(35)],
  ['below one at the upper edge', { x: 0, y: -400, scale: 1 }, (box: DOMRect) => expect(Math.round(box.top)).toBe(318)],
  ['on one that fills the view', { x: -900, y: -950, scale: 3 }, (box: DOMRect) => expect(box.top).toBe(8)],
  ['below a tiny picture there', { x: 0, y: 0, scale: 0.05 }, (box: DOMRect) => expect(Math.round(box.top)).toBe(45)],
  ['within the right edge', { x: 450, y: 0, scale: 1 }, (box: DOMRect) => expect(box.right).toBe(792)],
])('the island stands %s', async (_where, view, check) => {
  select(await picture('one'));
  await nextFrame();
  setView(view);
  check(island()?.getBoundingClientRect() ?? new DOMRect());
});

test('the island goes with pictures that are moved out of view, and comes back with any of them', async () => {
  setSelection([await picture('one'), await picture('other', 1500)]);
  await nextFrame();
  // Out of view the island keeps its class and only gets `visibility: hidden`, which
  // `checkVisibility` regards only with this option.
  const isShown = (x: number) => {
    setView({ x, y: 0, scale: 1 });
    return island()?.checkVisibility({ visibilityProperty: true });
  };
  // The left edges lie at 300 and 1500. At -1200 the second picture stands at 300 in the window,
  // and that is enough, though the island takes its place from the first.
  expect([0, 3000, -1200, -3000].map(isShown)).toEqual([true, false, true, false]);
});

test('the island never lies under the tool rail', async () => {
  const rail = Object.assign(document.createElement('div'), { id: 'vd-rail' });
  rail.style.cssText = 'position: absolute; inset: 100px auto 100px 12px; width: 48px';
  wrap().append(rail);
  // The free room is measured when the island is drawn and when the view settles, so the rail must
  // be there before. It ends at 12 + 48 = 60, and the margin of 8 follows.
  select(await picture('one'));
  await nextFrame();
  setView({ x: -600, y: 0, scale: 1 });
  expect(island()?.getBoundingClientRect().left).toBe(rail.getBoundingClientRect().right + 8);
  rail.remove();
});
