import { execFile } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { promisify } from 'node:util';
import { app } from './app.js';
import { onScreen } from './screen.js';

/**
 * The system's dialogs. `STAND_IN_DIALOGS` names a JSON file with the answers: an array, taken from the front, of a
 * list of paths, one path, a button's number, or null for "cancelled". Without it the question appears on the screen.
 * @satisfies {Partial<Electron.Dialog>}
 */
export const dialog = {
  /** @param {any[]} call */
  async showOpenDialog(...call) {
    const { properties = [], ...options } = /** @type {Electron.OpenDialogOptions} */ (call.at(-1) ?? {});
    const filePaths = await askForPaths(options, [
      ...(properties.includes('openDirectory') ? ['--directory'] : []),
      ...(properties.includes('multiSelections') ? ['--multiple', '--separator=\n'] : []),
    ]);
    goTo(properties.includes('openDirectory') ? filePaths[0] : filePaths[0] && dirname(filePaths[0]));
    return { canceled: filePaths.length === 0, filePaths };
  },

  /** @param {any[]} call */
  async showSaveDialog(...call) {
    const [filePath = ''] = await askForPaths(call.at(-1) ?? {}, ['--save', '--confirm-overwrite']);
    goTo(filePath && dirname(filePath));
    return { canceled: filePath === '', filePath };
  },

  /** @param {any[]} call */
  async showMessageBox(...call) {
    const {
      message,
      detail = '',
      buttons = ['OK'],
      cancelId = 0,
    } = /** @type {Electron.MessageBoxOptions} */ (call.at(-1));
    const answer = preparedAnswer();
    if (answer !== undefined) return { response: Number(answer ?? cancelId), checkboxChecked: false };
    const chosen = await onTheScreen([
      '--question',
      '--switch',
      '--no-markup',
      `--text=${message}\n\n${detail}`,
      ...buttons.map((button) => `--extra-button=${button}`),
    ]);
    const response = buttons.indexOf(chosen);
    return { response: response < 0 ? cancelId : response, checkboxChecked: false };
  },

  /** @param {string} title @param {string} content */
  showErrorBox(title, content) {
    console.error(`${title}\n${content}`);
  },
};

/** On Windows, the process then works in the folder that was chosen. @param {string} [folder] */
function goTo(folder) {
  if (folder && existsSync(folder)) process.chdir(folder);
}

/** @param {{ title?: string, defaultPath?: string, filters?: Electron.FileFilter[] }} options @param {string[]} kind */
async function askForPaths({ title, defaultPath, filters = [] }, kind) {
  const answer = preparedAnswer();
  if (answer !== undefined) return [answer ?? []].flat().map(String);
  const chosen = await onTheScreen([
    '--file-selection',
    ...kind,
    ...(title ? [`--title=${title}`] : []),
    ...(defaultPath ? [`--filename=${defaultPath}`] : []),
    ...filters.map(
      ({ name, extensions }) => `--file-filter=${name} | ${extensions.map((end) => `*.${end}`).join(' ')}`,
    ),
  ]);
  return chosen.split('\n').filter(Boolean);
}

/** Undefined when no answers are prepared; a dialog beyond the last prepared answer counts as cancelled. */
function preparedAnswer() {
  app.refuseBeforeReady('dialog');
  const path = process.env.STAND_IN_DIALOGS;
  if (!path) return undefined;
  const [answer = null, ...rest] = JSON.parse(readFileSync(path, 'utf8'));
  writeFileSync(path, JSON.stringify(rest));
  return answer;
}

/** What the user chose; empty when nothing, or when there is no screen to ask on. @param {string[]} question */
async function onTheScreen(question) {
  if (!onScreen) {
    console.warn('[stand-in] a dialog counts as cancelled: there is no screen, and STAND_IN_DIALOGS has no answer');
    return '';
  }
  try {
    return (await promisify(execFile)('zenity', question)).stdout.replace(/\n$/, '');
  } catch (failure) {
    const { code, stdout } = /** @type {{ code?: unknown, stdout?: string }} */ (failure);
    if (code === 'ENOENT') console.warn('[stand-in] a dialog counts as cancelled: zenity is not installed');
    return (stdout ?? '').replace(/\n$/, '');
  }
}
