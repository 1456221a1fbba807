/**
 * `npm run package`: makes the installer in `dist/`, on Windows. Other systems get the application as a folder, to try it
 * out as it is when installed.
 */
import { spawnSync } from 'node:child_process';
import { electronProgram } from './electron-program.js';
import { ensurePackages, Missing, orSayWhatIsMissing } from './install.js';
import { build } from './run.js';

const PACKAGER = 'dev/packager';

await orSayWhatIsMissing(async () => {
  ensurePackages();
  ensurePackages(PACKAGER);
  const given = process.argv.slice(2);
  const hasOwnElectron = given.some((word) => word.startsWith('-c.electronDist='));
  if (!hasOwnElectron && !electronProgram()) throw new Missing('Without Electron there is nothing to package.');
  const { passed, text } = await build({ isAnew: true });
  if (!passed) throw new Missing(`${text}\nThe build failed.`);
  const words = ['--config', `${PACKAGER}/electron-builder.yml`, '--publish', 'never', ...given];
  const how = [`${PACKAGER}/node_modules/electron-builder/cli.js`, ...words];
  process.exitCode = spawnSync(process.execPath, how, { stdio: 'inherit' }).status ?? 1;
});
