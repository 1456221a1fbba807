/*
 * Walks through the quick start in a browser page and reads its progress from the heading of the
 * card. The first test builds up a canvas step by step and then takes nodes away again, so that
 * the card has to follow what is there and not a counter. The second checks when the card is
 * hidden, absent or still there. Both share the module's state, which outlasts a test, so the
 * setup pauses it and opens a project first.
 */
import { html } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../page/styles/index.css';
import { discardNodes } from '../../canvas/editing/history/detached';
import { buildImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { canvasNodes } from '../../canvas/stage/node-list';
import { changeProject } from '../../canvas/stage/project-scope';
import { openTestNodes } from '../../canvas/test-nodes';
import { GUIDE_PROJECT } from '../../contract/projects';
import { isGeneratorNode } from '../../generation/generator/generator-node';
import { startGeneration } from '../../generation/start-generation';
import { button, openPanelProject } from '../../generation/test-panels';
import { buildErrorNode } from '../../orders/failed/error-kind';
import { openDialog } from '../../shell/dialogs';
import { enterPhase } from '../../storage/canvas/canvas-phase';
import { getState, pause, reset, resume, start } from './quick-start';

await page.viewport(1280, 720);
openTestNodes();
startGeneration();

const card = () => document.querySelector<HTMLElement>('#vd-quickstart .qs-card');
const title = () => card()?.querySelector('h3')?.textContent;
const press = (name: string) => button(name).click();
const remove = (ids: string[]) => {
  discardNodes(new Set(ids));
  afterMutation();
};

beforeEach(async () => {
  pause();
  openPanelProject();
  enterPhase({ is: 'open' });
});

test('it goes back to what is missing, and what has been made is brought and not bought once more', async () => {
  start();
  await press('去导入图片');
  // The node is put on the canvas directly, so no file has to be chosen. The card's new heading is
  // awaited, as it need not be there when `afterMutation` returns.
  buildImageNode({ id: 'room', type: 'image', x: 0, y: 0 }, placeholderPicture());
  afterMutation();
  await vi.waitFor(() => expect(title()).toBe('把结构图接入生成节点'));
  await press('创建生成节点');
  await vi.waitFor(() => expect(title()).toBe('确认模型和出图数量'));
  const [generator] = canvasNodes().filter(isGeneratorNode);
  if (!generator) throw new Error('there is no generator');
  expect(generator.vdParams.batch).toBe(1);
  await press('设置好了');
  await vi.waitFor(() => expect(title()).toBe('参考设置可以稍后再加'));
  await press('继续生成');
  await vi.waitFor(() => expect(title()).toBe('生成第一张效果图'));

  // An error node that names the generator as its source and carries an order takes the place of a
  // failed paid run. The card must then say that nothing is charged twice.
  buildErrorNode({ id: 'left', type: 'error', x: 1200, y: 0, w: 400, h: 300, source: generator.vdId, order: 'paid' });
  await vi.waitFor(() => expect(card()?.textContent).toContain('不会重复计费'));
  await press('开始生成');
  // The generator's own button would ask for a key here.
  expect(document.querySelector('.dialog-card')).toBeNull();

  // Without the generator the picture still stands, so the card goes back to connecting it; once
  // the rest is gone too, it goes back to the import.
  remove([generator.vdId]);
  await vi.waitFor(() => expect(title()).toBe('把结构图接入生成节点'));
  remove(canvasNodes().map(({ vdId }) => vdId));
  await vi.waitFor(() => expect(title()).toBe('导入一张空间结构图'));
});

test('it gives way to dialogs, and shows itself neither in the guide nor while a project is being read', async () => {
  start();
  expect(card()?.checkVisibility()).toBe(true);
  const dialog = openDialog({ content: html``, onEscape: () => dialog.close() });
  expect(card()?.checkVisibility()).toBe(false);
  // Escape has to reach the dialog alone: the status stays `active`, so the key has not put off
  // the quick start as well.
  await userEvent.keyboard('{Escape}');
  expect([card()?.checkVisibility(), getState().status]).toEqual([true, 'active']);

  changeProject({ id: GUIDE_PROJECT, name: '说明书', path: '/guide', createdAt: 1, lastOpened: 1 });
  await vi.waitFor(() => expect(card()).toBeNull());
  resume();
  expect(card()).toBeNull();

  openPanelProject();
  enterPhase({ is: 'loading', since: 0 });
  reset();
  // An absence can't be awaited with `waitFor`, which would pass at the first look. So 1.1 seconds
  // go by before the card is looked for.
  await new Promise((shown) => setTimeout(shown, 1100));
  expect([card(), getState().status]).toEqual([null, 'new']);
});
