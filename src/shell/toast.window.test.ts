/*
 * Checks toasts in a real page; the stylesheet is needed because repeated ones stay in the
 * document.
 */
import { expect, test } from 'vitest';
import '../page/styles/index.css';
import { toast } from './toast';

test('a toast shows its message as typed, markup included', () => {
  document.body.innerHTML = '<div id="toasts"></div>';
  toast('<b>已保存</b>');
  expect(document.getElementById('toasts')?.textContent).toBe('<b>已保存</b>');
});

test('a message that comes again and again is seen once', () => {
  document.body.innerHTML = '<div id="toasts"></div>';
  for (const message of ['已撤销', '已撤销', '已撤销', '已重做', '已撤销']) toast(message);
  // The first two of the three equal messages are hidden; the last message follows a different one
  // and shows again.
  const seen = [...document.querySelectorAll('.toast')].filter((element) => element.checkVisibility());
  expect(seen.map(({ textContent }) => textContent)).toEqual(['已撤销', '已重做', '已撤销']);
});
