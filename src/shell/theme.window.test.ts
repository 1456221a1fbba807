import { expect, test, vi } from 'vitest';
import { followTheme, restoreTheme, setTheme } from './theme';
import { startThemeButton } from './theme-button';

test('the first start is dark, and the button switches the theme for this and the next start', () => {
  localStorage.removeItem('vd_theme');
  document.body.innerHTML = '<button id="vd-theme-toggle"></button>';
  const button = document.querySelector('button') as HTMLButtonElement;
  const repaint = vi.fn();
  followTheme(repaint);

  restoreTheme();
  startThemeButton();
  expect(localStorage.getItem('vd_theme')).toBe('dark');
  expect([button.title, button.ariaPressed]).toEqual(['切换到浅色主题', 'true']);

  button.click();
  expect(document.documentElement.dataset.theme).toBe('light');
  expect([button.title, button.ariaPressed]).toEqual(['切换到深色主题', 'false']);
  expect(repaint).toHaveBeenLastCalledWith('light');

  document.documentElement.dataset.theme = 'dark';
  restoreTheme();
  expect(document.documentElement.dataset.theme).toBe('light');
  setTheme('dark');
});
