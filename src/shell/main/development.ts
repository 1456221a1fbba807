import { basename } from 'node:path';
import type { WebContents } from 'electron';
import { isRecord } from '../../contract/plain';
import { applicationPath } from '../../desktop/main/files';
import { redactSecrets } from './redaction';
import { inSources, whoNames } from './source-places';

/** What whoever works on the application has of it: its errors in the terminal, and its page as it was last built. */
export function helpDevelopment(page: WebContents, load: () => void): void {
  tellErrors(page);
  followBuilds(page, load);
}

const folders = () => ({ built: applicationPath('out', 'renderer'), sources: applicationPath() });

/** The browser tells nobody which files the page has not found. */
export function tellMissingFile(path: string): void {
  const places = whoNames(basename(path), folders()).map((place) => `\n    at ${place}`);
  console.error(`[page] ${path} is missing${places.join('')}`);
}

function tellErrors(page: WebContents): void {
  let last = '';
  page.on('console-message', ({ level, message, sourceId, lineNumber }) => {
    if (level !== 'error') return;
    // The page itself has told an uncaught error with its stack, which the platform keeps to itself.
    const isTold = last && message.startsWith('Uncaught') && message.endsWith(last);
    [last = ''] = message.split('\n    at ');
    if (isTold) return;
    const text = last === message ? `${message}\n    at ${sourceId}:${lineNumber}` : message;
    console.error(`[page] ${redactSecrets(inSources(text, folders()))}`);
  });
}

/** `npm run dev` tells what it has built anew. */
function followBuilds(page: WebContents, load: () => void): void {
  const show = (change: unknown) => {
    if (change === 'page') load();
    else if (isRecord(change)) void page.executeJavaScript(`(${takeStyles})(${JSON.stringify(change.styles)})`);
  };
  process.on('message', show);
  page.once('destroyed', () => process.off('message', show));
}

/** Runs in the page. The former styles stay until the new ones are there. */
const takeStyles = `(address) => {
  const former = document.querySelector('link[rel="stylesheet"]');
  const link = former.cloneNode();
  link.onload = () => former.remove();
  link.href = address;
  former.after(link);
}`;
