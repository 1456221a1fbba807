import { inApplication } from './protocol.js';

/** @typedef {Pick<Electron.WebContentsConsoleMessageEventParams, 'level' | 'message' | 'lineNumber' | 'sourceId'>} ConsoleMessage */

/** @type {Record<string, ConsoleMessage['level']>} */
const LEVELS = { error: 'error', assert: 'error', warning: 'warning', debug: 'debug', verbose: 'debug' };

/**
 * Hears what the page's console is told, as Electron does: errors without their stacks, and nothing of what the network
 * refuses.
 * @param {import('./tab.js').Tab} tab @param {(message: ConsoleMessage) => void} hear
 */
export function followConsole(tab, hear) {
  /** @param {string} kind @param {unknown[]} words @param {{ url?: string, lineNumber?: number }} [place] */
  const tell = (kind, words, { url = '', lineNumber = 0 } = {}) =>
    hear({
      level: LEVELS[kind] ?? 'info',
      message: words.join(' ').replace(/http:\/\/[^\s/]+/g, inApplication),
      sourceId: inApplication(url),
      lineNumber: lineNumber + 1,
    });
  tab.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) =>
    tell(type, args.map(textOf), stackTrace?.callFrames[0]),
  );
  tab.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, ...place } }) =>
    tell('error', exception ? [text, textOf(exception)] : [text], place),
  );
  tab.on('Log.entryAdded', ({ entry }) => {
    if (entry.source !== 'network') tell(entry.level, [entry.text], entry);
  });
  tab.send('Log.enable').catch(() => {});
}

/** @param {{ subtype?: string, value?: unknown, description?: string }} value */
function textOf({ subtype, value, description = '' }) {
  return subtype === 'error' ? description.split('\n    at ')[0] : (value ?? description);
}
