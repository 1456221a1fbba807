/*
 * Checks in a browser how panoramas are shown, on a card and in the viewer that fills the window.
 * A painted room has a different colour in each direction, so three samples across a view, in the
 * middle and near the left and right edges, tell where the user is looking. A wrapper around
 * getContext records the WebGL contexts and can refuse new ones, which lets the tests take
 * graphics away and give them back.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../page/styles/index.css';
import { clickOn, textsOn } from '../../canvas/cards/test-cards';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { colorAt } from '../../canvas/stage/media/test-photographs';
import { cardPictures, pictureTransform } from '../../canvas/stage/textures/card-pictures';
import { setView } from '../../canvas/stage/view/view';
import { hands } from '../../canvas/test-hands';
import { pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import { createToolNode } from '../create-tool';
import { openTestTools, pointOnPicture } from '../test-tools';
import type { ToolNode } from '../tool-node';
import { sourceOf } from '../tool-source';
import { openPanorama } from './viewer/open-panorama';

await page.viewport(1200, 800);
openTestTools();

/** All graphics contexts of the page, and whether it can have another one. */
const contexts: WebGL2RenderingContext[] = [];
let hasGraphics = true;
/**
 * Taken before the spy replaces it; the wrapper would otherwise call itself without end.
 */
const { getContext } = HTMLCanvasElement.prototype;
vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(function (this: HTMLCanvasElement, ...asked) {
  if (asked[0] === 'webgl2' && !hasGraphics) return null;
  const context = getContext.apply(this, asked as never);
  // Asking the same canvas twice would add its context twice, so the length counts successful
  // requests. The list is not emptied between tests.
  if (context instanceof WebGL2RenderingContext) contexts.push(context);
  return context;
} as typeof getContext);
/**
 * Acts on the newest context, the one in use by then.
 */
const loseContext = () => contexts.at(-1)?.getExtension('WEBGL_lose_context')?.loseContext();

beforeEach(() => {
  hasGraphics = true;
});

/** The room from its middle: green ahead, red on the right, blue on the left and behind, white above and below. */
function panorama(): string {
  // The full turn of 360° is 1200 pixels wide, so a pixel is 0.3° and the front lies at 600.
  // Green, from 470 to 730, reaches 39° to either side; red goes on to 1050, which is 135° to the
  // right. The white bands of 100 pixels cover the last 30° towards the top and the bottom.
  const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 600 });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('no canvas');
  for (const [color, x, y, width, height] of [
    ['#0000c0', 0, 0, 1200, 600],
    ['#00c000', 470, 0, 260, 600],
    ['#c00000', 730, 0, 320, 600],
    ['#ffffff', 0, 0, 1200, 100],
    ['#ffffff', 0, 500, 1200, 100],
  ] as const) {
    pen.fillStyle = color;
    // Later areas cover earlier ones: blue is the ground, and white comes last, across all walls.
    pen.fillRect(x, y, width, height);
  }
  return canvas.toDataURL();
}

async function lookAround(more: object = {}): Promise<ToolNode> {
  const record = { id: 'hall', type: 'image', x: -2000, y: 0, ow: 1200, oh: 600, src: panorama(), label: '大厅' };
  const card = createToolNode('panorama', await putNode({ ...record, ...more }), { at: { x: 0, y: 0 } });
  // Brings the corner of the card to the corner of the window at full size, so that the whole card
  // can be reached by the pointer.
  setView({ x: -card.x(), y: -card.y(), scale: 1 });
  await expect.poll(() => cardPictures(card).every((picture) => pictureTransform(picture))).toBe(true);
  return card;
}

/** What is seen in the middle of the card, and at its left and right edge. */
function seen(card: ToolNode): string {
  const [picture] = cardPictures(card);
  if (!picture) throw new Error('the card has no picture');
  // Drawn afresh at one pixel per unit, so changed fields show without a redraw being asked for.
  const drawn = card.toCanvas({ ...card.getAbsolutePosition(), ...card.size(), pixelRatio: 1 });
  const { x, y, width, height } = picture.place;
  // The place of the picture is given within the card, and colorAt takes fractions, hence the
  // division by the size of the card.
  const at = (across: number) => colorAt(drawn, (x + width * across) / card.width(), (y + height / 2) / card.height());
  return [0.5, 0.02, 0.98].map(at).join(' ');
}

test('the user looks around in a panorama from its middle, and back to the front', async () => {
  const card = await lookAround();
  expect(seen(card)).toBe('g b r');
  const middle = pointOnPicture(card, 0.5, 0.5);
  // What is pulled follows the hand: a turn to the left shows what lay on the left.
  hands.drag(middle, { x: middle.x + 1.2 / 0.006, y: middle.y });
  // The pull is 1.2 / 0.006 = 200 pixels to the right. Blue from the left comes to the middle, and
  // the green front moves to the right edge.
  expect(seen(card)).toBe('b b g');
  hands.drag(middle, { x: middle.x, y: middle.y + 2000 });
  // The middle alone is checked: what the edges show this far up depends on the width of the view.
  expect(seen(card).split(' ')[0]).toBe('white');
  clickOn(card, '回到正面');
  expect(seen(card)).toBe('g b r');

  const wheel = { clientX: middle.x, clientY: middle.y, deltaY: -100, bubbles: true, cancelable: true };
  for (let notch = 0; notch < 20; notch++) {
    document.elementFromPoint(middle.x, middle.y)?.dispatchEvent(new WheelEvent('wheel', wheel));
  }
  // Magnified so far that the green front fills the view from edge to edge.
  expect(seen(card)).toBe('g g g');
});

test('a panorama that was mirrored and turned on its head is seen so', async () => {
  const card = await lookAround({ rotation: 180 });
  // The right wall is now on the left.
  expect(seen(card)).toBe('g r b');
  const [source] = [card.getStage()?.findOne((node: { vdId?: string }) => node.vdId === 'hall')];
  // Half a turn and a mirroring across together leave the picture upside down with left and right
  // in their old places, so the colours are in the first order again.
  source?.scaleX(-1);
  afterMutation();
  expect(seen(card)).toBe('g b r');
});

test('all panoramas share one graphics context; one that is lost is made anew by the next drawing', async () => {
  const card = await lookAround();
  const other = createToolNode(
    'panorama',
    await putNode({ id: 'other', type: 'image', x: 0, y: 900, src: panorama() }),
  );
  expect(seen(card)).toBe('g b r');
  await expect.poll(() => cardPictures(other).every((picture) => pictureTransform(picture))).toBe(true);
  expect(seen(other)).toBe('g b r');
  // Still one after two cards and the tests before, as the list runs on through the file.
  expect(contexts).toHaveLength(1);
  loseContext();
  Object.assign(card, { vdPanoramaYaw: 1.2 });
  expect(seen(card)).toBe('b b g');
  expect(contexts).toHaveLength(2);
});

test('without a graphics context a panorama lies flat, until there is one', async () => {
  loseContext();
  hasGraphics = false;
  const card = await lookAround();
  Object.assign(card, { vdPanoramaYaw: 1 });
  // The flat picture follows the yaw too, so its middle is blue. It takes in more of the room than
  // the view from within, which has green at the right edge for the same yaw.
  expect(seen(card)).toBe('b b r');
  hasGraphics = true;
  expect(seen(card)).toBe('b b g');
});

const view = () => document.querySelector<HTMLCanvasElement>('.editor-stage canvas');
const seenLarge = () => {
  // Looked up at each call and empty without a canvas, so that polling goes on instead of failing.
  const canvas = view();
  return canvas ? [0.5, 0.02, 0.98].map((across) => colorAt(canvas, across, 0.5)).join(' ') : '';
};

test('a panorama that fills the window is turned and magnified by hand, wheel and keys, and gives its memory back', async () => {
  const card = await lookAround();
  await openPanorama(sourceOf(card) ?? null);
  expect(seenLarge()).toBe('g b r');
  const { x, y, width, height } = view()?.getBoundingClientRect() ?? new DOMRect();
  const middle = { x: x + width / 2, y: y + height / 2 };
  hands.drag(middle, { x: middle.x + 0.45 * width, y: middle.y });
  // The right edge is left open, as it depends on the shape of the window.
  await expect.poll(seenLarge).toMatch(/^b b/);
  // Nobody can look over their own head.
  for (let pull = 0; pull < 5; pull++) hands.drag(middle, { x: middle.x, y: middle.y + 0.4 * height });
  await expect.poll(seenLarge).toMatch(/^white/);
  hands.press('0');
  await expect.poll(seenLarge).toBe('g b r');
  for (let step = 0; step < 8; step++) hands.press('ArrowRight');
  await expect.poll(seenLarge).toMatch(/^r/);

  hands.press('0');
  const wheel = new WheelEvent('wheel', { deltaY: -120, bubbles: true, cancelable: true });
  // The same event can be sent again once its dispatch has ended.
  for (let notch = 0; notch < 14; notch++) view()?.dispatchEvent(wheel);
  await expect.poll(seenLarge).toBe('g g g');

  loseContext();
  const stage = view()?.parentElement;
  if (stage) stage.style.maxWidth = '300px';
  // A stage of 300 pixels may have a canvas of 600 where the screen has two pixels to one.
  await expect.poll(() => view()?.width).toBeLessThanOrEqual(600);
  // Direction and magnification outlast both the lost context and the new size.
  expect(seenLarge()).toBe('g g g');
  document.querySelector('.editor-shell')?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  await expect.poll(() => document.querySelector('.editor-shell')).toBeNull();
  // The viewer was given the source and not the card, so turning there has left the view on the
  // card at the front.
  expect(seen(card)).toBe('g b r');
});

test('what is no whole panorama is shown with a hint; where nothing can be shown, the user learns why', async () => {
  const hall = await putNode({ id: 'wide', type: 'image', x: 0, y: 0, ow: 300, oh: 100, src: pictureURL(300, 100) });
  await openPanorama(hall);
  expect(document.querySelector('.editor-shell')?.textContent).toContain('这张图不是标准 2:1 全景比例');
  document.querySelector<HTMLElement>('.editor-shell [title="关闭"]')?.click();
  await openPanorama(null);
  // The context at hand has to go as well, or the viewer could still draw with it.
  loseContext();
  hasGraphics = false;
  await openPanorama(hall);
  // Two messages for three openings: the 3:1 picture was shown with its hint in the viewer, not as
  // a message.
  expect(toasts()).toEqual(['请先选中一张全景图片', expect.stringContaining('全景查看器初始化失败')]);
  expect(document.querySelector('.editor-shell')).toBeNull();
});

test('a card without a panorama says where one comes from, and offers nothing', async () => {
  // Put as a bare node with no edge to a picture, so it has no source.
  const card = await putNode({ id: 'empty', type: 'tool', toolKind: 'panorama', x: 0, y: 0 });
  expect(textsOn(card as ToolNode)).toContain('连接全景图后在此预览');
  // The button is drawn but off, so a click on it must neither fail nor open the repair.
  expect(() => clickOn(card as ToolNode, '修复全景')).not.toThrow();
  expect(document.querySelector('.panorama-repair')).toBeNull();
});
