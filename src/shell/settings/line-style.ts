/*
 * Keeps the look of lines under one storage key; whatever is stored other than 'straight' reads as
 * 'bezier'.
 */
import { followersOf } from '../../contract/followers';
import { remember, remembered } from '../remember';

/** How the lines between nodes run. */
type LineStyle = 'bezier' | 'straight';

const STORED = 'vd_linestyle';
const followers = followersOf('the look of lines');

export function lineStyle(): LineStyle {
  return remembered(STORED) === 'straight' ? 'straight' : 'bezier';
}

export function setLineStyle(style: LineStyle): void {
  // Stored before the followers are told, so one that asks `lineStyle()` gets the new value.
  remember(STORED, style);
  followers.tell();
}

export const followLineStyle = followers.follow;
