import { startQuickBar } from './quick-bar';
import { startRerollProgress } from './reroll-progress';
import { startResultControl } from './result-control';

/** What is done to single pictures all the time stands on the selected one. */
export function startPictureControls(): void {
  startQuickBar();
  startResultControl();
  startRerollProgress();
}
