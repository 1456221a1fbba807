import { relative } from 'node:path';
import { misplacedImports } from './floors.js';
import { runTool } from './run.js';
import { unhandledRequests } from './unhandled.js';
import { unusedExports } from './unused.js';

/** @typedef {{ passed: boolean, text: string }} Result */

/** What can be checked without a build. Each says what is wrong, with file and line. */
export const CHECKS = {
  'types of the main process': () => types('main'),
  'types of the window': () => types('window'),
  'types of the tools': () => types('dev'),
  'types of the tests': () => types('tests'),
  'lint and format': lint,
  'imports between the folders': async () => found(misplacedImports()),
  'requests that nobody handles': async () => found(unhandledRequests()),
  'exports that nobody takes': async () => found(unusedExports()),
};

/** @param {string[]} faults @returns {Result} */
function found(faults) {
  return { passed: faults.length === 0, text: faults.join('\n') };
}

/** @param {string} project @returns {Promise<Result>} */
async function types(project) {
  // What has not changed since the last time is not checked again.
  const how = ['--incremental', '--tsBuildInfoFile', `out/types/${project}.json`];
  const { passed, text } = await runTool('typescript/bin/tsc', '-p', `tsconfig.${project}.json`, ...how);
  return { passed, text: text.replace(/^(\S+)\((\d+),(\d+)\): error /gm, '$1:$2:$3 ') };
}

/** @returns {Promise<Result>} */
async function lint() {
  const how = ['--error-on-warnings', '--max-diagnostics=none', '--reporter=github'];
  const { passed, text } = await runTool('@biomejs/biome/bin/biome', 'check', ...how);
  const found = [...text.matchAll(/^::\w+ title=([^,]*),file=([^,]*),line=(\d+),.*?,col=(\d+),.*?::(.*)$/gm)];
  const faults = found.map(([, rule, file = '', line, column, message]) => {
    const place = relative('', file);
    return rule === 'format'
      ? `${place}:1 format: npx biome check --write`
      : `${place}:${line}:${column} ${rule}: ${message}`;
  });
  return { passed, text: faults.join('\n') || text };
}
