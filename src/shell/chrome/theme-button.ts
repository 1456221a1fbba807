import { currentTheme, followTheme, setTheme } from '../theme';
import { registerRailButton } from './rail';

/** The rail's button that switches between the dark and the light theme. */
export function startThemeButton(): void {
  followTheme(updateThemeRailButton);
  updateThemeRailButton();
}

export function updateThemeRailButton(): void {
  const dark = currentTheme() === 'dark';
  registerRailButton({
    id: 'theme',
    elementId: 'vd-theme-toggle',
    place: 50,
    tip: dark ? '切换到浅色主题' : '切换到深色主题',
    icon: dark ? 'sun' : 'moon',
    pressed: dark,
    run: () => setTheme(currentTheme() === 'dark' ? 'light' : 'dark'),
  });
}
