import type { Application } from './run-application';

const LIMIT = 10_000;
const LETTERS = 6000;
const LINES = 20;

/** What the application shows and has said, for a log: whoever reads there of a failed test has seen nothing else. */
export async function lastLook({ page, log }: Application): Promise<string> {
  const shown = await page.ariaSnapshot({ timeout: LIMIT }).catch(String);
  const said = log.slice(-LINES).join('\n');
  return `The page showed:\n${shown.slice(0, LETTERS)}\nThe main process said last:\n${said}`;
}
