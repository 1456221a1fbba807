/*
 * Drives real node panels with mouse, touch and keyboard in a browser page, then reads the page,
 * the node list, the selection and the graph. One simple node kind, registered once, serves nearly
 * all tests, and the variable `lines` sets how tall its contents are. The tests share one page, so
 * each begins with a fresh project, an empty graph and the view at its origin. Changes reach
 * panels only in a later frame or after a timer, which is why the tests wait for a frame or poll
 * before they look.
 */
import { html } from 'lit-html';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../page/styles/index.css';
import type { Card } from '../../cards/card';
import { KIND_TRAITS } from '../../cards/kind-traits';
import { pointOf } from '../../cards/test-cards';
import { graphStore, newGraphStore } from '../../graph/open-graph';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { undo } from '../../stage/history/history';
import { registerNodeKind } from '../../stage/node-kinds';
import { nodeById, nodes } from '../../stage/node-list';
import { seenRect } from '../../stage/scene/hand';
import { selection } from '../../stage/selection';
import { mount, wrap } from '../../stage/stage';
import { nextFrame, putCard } from '../../stage/test-canvas';
import { dragByTouch, mouse } from '../../stage/test-mouse';
import { isWithin } from '../../stage/view/boxes';
import { seenWorld } from '../../stage/view/on-screen';
import { panelsWorld } from '../../stage/view/panels-world';
import { followView, rafSync, setView } from '../../stage/view/view';
import { hands } from '../../test-hands';
import { openFreshProject, openTestNodes, putNode } from '../../test-nodes';
import { select, setSelection } from '../selection/selection';
import { buildPanelNode } from './panel-node';

// Positions below count on this size: at scale 1, a panel at x 1000 starts beyond the right edge
// at 800 and its margin of 40.
await page.viewport(800, 600);
openTestNodes();

/** How many lines each panel has below its field. */
let lines = 1;

/** Stands in for a generator. */
registerNodeKind({
  ...KIND_TRAITS.generator,
  type: 'generator',
  // What `write` gives has no label, so a node built from such a record gets this one again, not
  // one set later.
  build: (record) => buildPanelNode(record, { vdLabel: '客厅' }),
  write: ({ vdId: id, vdType: type }) => ({ id, type }),
  panel: {
    class: () => 'generator-panel',
    // Tests press at points worked out from this: a panel at 100, 100 ends at 300, 360, and the
    // middle of its right side is 300, 230.
    size: () => ({ width: 200, height: 260 }),
    // Reads `lines` at the time of drawing. A new count shows only once the panel has been marked
    // as changed and a frame has passed.
    render: ({ vdLabel = '' }) => ({
      title: vdLabel,
      actions: html`<button>生成</button><select><option>甲</option><option>乙</option></select>`,
      body: html`<input class="field" />${Array.from({ length: lines }, (_, line) => html`<p>${line}</p>`)}`,
    }),
  },
});

// With the view at 0, 0 and scale 1, a node's x and y are also its panel's place on the page, so
// tests can use the same numbers for both.
beforeEach(() => {
  lines = 1;
  openFreshProject();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
});

/**
 * Building a node draws no panel yet. `afterMutation` has the panels looked at again, and the
 * frame awaited here draws them, so callers can reach into the panel at once.
 */
async function put(id: string, x: number, y: number): Promise<CanvasNode> {
  const node = buildPanelNode({ id, type: 'generator', x, y }, { vdLabel: '客厅' });
  afterMutation();
  await nextFrame();
  return node;
}

/**
 * In the order of the page, which is that in which panels were opened. A copy made by `copyPanels`
 * keeps the class and is found as well.
 */
const panels = () => [...document.querySelectorAll<HTMLElement>('.vd-node-panel')];
/**
 * Goes by the id, which `copyPanels` takes off its copies, so this finds the node's own panel even
 * during a drag.
 */
const headOf = (id: string) => document.querySelector(`#vd-node-panel-${id} .ni-head`);

/**
 * With several panels, the first match on the page is taken, so a test with more than one names
 * the panel in its selector.
 */
function inPanel<Part extends HTMLElement>(selector: string): Part {
  const found = panelsWorld().querySelector<Part>(selector);
  if (!found) throw new Error(`no ${selector}`);
  return found;
}

/** The middle of a panel's head, on the page. */
function grip(id: string): { x: number; y: number } {
  // Without such a head this gives 0, 0 and no error: a wrong id shows as a press in the corner of
  // the page.
  const { x, y, width, height } = headOf(id)?.getBoundingClientRect() ?? new DOMRect();
  return { x: x + width / 2, y: y + height / 2 };
}

test('a panel shows what has changed, and whoever types or reads in it notices nothing', async () => {
  // Enough lines to overflow the body; otherwise it could not be scrolled to 60 below.
  lines = 30;
  const node = await put('a', 100, 100);
  const field = inPanel<HTMLInputElement>('input');
  const body = inPanel('.ni-body');
  field.focus();
  field.value = '木地板';
  field.setSelectionRange(1, 2);
  body.scrollTop = 60;
  node.vdLabel = '<b>书房</b>';
  // One more line than before proves that the body has really been drawn again, not merely left
  // alone.
  lines = 31;
  afterMutation();
  await nextFrame();
  // The label must stand as text. Read as markup, its tags would be missing from the text content.
  expect(headOf('a')?.querySelector('b')?.textContent).toBe('<b>书房</b>');
  expect(body.querySelectorAll('p').length).toBe(31);
  expect([
    document.activeElement === field,
    field.value,
    field.selectionStart,
    field.selectionEnd,
    body.scrollTop,
  ]).toEqual([true, '木地板', 1, 2, 60]);
});

test('by its head a panel is dragged, with all that is selected', async () => {
  const node = await put('a', 100, 300);
  // The cards lie at y 0, clear of the panel at y 300, so the press at its head meets none of
  // them.
  const others = Array.from({ length: 20 }, (_, place) => putCard(`card ${place}`, place * 30, 0, 20, 20));
  afterMutation();
  setSelection([...others, node]);
  const from = grip('a');
  hands.drag(from, { x: from.x + 50, y: from.y - 40 });
  await nextFrame();
  expect(grip('a')).toEqual({ x: from.x + 50, y: from.y - 40 });
  expect(others.every((card, place) => card.x() === place * 30 + 50 && card.y() === -40)).toBe(true);
  await undo();
  await nextFrame();
  // The last card is back at 19 * 30 = 570, and all 21, the 20 cards and the panel's node, are
  // still selected.
  expect([grip('a'), others.at(-1)?.x(), selection().length]).toEqual([from, 570, 21]);
});

test('after a click with the mouse, the keys are the canvas’s again', async () => {
  await put('a', 100, 100);
  await page.getByRole('button', { name: '生成' }).click();
  expect(document.activeElement).toBe(document.body);
  // Pressed by the keyboard, the button keeps the focus: whoever works with keys would otherwise
  // lose their place.
  inPanel('.ni-head button').focus();
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(inPanel('.ni-head button'));
});

test('the keyboard leads into panels, also out of view, and back to the canvas', async () => {
  const [near, far] = [await put('near', 100, 100), await put('far', 5000, 100)];
  select(near);
  for (const control of ['input', 'select']) {
    inPanel(`#vd-node-panel-near ${control}`).focus();
    await userEvent.keyboard('{Escape}');
    expect([document.activeElement, selection()]).toEqual([document.body, [near]]);
  }
  // The field is the last stop in this panel, as ports have a tabIndex of -1. Tab can enter the
  // next panel although it is far off, because `leaveOutFarPanels` keeps the neighbours of the
  // panel in use; a hidden one could not take the focus.
  inPanel('#vd-node-panel-near input').focus();
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(inPanel('#vd-node-panel-far button'));
  expect(isWithin(seenRect(far), seenWorld())).toBe(true);

  // What stands behind a drawer cannot be seen, either.
  setView({ x: -5000, y: 0, scale: 1 });
  // The view set above puts the far panel at 0 to 200 on the page, wholly behind these 400 pixels.
  // Focus must bring it out to the right of them.
  const drawer = document.createElement('div');
  Object.assign(drawer, {
    className: 'canvas-drawer open',
    style: 'position: absolute; inset: 0 auto 0 0; width: 400px; z-index: 99',
  });
  wrap().append(drawer);
  inPanel('#vd-node-panel-far input').focus();
  expect(inPanel('#vd-node-panel-far input').getBoundingClientRect().x).toBeGreaterThan(400);
  drawer.remove();
});

test('what cannot be read is not pressed: from afar, a panel is selected, dragged and deleted wherever it is held', async () => {
  const node = await put('a', 100, 100);
  const [button, field] = [inPanel('.ni-head button'), inPanel('.field')];
  let pressed = 0;
  button.addEventListener('click', () => (pressed += 1));
  // Measures the part anew at each press, since the zoom and earlier drags move it. With `across`,
  // the press becomes a drag to the side.
  const press = async (part: HTMLElement, across = 0) => {
    const { x, y, width, height } = part.getBoundingClientRect();
    await mouse.press(x + width / 2, y + height / 2);
    if (across) await mouse.move(x + width / 2 + across, y + height / 2);
    await mouse.release(x + width / 2 + across, y + height / 2);
  };
  // At 0.4 the controls still work: the button counts a click and the field takes the focus. At
  // 0.3 below, the same presses go to the node.
  setView({ x: 0, y: 0, scale: 0.4 });
  await press(button);
  expect(pressed).toBe(1);
  await press(field);
  expect(document.activeElement).toBe(field);

  setView({ x: 0, y: 0, scale: 0.3 });
  for (const part of [button, field]) {
    // Clears the selection, so that the node found selected afterwards was chosen by this press.
    select();
    await press(part);
    expect([pressed, selection()]).toEqual([1, [node]]);
    await press(part, 30);
    // 30 pixels on the screen at scale 0.3 are 100 on the canvas, from 100 to 200.
    expect(node.x()).toBe(200);
    await userEvent.keyboard('{Control>}z{/Control}');
    await vi.waitFor(() => expect(node.x()).toBe(100));
  }
  // Of several selected ones, it is chosen alone.
  setSelection([node, await put('b', 900, 100)]);
  await press(button);
  expect(selection()).toEqual([node]);
  const { x, y } = field.getBoundingClientRect();
  // 60 pixels by touch at scale 0.3 are 200 on the canvas, so the node goes from 100 to 300.
  await dragByTouch([x + 5, y + 2], [x + 65, y + 2]);
  await vi.waitFor(() => expect(node.x()).toBe(300));
  button.focus();
  await userEvent.keyboard('{Enter}{Delete}');
  expect([pressed, node.visible()]).toEqual([1, false]);
});

test('with Alt, a copy is dragged off the panel', async () => {
  const node = await put('a', 100, 100);
  const from = grip('a');
  await mouse.withAlt(async () => {
    await mouse.press(from.x, from.y);
    await mouse.move(from.x + 200, from.y + 30);
    await nextFrame();
    // The panel itself stays at 100 while its copy is 200 farther right. The copy is in the list
    // because it has the same class.
    expect(panels().map((panel) => panel.getBoundingClientRect().x)).toEqual([100, 300]);
    // Over the panel that it was dragged off.
    await mouse.release(from.x + 80, from.y + 30);
  });
  // The copy lands where the mouse is released, 80 and 30 from the start, not at the 200 it had
  // reached on the way.
  await vi.waitFor(() =>
    expect(nodes.map(({ sceneNode }) => sceneNode.position())).toEqual([
      { x: 100, y: 100 },
      { x: 180, y: 130 },
    ]),
  );
  await nextFrame();
  expect([panels().length, selection().includes(node)]).toEqual([2, false]);
});

test('an edge is drawn from the port of one panel to that of another', async () => {
  await put('a', 100, 100);
  await put('b', 400, 100);
  // Just outside the right side of the first panel, which ends at x 300, and halfway down its
  // height: 100 + 260 / 2 = 230.
  await mouse.press(301, 230);
  await mouse.move(380, 240);
  await nextFrame();
  // Read before the release, while the port is still on offer: the mark goes to the panel that
  // could take the edge, not to the one it comes from.
  const [a, b] = panels().map((panel) => panel.classList.contains('drag-candidate'));
  await mouse.release(399, 230);
  await nextFrame();
  const marks = panels().map((panel) => panel.querySelectorAll('.connected').length);
  expect([
    a,
    b,
    graphStore()
      .serialize()
      .map(({ from, to }) => from + to),
    marks,
  ]).toEqual([false, true, ['ab'], [1, 1]]);
  // Space is for the canvas, not for the port.
  expect(document.activeElement).toBe(document.body);
});

test('a press on a panel is one on its node; deleted, it goes, and comes back with an undo', async () => {
  const [a, b] = [await put('a', 100, 100), await put('b', 350, 100)];
  const press = (id: string, held = {}) => hands.click(grip(id), held);
  press('a');
  expect(selection()).toEqual([a]);
  press('b', { ctrlKey: true });
  expect(selection()).toEqual([a, b]);
  // To work in one of several leaves the others selected.
  press('b');
  expect([selection(), panels().map((panel) => panel.classList.contains('selected-panel'))]).toEqual([
    [a, b],
    [true, true],
  ]);
  // A text field has the system's menu, a node the canvas's own.
  const rightClick = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
  // `dispatchEvent` gives false once a listener has prevented the default, so true means that the
  // system's menu may open.
  expect(inPanel('.field').dispatchEvent(rightClick)).toBe(true);
  select(a);
  hands.press('Delete');
  await nextFrame();
  expect(panels().map((panel) => panel.dataset.nodeId)).toEqual(['b']);
  await undo();
  await nextFrame();
  // The node's own card stays hidden after the undo, as `buildPanelNode` hides it; were it shown,
  // it would be seen along with the panel.
  expect([panels().length, nodeById('a')?.visible()]).toEqual([2, false]);
});

// The counts hold for a panel 260 high under the page's styles. Another size for this kind, or
// other row heights, can shift where one density gives way to the next.
test.each([
  [2, 'spacious'],
  [4, 'normal'],
  [5, 'compact'],
  [7, 'dense'],
])('with %i lines, the rows of a panel stand %s', async (count, density) => {
  // Set before the panel is made, as the density is fitted when a panel is drawn.
  lines = count;
  await put('a', 100, 100);
  expect(inPanel('.vd-node-panel').dataset.density).toBe(density);
});

test('while the view is panned, nothing changes but where the layer of all panels is', async () => {
  // The last panel stands at 99 * 5 = 495. Panned by 300 it starts at 795, still within the 800 of
  // the view, so none is left out on the way, which would change its style.
  for (let place = 0; place < 100; place += 1)
    buildPanelNode({ id: `${place}`, type: 'generator', x: place * 5, y: 90 }, {});
  afterMutation();
  await nextFrame();
  const changed = new Set<string>();
  // The set keeps one entry for each kind of change, however many moves there are. Added or
  // removed elements would show too, with null for the attribute.
  const changes = new MutationObserver((records) => {
    for (const { target, attributeName } of records) changed.add(`${target.nodeName} ${attributeName}`);
  });
  changes.observe(panelsWorld(), { attributes: true, childList: true, characterData: true, subtree: true });
  await mouse.press(100, 50, 'middle');
  for (let x = 100; x <= 400; x += 50) await mouse.move(x, 50);
  await mouse.release(400, 50);
  await nextFrame();
  // Disconnecting drops records not yet delivered; the frame awaited before it lets them arrive.
  changes.disconnect();
  expect([[...changed], panelsWorld().style.transform]).toEqual([
    ['DIV style'],
    'translate3d(300px, 0px, 0px) scale(1)',
  ]);
});

test('panels far from the view are left out, and are there as soon as a pan brings them in', async () => {
  await put('near', 100, 100);
  await put('between', 1500, 100);
  await put('far', 3000, 100);
  const shown = () => panels().map((panel) => isDrawn(panel));
  // False as well for a panel that has been opened but not filled, since it has no field yet.
  const isDrawn = (panel: HTMLElement) => !!panel.querySelector('.field')?.checkVisibility();
  expect(shown()).toEqual([true, false, false]);
  await mouse.press(700, 50, 'middle');
  // Moves the canvas 3000 to the left in one step, so the far panel stands at 0. The check follows
  // without waiting for a frame: the panel must be shown by the move itself, not by the release.
  await mouse.move(-2300, 50);
  expect(shown()).toEqual([false, false, true]);
  await mouse.release(-2300, 50);
});

test('a panel is there as soon as the window is large enough for it', async () => {
  await put('a', 1000, 100);
  // Waits until the view has come to rest, so that what shows the panel later can only be the new
  // width.
  const rest = new Promise((resolve) => followView('settled', resolve));
  setView({ x: 0, y: 0, scale: 1 });
  await rest;
  const isShown = () => inPanel('.field').checkVisibility();
  expect(isShown()).toBe(false);
  mount().style.width = '1300px';
  // The page is shared, so the width is put back even if the test fails.
  onTestFinished(() => {
    mount().style.width = '800px';
  });
  await vi.waitFor(() => expect(isShown()).toBe(true));
});

test('ports are as large on a panel that a pan brings in after a zoom as on one that was there', async () => {
  await put('near', 100, 100);
  await put('far', 3000, 100);
  setView({ x: 0, y: 0, scale: 2 });
  // Measured on the screen, so both the zoom and the port's own scale count.
  const heights = () => panels().map((panel) => panel.querySelector('.vdn-port')?.getBoundingClientRect().height);
  const [height] = heights();
  // At scale 2 the far panel stands at 6000 - 5800 = 200. It was left out during the zoom, so its
  // ports must be brought up to date as it returns.
  setView({ x: -5800, y: 0, scale: 2 });
  expect(heights()[1]).toBe(height);
});

test('from afar, something of the same size stands in for each list', async () => {
  await put('a', 100, 100);
  const list = inPanel('select');
  list.classList.add('field');
  // `offsetWidth` leaves transforms out, so the widths taken at scale 1 and at 0.2 can be
  // compared.
  const { offsetWidth: width } = list;
  setView({ x: 0, y: 0, scale: 0.2 });
  await expect.poll(() => list.checkVisibility()).toBe(false);
  expect(inPanel('.list-stand-in').offsetWidth).toBe(width);
  setView({ x: 0, y: 0, scale: 1 });
  await expect.poll(() => list.checkVisibility()).toBe(true);
  expect(document.querySelector('.list-stand-in')).toBeNull();
});

test('panels lie over one another as their cards do; to raise all changes nothing on the page', async () => {
  const [first, second, third] = [await put('a', 100, 100), await put('b', 150, 150), await put('c', 200, 200)];
  // The point 250, 300 lies within all three panels, so whichever is on top is the one found.
  const top = () => document.elementFromPoint(250, 300)?.closest<HTMLElement>('.vd-node-panel')?.dataset.nodeId;
  await vi.waitFor(() => expect(top()).toBe('c'));
  const levels = () => panels().map(({ style }) => style.zIndex);
  const before = levels();
  setSelection([first, second, third], true);
  rafSync();
  await nextFrame();
  expect([levels(), top()]).toEqual([before, 'c']);
  for (const [node, id] of [
    [first, 'a'],
    [second, 'b'],
  ] as const) {
    select(node);
    await vi.waitFor(() => expect(top()).toBe(id));
  }
});

test('the strip of keys gives way to a panel that would cut it off, and comes back', async () => {
  // Undefined if there is no strip, which is neither true nor false, so a missing strip fails the
  // test.
  const covered = () => document.querySelector('.key-hints')?.classList.contains('covered');
  await put('a', 300, 400);
  await vi.waitFor(() => expect(covered()).toBe(true));
  // The panel now reaches from 100 to 360 on the page, well above the lower edge at 600.
  setView({ x: 0, y: -300, scale: 1 });
  await vi.waitFor(() => expect(covered()).toBe(false));

  // The window becomes lower.
  const parts = [...document.querySelectorAll<HTMLElement>('#canvas-wrap, #canvas-mount')];
  // Down to the panel's lower end at 360, so the strip meets it although the panel has not moved.
  for (const part of parts) part.style.height = '360px';
  await vi.waitFor(() => expect(covered()).toBe(true));
  for (const part of parts) part.style.height = '600px';

  openFreshProject();
  await vi.waitFor(() => expect(covered()).toBe(false));
  // A picture that is being made has its place there.
  const coming = document.createElement('div');
  // At 300, 400, much where the panel stood before.
  coming.style.cssText = 'position: absolute; inset: 400px auto auto 300px; width: 300px; height: 200px';
  panelsWorld().append(coming);
  // Nothing watches for elements added to this layer, so the view is set to have the strip looked
  // after again.
  setView({ x: 0, y: 0, scale: 1 });
  await vi.waitFor(() => expect(covered()).toBe(true));
  coming.remove();
  // What stands on a selected picture goes without a movement.
  setSelection([]);
  await vi.waitFor(() => expect(covered()).toBe(false));

  // In a small window, the assistant reaches as far.
  document.querySelector('#canvas-wrap')?.append(coming);
  // It stands outside the layer whose children `clearHintsSoon` hands over, so it carries this
  // attribute instead.
  coming.dataset.takesRoom = '';
  setView({ x: 0, y: 10, scale: 1 });
  await vi.waitFor(() => expect(covered()).toBe(true));
  // The strip is beside it as long as a drawer is open.
  coming.style.width = '40px';
  // The drawer comes first because the strip is covered at this point: each step then has to
  // change the answer, to false and back to true.
  for (const rail of ['drawer', 'left']) {
    document.documentElement.dataset.rail = rail;
    await vi.waitFor(() => expect(covered()).toBe(rail !== 'drawer'));
  }
  coming.remove();

  // Of a card, it hides all but what can be pressed.
  setView({ x: 0, y: 0, scale: 1 });
  const note = await putNode({ id: 'note', type: 'note', x: 250, y: 400 });
  afterMutation();
  await vi.waitFor(() => expect(covered()).toBe(false));
  // Brings the control on the note to y 570, near the lower edge at 600. Before, only other parts
  // of the card lay under the strip, and it stayed.
  setView({ x: 0, y: 570 - pointOf(note as Card, '待办').y, scale: 1 });
  await vi.waitFor(() => expect(covered()).toBe(true));
});
