import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';

const paths = new Map();
const appData = () => process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config');

export const app = {
  isPackaged: false,
  getName: () => 'virda-studio',
  getVersion: () => '0.1.0',
  getAppPath: () => process.cwd(),
  getPath: (name) =>
    paths.get(name) ?? { appData: appData(), userData: join(appData(), 'virda-studio'), temp: tmpdir() }[name],
  setPath: (name, path) => paths.set(name, path),
};
export const ipcMain = { handle() {}, on() {} };
export const protocol = { registerSchemesAsPrivileged() {}, handle() {} };
