/**
 * `npm run dev`: as `npm start`, and every change of the sources is seen at once. The page takes new styles as it stands,
 * and loads again for anything else; the application starts again for a change of its main process.
 */
import { endTogether, launch, prepare, quit } from './application.js';
import { followBuilds } from './builds.js';
import { orSayWhatIsMissing } from './install.js';

/** @type {import('./application.js').ChildProcess | null} */
let application = null;
let startsAgain = false;

await orSayWhatIsMissing(async () => {
  const electron = await prepare();
  process.env.VD_NO_SPLASH = '1';
  endTogether(electron, () => application);
  await followBuilds((change) => {
    if (!application) start(electron);
    else if (change === 'application') {
      console.log('The application starts again.');
      startsAgain = true;
      quit(electron, application);
    } else {
      // One that is about to end no longer hears it.
      application.send(change, () => {});
    }
  });
});

/** @param {import('./application.js').Platform} electron */
function start(electron) {
  startsAgain = false;
  application = launch(electron, 'ipc');
  application.on('exit', (code) => {
    application = null;
    if (startsAgain) start(electron);
    else if (code === 0) process.exit();
    else
      console.log(`The application has ended with ${code}. It starts again when its code changes; Ctrl+C ends this.`);
  });
}
