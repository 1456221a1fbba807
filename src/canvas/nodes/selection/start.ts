/*
 * Starts the parts that make up selecting, and has the outlines redone when the theme calls back.
 */
import { followTheme } from '../../../shell/theme';
import { startGlow } from './glow';
import { startSelectionKeys } from './keys';
import { startMarquee } from './marquee';
import { updateSelStyles } from './outlines';
import { startPicking } from './picking';
import { startStatusLine } from './status-line';

/** Lets the user select, and shows what is selected. */
export function startSelection(): void {
  startPicking();
  startSelectionKeys();
  startMarquee();
  startGlow();
  startStatusLine();
  // Wrapped so that nothing handed to the callback is taken for `changed`: every node is restyled.
  followTheme(() => updateSelStyles());
}
