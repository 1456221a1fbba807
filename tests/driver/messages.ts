import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';

const LIMIT = 120_000;

/** What the application has told its user, until somebody has waited for it. */
const messages = new WeakMap<Page, string[]>();

/** A message is there for a moment only, which a busy machine can miss: from now on each is noted as it comes. */
export async function followMessages(page: Page): Promise<void> {
  const noted: string[] = [];
  messages.set(page, noted);
  await page.exposeFunction('noteMessage', (text: string) => noted.push(text));
  await page.addInitScript(noteMessages);
  await page.evaluate(noteMessages);
}

/** Waits until the application has told these words, or has done so before. Each message counts once. */
export async function told(page: Page, words: string): Promise<void> {
  const noted = messages.get(page) ?? [];
  for (const end = performance.now() + LIMIT; ; await pause(20)) {
    const place = noted.findIndex((text) => text.includes(words));
    if (place >= 0) {
      noted.splice(place, 1);
      return;
    }
    if (performance.now() > end) throw new Error(`"${words}" was not told, but ${JSON.stringify(noted)}`);
  }
}

/** In the page. */
function noteMessages(): void {
  const { noteMessage } = window as unknown as { noteMessage(text: string | null): void };
  const follow = () => {
    const area = document.getElementById('toasts');
    const watch = new MutationObserver((changes) => {
      for (const { addedNodes } of changes) for (const { textContent } of addedNodes) noteMessage(textContent);
    });
    if (area) watch.observe(area, { childList: true });
  };
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', follow);
  else follow();
}
