/*
 * Opens menus by mouse and keyboard in a browser window of 800 by 600 and reads them back from the
 * page. The tests register entries of their own for the canvas and for types of nodes, then check
 * which of them appear, in what order, and what choosing one does. Answers to the clipboard are
 * set by the test that needs them, while the project and the view start afresh before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../page/styles/index.css';
import { hideCtx, placeCtx } from '../../stage/menu/menu';
import { registerCanvasMenu, registerNodeMenu } from '../../stage/menu/menu-offers';
import { nodes } from '../../stage/node-list';
import { selection } from '../../stage/selection';
import { layers } from '../../stage/stage';
import { putCard } from '../../stage/test-canvas';
import { mouse } from '../../stage/test-mouse';
import { setView } from '../../stage/view/view';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { setSelection } from '../selection/selection';
import { deleteEntry, sourceEntry } from './common-entries';

await page.viewport(800, 600);
const answers = openTestNodes();
// An open menu belongs to the page, not to the project, so it is hidden separately. With the view
// at 0, 0 and a scale of 1, a point of the window has the same numbers on the canvas.
beforeEach(() => {
  hideCtx();
  openFreshProject();
  setView({ x: 0, y: 0, scale: 1 });
});

const menu = () => document.querySelector('#ctxmenu:not(.hidden)');
/**
 * A child without a label, such as the line between two sections, is read as a dash, so the
 * expected lists show where sections part.
 */
const labels = () => [...(menu()?.children ?? [])].map((each) => each.querySelector('.ctx-label')?.textContent ?? '—');
const chosen = () => document.activeElement?.querySelector('.ctx-label')?.textContent;

async function rightClick(x: number, y: number): Promise<void> {
  await mouse.press(x, y, 'right');
  await mouse.release(x, y);
}

test('a right click opens the menu of what is under the pointer, with what features have brought into it', async () => {
  const run = vi.fn();
  registerCanvasMenu((at) => [{ section: 'create', id: 'note', label: '新建 <b>卡片</b>', run: () => run(at) }]);
  registerNodeMenu(['card'], (node) => [deleteEntry(node, '删除这张卡'), sourceEntry(node)]);
  const [source, made, other] = [putCard('source'), putCard('made', 200), putCard('other', 0, 400)];
  made.vdSourceId = 'source';
  // Konva looks up what is under the pointer in a hit canvas that is drawn along with the layer.
  // Without this draw, the click could miss the new cards.
  layers().main.draw();

  await rightClick(600, 300);
  expect(labels().slice(0, 3)).toEqual(['导入图片…', '粘贴剪贴板图片', '—']);
  expect(labels()).toContain('新建 <b>卡片</b>');
  await page.getByRole('menuitem', { name: '卡片' }).click();
  expect(run).toHaveBeenCalledWith({ x: 600, y: 300 });
  expect(menu()).toBeNull();

  // Within several selected nodes they stay selected, but the menu is that of the one that was clicked.
  setSelection([source, made]);
  // The card starts at 200 and is 100 wide, so x = 250 hits it. Entries follow their sections, not
  // the order in which they were given: sourceEntry was given last and stands first.
  await rightClick(250, 50);
  expect(labels()).toEqual(['定位来源图', '—', '删除这张卡']);
  expect(selection()).toHaveLength(2);
  // This card is outside the selection, so it alone becomes selected. It has no vdSourceId, so the
  // entry for the source is left out, and the line with it.
  await rightClick(50, 450);
  expect(labels()).toEqual(['删除这张卡']);
  expect(selection()).toEqual([other]);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(other.getStage()).toBeNull();
  expect(toasts()).toEqual(['已删除（Ctrl+Z 可恢复）']);

  await mouse.withAlt(() => rightClick(250, 50));
  expect(menu()).toBeNull();
});

test('the menu stays in the canvas area, and goes with a press beside it or another size of the window', async () => {
  const entries = [{ id: 'note', label: '一', run() {} }];
  placeCtx(790, 590, entries);
  const { right, bottom } = menu()?.getBoundingClientRect() ?? new DOMRect();
  // From 790, 590 the menu would run out of the window, so it is moved back until it ends 8 px
  // before both edges: 800 - 8 = 792 and 600 - 8 = 592.
  expect([right, bottom]).toEqual([792, 592]);
  placeCtx(790, 590, Array.from({ length: 60 }, () => entries).flat());
  const { top, height } = menu()?.getBoundingClientRect() ?? new DOMRect();
  // Sixty entries are higher than the window, so the menu is limited to 600 - 2 * 8 = 584 px.
  expect([top, height]).toEqual([8, 584]);
  await mouse.press(100, 100);
  await mouse.release(100, 100);
  expect(menu()).toBeNull();

  placeCtx(790, 590, entries);
  await page.viewport(700, 500);
  await expect.poll(menu).toBeNull();
  // The next tests need the larger window again, as they click at fixed points.
  await page.viewport(800, 600);
});

test('the menu is used by keys alone', async () => {
  const runs: string[] = [];
  const entry = (label: string, isDisabled = false) => ({ id: label, label, isDisabled, run: () => runs.push(label) });
  registerNodeMenu(['keyed'], () => [
    { section: 'node', ...entry('重命名') },
    { section: 'next', ...entry('新建版式输出节点', true) },
    { section: 'next', ...entry('新建概念效果图节点') },
  ]);
  setSelection([putCard('card', 100, 100, 100, 100, 'keyed')]);
  await userEvent.keyboard('{Shift>}{F10}{/Shift}');
  expect(chosen()).toBe('重命名');
  // A letter moves the focus to the next entry that it matches, here one that begins with 新 (xin).
  // A disabled entry can be reached too, but Enter neither runs it nor closes the menu.
  await userEvent.keyboard('x');
  expect(chosen()).toBe('新建版式输出节点');
  await userEvent.keyboard('{Enter}');
  expect(runs).toEqual([]);
  await userEvent.keyboard('x{Enter}');
  expect(runs).toEqual(['新建概念效果图节点']);
  expect(menu()).toBeNull();

  await userEvent.keyboard('{ContextMenu}{Escape}');
  expect(menu()).toBeNull();
  // Only the menu has taken the key.
  expect(selection()).toHaveLength(1);
});

test('the picture on the clipboard comes to where the menu was opened', async () => {
  const dataURL = pictureURL(300, 200);
  answers['clipboard:read'] = () => ({ formats: ['image/png'], dataURL });
  await rightClick(500, 300);
  await page.getByRole('menuitem', { name: '粘贴剪贴板图片' }).click();
  await expect.poll(() => nodes.length).toBe(1);
  // The shadow is left out, as it could shift the middle that is compared with the clicked point.
  const { x = 0, y = 0, width = 0, height = 0 } = nodes[0]?.sceneNode.getClientRect({ skipShadow: true }) ?? {};
  expect([Math.round(x + width / 2), Math.round(y + height / 2)]).toEqual([500, 300]);

  answers['clipboard:read'] = () => ({ formats: ['text/plain'], dataURL: '' });
  await rightClick(50, 50);
  await page.getByRole('menuitem', { name: '粘贴剪贴板图片' }).click();
  await expect.poll(toasts).toContain('剪贴板里没有图片');
});
