/*
 * Runs the context menu without a real window: an event emitter plays the page, and the replaced
 * buildFromTemplate keeps the template for reading and hands out a menu whose popup is counted.
 */
import { EventEmitter } from 'node:events';
import { type BrowserWindow, Menu } from 'electron';
import { expect, test, vi } from 'vitest';
import { offerTextMenu } from './text-menu';

test('a text field offers what can be done with its text, and the rest of the page nothing', () => {
  const webContents = new EventEmitter();
  const window = { webContents } as unknown as BrowserWindow;
  const popup = vi.fn();
  const build = vi.spyOn(Menu, 'buildFromTemplate').mockReturnValue({ popup } as unknown as Menu);
  offerTextMenu(window);
  const editFlags = { canCut: false, canCopy: false, canPaste: true, canSelectAll: true };
  // Both events carry the same flags, so isEditable alone makes the difference.
  webContents.emit('context-menu', {}, { isEditable: false, editFlags });
  expect(popup).not.toHaveBeenCalled();
  webContents.emit('context-menu', {}, { isEditable: true, editFlags });
  expect(popup).toHaveBeenCalledExactlyOnceWith({ window });
  // The separator has no role and drops out, which leaves four of the five entries.
  const entries = build.mock.calls[0]?.[0].filter(({ role }) => role);
  expect(entries?.map(({ label, enabled }) => [label, enabled])).toEqual([
    ['剪切', false],
    ['复制', false],
    ['粘贴', true],
    ['全选', true],
  ]);
});
