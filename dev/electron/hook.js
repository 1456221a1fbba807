/** `node --import THIS out/main/index.js` runs the built application on the stand-in for Electron. */
import { register } from 'node:module';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { app } from './app.js';

register('./resolve.js', import.meta.url);
// Node.js runs the same module as its own main module, and reports there what fails in it.
app.run(process.argv[1] ?? '').catch(() => {});
// Whoever starts the application with a channel to it, as a test does, takes it along when ending.
process.once('disconnect', () => app.exit());
const standstill = monitorEventLoopDelay({ resolution: 2 });
process.on('message', (word) => {
  if (word === 'shut down') app.shutDown();
  if (word !== 'standstill') return;
  process.send?.({ standstill: standstill.max / 1e6 });
  standstill.enable();
  standstill.reset();
});
