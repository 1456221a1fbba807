import { startGuide } from './guide/start-guide';
import { startQuickStart } from './quick-start/start-quick-start';
import { startAssets } from './start-assets';

/** Lets the user keep workflows, recipes and pictures for other projects, and shows newcomers around. */
export function startLibrary(): void {
  startAssets();
  startGuide();
  startQuickStart();
}
