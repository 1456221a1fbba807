/*
 * Keeps the button in step with the theme. A click only sets the theme; the follower then redraws
 * icon and labels, whoever made the change.
 */
import { svg } from './icons';
import { $ } from './page-elements';
import { currentTheme, followTheme, setTheme } from './theme';

/** The rail's button that switches between the dark and the light theme. */
export function startThemeButton(): void {
  const button = $('vd-theme-toggle');
  if (button) button.onclick = () => setTheme(currentTheme() === 'dark' ? 'light' : 'dark');
  followTheme(updateThemeRailButton);
  updateThemeRailButton();
}

export function updateThemeRailButton(): void {
  const button = $('vd-theme-toggle');
  if (!button) return;
  const dark = currentTheme() === 'dark';
  // Label and icon name what a click brings, while `ariaPressed` tells whether it is dark now.
  const label = dark ? '切换到浅色主题' : '切换到深色主题';
  button.innerHTML = svg(dark ? 'sun' : 'moon', 19);
  button.dataset.tip = label;
  button.title = label;
  button.ariaLabel = label;
  button.ariaPressed = String(dark);
}
