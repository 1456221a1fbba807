import { followersOf } from '../contract/followers';
import { remember } from './remember';

type Theme = 'dark' | 'light';

const STORED = 'vd_theme';
const followers = followersOf<[theme: Theme]>('the theme');

export function currentTheme(): Theme {
  return document.documentElement.dataset.theme === 'light' ? 'light' : 'dark';
}

/** Recolours the page, remembers the choice and tells everything that draws with the theme's colours. */
export function setTheme(theme: Theme): void {
  document.documentElement.dataset.theme = theme;
  // Where colours glide, dark parts would stand on a light page for a moment.
  for (const change of document.getAnimations()) if (change instanceof CSSTransition) change.finish();
  remember(STORED, theme);
  followers.tell(theme);
}

/** `run` is called after every change of the theme. */
export const followTheme = followers.follow;

/** The theme of the last run; dark at the very first start. */
export function restoreTheme(): void {
  setTheme(localStorage.getItem(STORED) === 'light' ? 'light' : 'dark');
}
