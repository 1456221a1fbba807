import { existsSync, readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

const HOME_FOLDERS = { desktop: 'Desktop', documents: 'Documents', downloads: 'Downloads', pictures: 'Pictures' };

/** Where the platform keeps a kind of files, for an application of that name. */
/** @param {string} name @param {string} application @returns {string} */
export function platformPath(name, application) {
  const userData = join(appData(), application);
  const paths = {
    home: homedir(),
    appData: appData(),
    userData,
    sessionData: userData,
    logs: join(userData, 'logs'),
    crashDumps: join(userData, 'Crashpad'),
    temp: tmpdir(),
    exe: process.execPath,
    ...Object.fromEntries(Object.entries(HOME_FOLDERS).map(([kind, folder]) => [kind, join(homedir(), folder)])),
  };
  const path = /** @type {Record<string, string>} */ (paths)[name];
  if (path === undefined) throw new Error(`Failed to get '${name}' path`);
  return path;
}

/** The folder whose package.json describes the application that `start` belongs to. */
/** @param {string} start @returns {string} */
export function applicationFolder(start) {
  if (existsSync(join(start, 'package.json')) || dirname(start) === start) return start;
  return applicationFolder(dirname(start));
}

/** @param {string} folder @returns {{ name: string, productName?: string, version?: string }} */
export function applicationDescription(folder) {
  return JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
}

// Read each time: a test moves the user data of one process to a new folder again and again, on every platform.
function appData() {
  if (process.env.XDG_CONFIG_HOME) return process.env.XDG_CONFIG_HOME;
  if (process.platform === 'win32' && process.env.APPDATA) return process.env.APPDATA;
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  return join(homedir(), '.config');
}
