import type { Page } from 'playwright-core';

declare global {
  interface Window {
    /** How long each frame has taken, in milliseconds, since they were last asked for. */
    frameTimes: number[];
  }
}

/** How long each frame takes while something is done, and until the page has come to rest. */
export async function framesDuring(page: Page, run: () => Promise<unknown>): Promise<number[]> {
  await page.evaluate(() => {
    if (!window.frameTimes) {
      let last = performance.now();
      const look = () => {
        const now = performance.now();
        window.frameTimes.push(now - last);
        last = now;
        requestAnimationFrame(look);
      };
      requestAnimationFrame(look);
    }
    window.frameTimes = [];
  });
  await run();
  await page.waitForTimeout(500);
  return page.evaluate(() => window.frameTimes);
}
