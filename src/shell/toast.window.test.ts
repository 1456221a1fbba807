import { expect, test } from 'vitest';
import { toast } from './toast';

test('a toast shows its message as typed, markup included', () => {
  document.body.innerHTML = '<div id="toasts"></div>';
  toast('<b>已保存</b>');
  expect(document.getElementById('toasts')?.textContent).toBe('<b>已保存</b>');
});
