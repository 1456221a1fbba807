import { spawn } from 'node:child_process';
import { onScreen } from './electron/screen.js';
import { asRoot, electronProgram } from './electron-program.js';
import { ensureChromium, ensurePackages } from './install.js';

/** What the application runs in: the path of Electron's program, or null for Chromium in its place. */
/** @typedef {string | null} Platform */
/** @typedef {import('node:child_process').ChildProcess} ChildProcess */

const HEADLESS = `The application runs headless in Chromium: there is no display. Ctrl+C ends it.
With VD_CDP_PORT=9222, Chrome shows it at chrome://inspect; from another computer after ssh -L 9222:localhost:9222 HOST.`;

/** Installs what is missing. @returns {Promise<Platform>} */
export async function prepare() {
  ensurePackages();
  const withServices = process.env.SERVICES === '1';
  const electron = process.env.STAND_IN === '1' || withServices || !onScreen ? null : electronProgram();
  if (!electron) ensureChromium({ onScreen });
  if (withServices) await standForServices();
  if (electron) console.log('The application runs in Electron.');
  else if (onScreen) console.log('The application runs in Chromium, which stands in for Electron.');
  else console.log(HEADLESS);
  return electron;
}

/** Every AI service is one of this machine, and takes any key. */
async function standForServices() {
  const { startServices } = await import('./services/index.js');
  const { address } = await startServices();
  process.env.STAND_IN_WEB = address;
  console.log(`AI services of this machine answer for all others, at ${address}. Any text is a key.`);
}

/**
 * Opens the built application with the words that this command was given; those for the debugger are for Node.js.
 * @param {Platform} electron @param {'ipc'[]} channel what else leads to it, beside the terminal
 */
export function launch(electron, ...channel) {
  const given = process.argv.slice(2);
  const inspect = given.filter((word) => word.startsWith('--inspect'));
  const words = given.filter((word) => !inspect.includes(word));
  const standIn = [...inspect, '--import', './dev/electron/hook.js', 'out/main/index.js', ...words];
  const inElectron = [...inspect, '.', ...asRoot, ...words];
  return spawn(electron ?? process.execPath, electron ? inElectron : standIn, {
    stdio: ['inherit', 'inherit', 'inherit', ...channel],
    // Stacks name the sources.
    env: { ...process.env, NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} --enable-source-maps` },
  });
}

/** Asks the application to end, as its user does. @param {Platform} electron @param {ChildProcess} application */
export function quit(electron, application) {
  // On Windows a signal ends a process at once: Electron's window is asked to close.
  if (electron && process.platform === 'win32') spawn('taskkill', ['/pid', `${application.pid}`], { stdio: 'ignore' });
  else application.kill('SIGTERM');
}

/**
 * Whatever ends this command ends the application first.
 * @param {Platform} electron @param {() => ChildProcess | null} running
 */
export function endTogether(electron, running) {
  // Ctrl+C reaches the application by itself, but for Electron on Windows, which has no console.
  const isDeaf = electron && process.platform === 'win32';
  process.on('SIGINT', () => end(isDeaf ? running() : null));
  process.on('SIGTERM', () => end(running()));
  // A signal to npm ends its shell only, which leaves this process behind.
  const shell = process.env.npm_lifecycle_event && process.ppid;
  const watch = setInterval(() => {
    if (!shell || process.ppid === shell) return;
    clearInterval(watch);
    end(running());
  }, 500).unref();

  /** @param {ChildProcess | null} untold */
  function end(untold) {
    if (!running()) process.exit();
    running()?.prependOnceListener('exit', (code) => process.exit(code ?? 1));
    if (untold) quit(electron, untold);
  }
}
