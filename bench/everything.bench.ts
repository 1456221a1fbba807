/** The longest frame while 3,000 pictures are selected, arranged and looked through, and while 300 photographs come. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import sharp from 'sharp';
import { nodeOnScreen } from '../tests/driver/node-on-screen';
import { photograph } from '../tests/driver/photograph';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { framesDuring } from './frames';
import { newUser } from './new-user';
import { pictures } from './pictures';

/**
 * Writes a project of 3,100 nodes to the disk, opens it and goes through four actions one after
 * another, each wrapped in longest, which prints the worst frame. The order matters: the viewer is
 * closed before the keys for the selection are pressed, and the arranging follows that selection.
 * The import comes last, and the count it waits for builds on the nodes already there.
 */
const PICTURES = 3000;
const PANELS = 100;
const PHOTOGRAPHS = 300;

const { userData, folder } = await newUser('everything');
const canvas = pictures(PICTURES);
// Every fourth picture is a photograph, from which the next three were made.
const nodes = canvas.nodes.map((node, place) => (place % 4 ? { ...node, source: `n${place - (place % 4)}` } : node));
/**
 * Ten rows of ten, left of x = 0: place 99 stands at x = -5000 + 9 × 480 = -680 and y = 9 × 520 =
 * 4680.
 */
const generators = Array.from({ length: PANELS }, (_, place) => ({
  id: `gen${place}`,
  type: 'generator',
  x: -5000 + (place % 10) * 480,
  y: Math.floor(place / 10) * 520,
  params: {},
}));
writeFileSync(
  join(folder, 'everything', 'Config', 'canvas.json'),
  JSON.stringify({ ...canvas, stage: { x: 700, y: 20, scale: 0.1 }, nodes: [...generators, ...nodes] }),
);
await photograph(join(folder, 'everything', 'Content'), 'content-bench.jpg', { width: 600, height: 400 });
const visit = mkdtempSync(join(tmpdir(), 'visit-'));
/**
 * visit has to be set before this call, as takePhotographs writes into it.
 */
const photographs = await takePhotographs();

const studio = await openStudio({ userData });
const { page } = studio;
await studio.projectOpen('everything');
await page.getByText(`${PICTURES + PANELS} 个对象`).waitFor();
await page.waitForTimeout(5000);

const { x, y } = await nodeOnScreen(page, 'n0');
await longest('opening the viewer', 100, () => page.mouse.dblclick(x, y));
// Makes sure that the double click did open the viewer, outside the measured time.
await page.locator('#lightbox').waitFor();
await page.keyboard.press('Escape');
await longest('selecting all', 100, () => page.keyboard.press('Control+a'));
const arrange = await middleOf(page.getByRole('button', { name: '自动整理节点' }));
await longest('arranging all', 100, () => page.mouse.click(arrange.x, arrange.y));
// Three thousand nodes have been moved: to save that takes a frame of its own.
await page.waitForTimeout(3000);
studio.answerDialogs(photographs);
await longest(`an import of ${PHOTOGRAPHS} photographs`, 50, async () => {
  await studio.importPictures();
  // Looking for a text would hold up the page, which has thousands of elements.
  const isThere = (count: number) => document.getElementById('st-count')?.textContent === String(count);
  // The page is asked every 500 ms, not at each frame as by default, so that the waiting adds
  // little to the frames being measured; the count must reach 3,000 + 100 + 300 = 3,400.
  await page.waitForFunction(isThere, PICTURES + PANELS + PHOTOGRAPHS, { polling: 500, timeout: 300_000 });
});
await studio.kill();
await removeUserData(userData);
for (const path of [visit, folder]) rmSync(path, { recursive: true });

/**
 * Only prints: a frame over the target does not make the run fail.
 */
async function longest(what: string, target: number, run: () => Promise<unknown>): Promise<void> {
  const frames = await framesDuring(page, run);
  console.log(`  the longest frame of ${what}: ${Math.round(Math.max(...frames))} ms (target: at most ${target})`);
}

/** Found before the clock runs: that alone takes the page a while. */
async function middleOf(element: Locator): Promise<{ x: number; y: number }> {
  const box = await element.boundingBox();
  if (!box) throw new Error('it is not on the screen');
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

async function takePhotographs(): Promise<string[]> {
  const places = Array.from({ length: PHOTOGRAPHS }, (_, place) => join(visit, `IMG_${place}.jpg`));
  for (const [place, path] of places.entries()) {
    // A hue for each, from 0 to 299, so that the photographs differ.
    const background = `hsl(${place}, 40%, 50%)`;
    await sharp({ create: { width: 3000, height: 2000, channels: 3, background } }).toFile(path);
  }
  return places;
}
