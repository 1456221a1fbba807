/** `npm start`: installs what is missing, builds, and opens the application. */
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { onScreen } from './electron/screen.js';
import { asRoot, electronProgram } from './electron-program.js';
import { ensureChromium, ensurePackages, Missing } from './install.js';
import { build } from './run.js';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
try {
  ensurePackages();
  const withServices = process.env.SERVICES === '1';
  const electron = process.env.STAND_IN === '1' || withServices || !onScreen ? null : electronProgram();
  if (!electron) ensureChromium({ onScreen });
  const { passed, text } = await build();
  if (!passed) throw new Missing(`${text}\nThe build failed.`);
  if (withServices) await standForServices();
  open(electron);
} catch (failure) {
  if (!(failure instanceof Missing)) throw failure;
  console.error(failure.message);
  process.exitCode = 1;
}

/** Every AI service is one of this machine, and takes any key. */
async function standForServices() {
  const { startServices } = await import('./services/index.js');
  const { address } = await startServices();
  process.env.STAND_IN_WEB = address;
  console.log(`AI services of this machine answer for all others, at ${address}. Any text is a key.`);
}

/** @param {string | null} electron */
function open(electron) {
  const words = process.argv.slice(2);
  const standIn = ['--import', './dev/electron/hook.js', 'out/main/index.js', ...words];
  const inElectron = ['.', ...asRoot, ...words];
  if (electron) console.log('The application runs in Electron.');
  else if (onScreen) console.log('The application runs in Chromium, which stands in for Electron.');
  else console.log('The application runs headless in Chromium: there is no display. Ctrl+C ends it.');
  const child = spawn(electron ?? process.execPath, electron ? inElectron : standIn, { stdio: 'inherit' });
  // Ctrl+C reaches the application by itself; this process only must not end before it. On Windows, Electron has no console
  // that could tell it: its window is asked to close.
  const isDeaf = electron && process.platform === 'win32';
  process.on('SIGINT', () => isDeaf && spawn('taskkill', ['/pid', `${child.pid}`], { stdio: 'ignore' }));
  process.on('SIGTERM', () => child.kill('SIGTERM'));
  // A signal to `npm start` ends npm's shell only, which leaves this process behind.
  const shell = process.ppid;
  const watch = () => process.ppid !== shell && child.kill('SIGTERM');
  if (process.env.npm_lifecycle_event === 'start') setInterval(watch, 500).unref();
  child.on('exit', (code) => process.exit(code ?? 1));
}
