import { publish } from '../shell/publishing';
import { checkForUpdatesManually } from './manual-checks';

const OBJECTS = { VD_checkForUpdates: checkForUpdatesManually };

declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
}

export function publishUpdates(): void {
  publish(OBJECTS);
}
