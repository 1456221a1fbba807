import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';

/** The same once what nobody uses any more has been given back, which happens at a time of the browser's choice otherwise. */
export async function memoryAtRest(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.enable');
  await session.send('HeapProfiler.collectGarbage');
  await session.detach();
  await wait(5000);
  return pageMemory(page);
}

/** What the page's processes keep for themselves, decoded pictures included, in MB. Linux tells it. */
export async function pageMemory(page: Page): Promise<number> {
  const browser = await page.context().browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await browser?.send('SystemInfo.getProcessInfo')) ?? {};
  await browser?.detach();
  const kilobytes = processInfo
    .filter(({ type }) => type === 'renderer' || type === 'GPU')
    .flatMap(({ id }) => [
      ...readFileSync(`/proc/${id}/smaps_rollup`, 'utf8').matchAll(/^Pss_(?:Anon|Shmem): +(\d+)/gm),
    ])
    .reduce((sum, [, size]) => sum + Number(size), 0);
  return kilobytes / 1024;
}
