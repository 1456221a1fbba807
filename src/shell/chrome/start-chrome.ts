import './chrome.css';
import { followCanvasAvatar } from './canvas-avatar';
import { startDrawers } from './drawers';
import { startRail } from './rail';
import { applyRailPosition, railPosition } from './rail-position';
import { startThemeButton } from './theme-button';
import { startUserMenu } from './user-menu';

/** Starts what floats over the canvas: the tool rail, the drawers, and the account's picture with its menu. */
export function startChrome(): void {
  startRail();
  startThemeButton();
  startUserMenu();
  startDrawers();
  applyRailPosition(railPosition());
  followCanvasAvatar();
}
