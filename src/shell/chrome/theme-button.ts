/*
 * Keeps the `theme` command in step with the current theme. Each change registers it anew under
 * the same id, with `isDark` fixed for its label, icon, state and target, while the rail button is
 * registered once.
 */
import { registerCommand } from '../keys/commands';
import { currentTheme, followTheme, setTheme } from '../theme';
import { registerRailButton } from './rail';

/** The rail's button that switches between the dark and the light theme. */
export function startThemeButton(): void {
  followTheme(updateThemeRailButton);
  updateThemeRailButton();
  registerRailButton({ command: 'theme', elementId: 'vd-theme-toggle', section: 'theme' });
}

function updateThemeRailButton(): void {
  const isDark = currentTheme() === 'dark';
  registerCommand({
    id: 'theme',
    label: isDark ? '切换到浅色主题' : '切换到深色主题',
    icon: isDark ? 'sun' : 'moon',
    isOn: () => isDark,
    run: () => setTheme(isDark ? 'light' : 'dark'),
  });
}
