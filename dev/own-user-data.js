/** No test writes to the user data of whoever runs it: each file gets a folder of its own. */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import { removeFolder } from './remove-folder.js';

const folder = mkdtempSync(join(tmpdir(), 'user-data-'));
process.env.XDG_CONFIG_HOME = folder;
afterAll(() => removeFolder(folder));
