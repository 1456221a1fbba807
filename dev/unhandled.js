import { sources } from './sources.js';

/** A line of the contract that names a request or a message. */
const NAMED = /^ {2}'([\w-]+:[\w-]+)':/;
/** What the main process tells the window. */
const EVENTS = /^export interface Events \{[\s\S]*?^\}/m;
/** Whatever receives one is called so: `handle`, `handleSync`, `receive`. */
const HANDLED = /\b(?:handle\w*|receive)\(\s*'([\w-]+:[\w-]+)'/g;

/** Every request and message of the contract that the main process has nothing for. */
export function unhandledRequests(files = sources()) {
  const handled = new Set(
    files
      .filter(({ file }) => /\/main\//.test(file) && !file.endsWith('.test.ts'))
      .flatMap(({ text }) => [...text.matchAll(HANDLED)].map(([, name]) => name)),
  );
  return files
    .filter(({ file }) => file.startsWith('contract/'))
    .flatMap(({ file, text }) =>
      // The lines keep their numbers.
      text
        .replace(EVENTS, (events) => events.replace(/.+/g, ''))
        .split('\n')
        .flatMap((line, index) => {
          const name = NAMED.exec(line)?.[1];
          if (!name || handled.has(name)) return [];
          return [`src/${file}:${index + 1} names '${name}': nothing in a main/ folder handles it`];
        }),
    );
}
