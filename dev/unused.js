import { posix } from 'node:path';
import { sources } from './sources.js';

/** What a file offers to others by its own name. */
const EXPORT = /^export (?:declare |abstract |async )*(?:function\*?|const|let|class|interface|type|enum) (\w+)/;
/** What a file takes of another, or hands on. */
const TAKEN = /\b(?:import|export)\s+(?:type\s+)?(?:\w+,\s*)?\{([^}]*)\}\s*from\s*'(\.[^']*)'/g;
/** Whoever takes all of a file may use any of it. */
const WHOLE = /(?:\* as \w+ from|\* from|\bimport\(|\bimportActual(?:<[^(]*>)?\()\s*'(\.[^']*)'/g;

/** Every name that a file exports though no other takes it. */
export function unusedExports(files = sources()) {
  const taken = new Set(files.flatMap(takenBy));
  return files.flatMap(({ file, text }) =>
    text.split('\n').flatMap((line, index) => {
      const name = EXPORT.exec(line)?.[1];
      const place = file.replace(/(\/index)?\.ts$/, '');
      if (!name || taken.has(`${place} ${name}`) || taken.has(`${place} *`)) return [];
      return [`src/${file}:${index + 1} exports '${name}': nobody else takes it`];
    }),
  );
}

/** @param {import('./sources.js').Source} source */
function takenBy({ file, text }) {
  /** @param {string} path */
  const from = (path) => posix.join(posix.dirname(file), path).replace(/\/(index)?$/, '');
  const names = [...text.matchAll(TAKEN)].flatMap(([, list = '', path = '']) =>
    list.split(',').map(
      (name) =>
        `${from(path)} ${
          name
            .trim()
            .replace(/^type /, '')
            .split(' ')[0]
        }`,
    ),
  );
  const whole = [...text.matchAll(WHOLE)].map(([, path = '']) => `${from(path)} *`);
  return [...names, ...whole];
}
