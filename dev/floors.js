import { posix } from 'node:path';
import { sources } from './sources.js';

/** The folders of `src/`, from the ground up. A file imports from its own folder and from lower floors only. */
const FLOORS = [
  ['contract'],
  ['desktop'],
  ['shell'],
  ['providers', 'canvas/stage'],
  ['canvas/graph'],
  ['canvas/cards'],
  ['canvas/editing'],
  ['canvas/kinds'],
  ['canvas'],
  ['orders'],
  ['storage', 'generation'],
  ['materials', 'tools'],
  ['deliverables', 'library'],
  ['copilot', 'update-service'],
  ['page'],
];

/** What both processes may import. */
const SHARED = /^(contract\/|desktop\/bridge\.ts$)/;
const MAIN_PROCESS = /(^|\/)main(\/|\.ts$|$)/;
/** A test may look at the finished page's markup and styles, and use the tools. */
const TEST = /(\.test|(^|\/)test-[\w-]+)\.ts$/;
const FOR_TESTS = /\.(css|html\?raw)$|^\.\.\/dev\//;
/** A test of one part of the canvas puts up all of it. */
const CANVAS = /^canvas\//;

/** Every import of the application's sources that climbs, or that leads from one process into the other. */
export function misplacedImports() {
  return sources().flatMap(({ file, text }) =>
    importsOf(text).flatMap(({ line, source }) => {
      const refusal = refuse(file, posix.join(posix.dirname(file), source));
      return refusal ? [`src/${file}:${line} imports '${source}': ${refusal}`] : [];
    }),
  );
}

/** Why one file may not import another, both given from `src/` on; null when it may. */
/** @param {string} from @param {string} to */
export function refuse(from, to) {
  if (TEST.test(from) && FOR_TESTS.test(to)) return null;
  const [here, there] = [place(from), place(to)];
  if (!here) return `no floor is named for ${from}`;
  if (!there) return `no floor is named for ${to}`;
  const putsUpCanvas = TEST.test(from) && CANVAS.test(from) && CANVAS.test(to);
  if (putsUpCanvas) return null;
  if (there.floor > here.floor) return `${there.folder} stands on a higher floor`;
  if (there.floor === here.floor && there.folder !== here.folder) return `${there.folder} stands on the same floor`;
  if (SHARED.test(to) || SHARED.test(`${to}.ts`) || MAIN_PROCESS.test(from) === MAIN_PROCESS.test(to)) return null;
  return MAIN_PROCESS.test(to) ? 'it belongs to the main process' : 'it belongs to the window';
}

/** @param {string} file */
function place(file) {
  if (file === 'main.ts') return { folder: file, floor: FLOORS.length };
  for (const [floor, folders] of FLOORS.entries()) {
    const folder = folders.find((name) => file === name || file.startsWith(`${name}/`));
    if (folder) return { folder, floor };
  }
  return null;
}

/** @param {string} text */
function importsOf(text) {
  return text.split('\n').flatMap((line, index) => {
    const source = /(?:\bfrom|\bimport)\s*\(?\s*'(\.[^']*)'/.exec(line)?.[1];
    return source ? [{ line: index + 1, source }] : [];
  });
}
