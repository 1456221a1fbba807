import { layers } from '../stage/stage';
import { startCardControls } from './controls';
import { forgetLines } from './typesetting';

/** Lets the user read cards, and press what stands on them. */
export function startCards(): void {
  startCardControls();
  document.fonts.addEventListener('loadingdone', () => {
    forgetLines();
    layers().main.batchDraw();
  });
}
