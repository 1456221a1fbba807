import { spawnSync } from 'node:child_process';
import { createRequire } from 'node:module';
import { Missing } from './install.js';

/** Electron refuses to run as root in its sandbox. */
export const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : [];

const MIRROR = {
  ELECTRON_MIRROR: 'https://npmmirror.com/mirrors/electron/',
  ELECTRON_CUSTOM_DIR: '{{ version }}',
};

/**
 * The path of Electron's program, which its own script fetches where it is missing or not whole. Null on Linux when it
 * cannot be had or does not run: there, Chromium can stand in for it.
 */
export function electronProgram() {
  const why = fetchProgram() ? whyNot(programPath()) : 'it could not be fetched';
  if (!why) return programPath();
  if (process.platform !== 'linux') throw new Missing(`Electron cannot run: ${why}.`);
  console.log(`Electron cannot run here: ${why}.`);
  return null;
}

/** Fetches it where it is missing: from its makers, or else from a mirror in China. The package knows its checksum. */
function fetchProgram() {
  if (runInstall()) return true;
  if (process.env.ELECTRON_MIRROR) return false;
  console.log(`Trying ${MIRROR.ELECTRON_MIRROR}…`);
  return runInstall(MIRROR);
}

/** @param {NodeJS.ProcessEnv} [from] */
function runInstall(from) {
  const { npm_config_proxy: proxy, npm_config_https_proxy: secure = proxy } = process.env;
  const env = {
    // Otherwise it takes no notice of a proxy, neither of the system's nor of npm's.
    ELECTRON_GET_USE_PROXY: '1',
    ...(secure && { HTTPS_PROXY: secure }),
    ...process.env,
    ...from,
  };
  const unpack = process.platform === 'win32' ? ['--require', './dev/unpack-with-system.cjs'] : [];
  const words = [...unpack, 'node_modules/electron/install.js'];
  return spawnSync(process.execPath, words, { stdio: 'inherit', env }).status === 0;
}

/** Outside of Electron, the package is the path of the program. */
function programPath() {
  return String(createRequire(import.meta.url)('electron'));
}

/** @param {string} program */
function whyNot(program) {
  const { status, stderr, error } = spawnSync(program, ['--version', ...asRoot], { encoding: 'utf8' });
  return status === 0 ? '' : error?.message || stderr.trim() || `it ends with ${status}`;
}
