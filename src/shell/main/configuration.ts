import { join } from 'node:path';
import { app } from 'electron';
import { applicationPath, readJSON } from '../../desktop/main/files';

const FILE = 'update-config.json';

/** What whoever distributes the application, or its user, has set for it. A package has it beside its program. */
export function readConfiguration(): Promise<unknown> {
  return readJSON(app.isPackaged ? join(app.getAppPath(), '..', '..', FILE) : applicationPath(FILE));
}
