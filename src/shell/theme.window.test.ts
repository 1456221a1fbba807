/*
 * Checks that a theme reaches the page, the button, the followers and the storage, and that a
 * failing storage stops none of the page's changes.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startRail } from './chrome/rail';
import { startThemeButton } from './chrome/theme-button';
import { followTheme, restoreTheme, setTheme } from './theme';

test('the first start is dark, and the button switches the theme for this and the next start', () => {
  localStorage.removeItem('vd_theme');
  document.body.innerHTML = '<div id="vd-rail"></div>';
  const repaint = vi.fn();
  followTheme(repaint);

  restoreTheme();
  startRail();
  startThemeButton();
  const button = document.getElementById('vd-theme-toggle') as HTMLButtonElement;
  expect(localStorage.getItem('vd_theme')).toBe('dark');
  expect([button.ariaLabel, button.ariaPressed]).toEqual(['切换到浅色主题', 'true']);

  button.click();
  expect(document.documentElement.dataset.theme).toBe('light');
  expect([button.ariaLabel, button.ariaPressed]).toEqual(['切换到深色主题', 'false']);
  expect(repaint).toHaveBeenLastCalledWith('light');

  // Sets the page back by hand without touching the storage, so the light theme below can only
  // come from the remembered choice.
  document.documentElement.dataset.theme = 'dark';
  restoreTheme();
  expect(document.documentElement.dataset.theme).toBe('light');
  // Page and storage are shared, so this leaves them dark for the next test.
  setTheme('dark');
});

test('where the storage is full, the whole page still changes its theme', () => {
  const repaint = vi.fn();
  followTheme(repaint);
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('exceeded the quota', 'QuotaExceededError');
  });
  onTestFinished(() => full.mockRestore());
  setTheme('light');
  // Followers are told after the storing, so an error let through there would leave them uncalled.
  expect(repaint).toHaveBeenCalledWith('light');
});
