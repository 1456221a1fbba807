import sharp from 'sharp';
import type { Studio } from './studio';

/** The canvas as it looks, small, without the messages above it. */
export async function look({ page }: Studio): Promise<Buffer> {
  await page.locator('.toast').first().waitFor({ state: 'detached' });
  // The assistant's cube never stands still.
  await page.evaluate(() => document.getElementById('copilot-launch')?.style.setProperty('visibility', 'hidden'));
  const picture = await page.locator('#canvas-mount').screenshot();
  return sharp(picture).resize(148).removeAlpha().raw().toBuffer();
}

/** The most by which any colour differs, of 255. */
export function difference(one: Buffer, other: Buffer): number {
  return one.reduce((most, value, place) => Math.max(most, Math.abs(value - (other[place] ?? 0))), 0);
}
