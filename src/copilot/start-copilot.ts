import { startLauncher } from './launcher/launcher';
import { startPanel } from './panel/panel';

/** Lets the user say in a sentence what is to be done on the canvas. */
export function startCopilot(): void {
  startPanel(startLauncher);
}
