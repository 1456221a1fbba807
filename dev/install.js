import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findChromium } from './chromium.js';

/** Stops the command with a message that says what to do. */
export class Missing extends Error {}

/** Runs a command that says what it lacks, and fails then. @param {() => Promise<unknown>} command */
export async function orSayWhatIsMissing(command) {
  process.chdir(fileURLToPath(new URL('..', import.meta.url)));
  try {
    await command();
  } catch (failure) {
    if (!(failure instanceof Missing)) throw failure;
    console.error(failure.message);
    process.exitCode = 1;
  }
}

/** Installs a folder's npm packages that are missing or have another version than its package-lock.json says. */
export function ensurePackages(folder = '.') {
  const installed = lockedVersions(join(folder, 'node_modules/.package-lock.json'));
  const wanted = lockedVersions(join(folder, 'package-lock.json'));
  if (Object.entries(wanted).every(([path, { version, optional }]) => optional || installed[path]?.version === version))
    return;
  console.log('Installing npm packages…');
  // npm's own script, as npm itself names it: Node.js does not start the command file that stands for it on Windows.
  const script = process.env.npm_execpath;
  const [npm, first] = script ? [process.execPath, [script]] : ['npm', []];
  const how = existsSync(join(folder, 'node_modules')) ? 'install' : 'ci';
  if (!run(npm, [...first, how, '--no-audit', '--no-fund', '--loglevel=error'], folder))
    throw new Missing('The npm packages could not be installed.');
}

/** Installs Chromium where there is none, with what a bare machine lacks to show the application in it. */
export function ensureChromium({ onScreen = false } = {}) {
  if (process.platform !== 'linux') {
    if (findChromium()) return;
    throw new Missing('Chromium is needed. Install it or Chrome, or name the program of another one in CHROMIUM.');
  }
  const packages = [
    ...(findChromium() ? [] : ['chromium']),
    ...(hasChineseFont() ? [] : ['fonts-noto-cjk']),
    ...(!onScreen || succeeds('zenity', ['--version']) ? [] : ['zenity']),
  ];
  if (packages.length === 0) return;
  const command = `apt-get install --yes --no-install-recommends ${packages.join(' ')}`;
  const isRoot = process.getuid?.() === 0;
  const mayInstall = isRoot || succeeds('sudo', ['-n', 'true']) || (process.stdin.isTTY && succeeds('sudo', ['-V']));
  if (succeeds('apt-get', ['--version']) && mayInstall) {
    console.log(`Installing ${packages.join(', ')}…`);
    const sudo = isRoot ? [] : ['sudo'];
    aptGet(sudo, ['update']);
    aptGet(sudo, command.split(' ').slice(1));
  }
  if (!findChromium()) throw new Missing(`Chromium is needed and could not be installed. Try: sudo ${command}`);
  if (!hasChineseFont()) console.warn('The system has no font for Chinese text (fonts-noto-cjk).');
}

/** @param {string[]} sudo @param {string[]} words */
function aptGet(sudo, words) {
  const [program = '', ...rest] = [...sudo, 'env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', '-qq', ...words];
  run(program, rest);
}

function hasChineseFont() {
  const { stdout } = spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' });
  return Boolean(stdout?.trim());
}

/** @param {string} path @returns {Record<string, { version: string, optional?: boolean }>} */
function lockedVersions(path) {
  if (!existsSync(path)) return {};
  const { '': _itself, ...packages } = JSON.parse(readFileSync(path, 'utf8')).packages;
  return packages;
}

// What a tool says is of interest only when it fails.
/** @param {string} program @param {string[]} words @param {string} [cwd] */
function run(program, words, cwd) {
  const { status, stdout, stderr, error } = spawnSync(program, words, {
    cwd,
    encoding: 'utf8',
    stdio: ['inherit', 'pipe', 'pipe'],
  });
  if (status !== 0) {
    const said = `${error?.message ?? ''}\n${stdout ?? ''}${stderr ?? ''}`;
    console.error(said.trim().split('\n').slice(-20).join('\n'));
  }
  return status === 0;
}

/** @param {string} program @param {string[]} words */
function succeeds(program, words) {
  return spawnSync(program, words, { stdio: 'ignore' }).status === 0;
}
