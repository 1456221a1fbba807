import { followersOf } from '../../contract/followers';

/** How the lines between nodes run. */
type LineStyle = 'bezier' | 'straight';

const STORED = 'vd_linestyle';
const followers = followersOf('the look of lines');

export function lineStyle(): LineStyle {
  return localStorage.getItem(STORED) === 'straight' ? 'straight' : 'bezier';
}

export function setLineStyle(style: LineStyle): void {
  localStorage.setItem(STORED, style);
  followers.tell();
}

export const followLineStyle = followers.follow;
