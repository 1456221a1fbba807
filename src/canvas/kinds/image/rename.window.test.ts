/*
 * Drives the rename editor with key presses and clicks, then checks the label, the name shown, the
 * undo depth and the toasts. Within each test the steps build on one another: later expectations
 * count on the name and history that earlier ones left.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { afterMutation } from '../../stage/after-mutation';
import { historyDepth, redo, undo } from '../../stage/history/history';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { createImageNode, pictureName } from './image-node';
import { renameNode } from './rename';

openTestNodes();

test('a picture gets another name, which undo takes back; blanks are none', async () => {
  openFreshProject();
  const node = await createImageNode({ id: 'photo', type: 'image', label: '参考图 1' }, pictureURL(6, 6));
  if (!node) throw new Error('no project');
  afterMutation();
  renameNode(node);
  await userEvent.keyboard(' 客厅 {Enter}');
  expect([node.vdLabel, document.querySelector('.note-edit'), toasts()]).toEqual(['客厅', null, ['已重命名']]);
  await undo();
  expect(node.vdLabel).toBe('参考图 1');
  await redo();
  expect(node.vdLabel).toBe('客厅');

  for (const [written, button] of [
    ['   ', '确定'],
    ['主卧', '取消'],
  ] as const) {
    renameNode(node);
    await userEvent.keyboard(written);
    await page.getByRole('button', { name: button }).click();
  }
  // Still the one step of the first renaming: three blanks trim to an empty name, which `save`
  // skips, and 取消 drops 主卧.
  expect([node.vdLabel, historyDepth().undo]).toEqual(['客厅', 1]);
});

test('a picture that goes by its file is renamed from that name on', async () => {
  openFreshProject();
  const record = { id: 'photo', type: 'image', label: '参考图 1', fileName: '001-客厅.jpg' };
  const node = await createImageNode(record, pictureURL(6, 6));
  if (!node) throw new Error('no project');
  afterMutation();
  renameNode(node);
  expect(document.querySelector<HTMLInputElement>('.note-edit input')?.value).toBe('001-客厅');
  await userEvent.keyboard('{Enter}');
  // Confirmed as it stood, 001-客厅 equals the name the editor began with, so the stored label stays
  // 参考图 1 and no step is recorded.
  expect([node.vdLabel, historyDepth().undo]).toEqual(['参考图 1', 0]);
  // Also when that is what others are called by themselves.
  renameNode(node);
  // For such a name `named` empties `vdFileName` too, as the file's name would otherwise go on
  // being shown. One undo has to bring both fields back.
  await userEvent.keyboard('参考图{Enter}');
  expect(pictureName(node)).toBe('参考图');
  await undo();
  expect(pictureName(node)).toBe('001-客厅');
});
