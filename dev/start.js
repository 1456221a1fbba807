/** `npm start`: installs what is missing, builds, and opens the application. */
import { endTogether, launch, prepare } from './application.js';
import { Missing, orSayWhatIsMissing } from './install.js';
import { build } from './run.js';

await orSayWhatIsMissing(async () => {
  const electron = await prepare();
  const { passed, text } = await build();
  if (!passed) throw new Missing(`${text}\nThe build failed.`);
  const application = launch(electron);
  endTogether(electron, () => application);
  application.on('exit', (code) => process.exit(code ?? 1));
});
