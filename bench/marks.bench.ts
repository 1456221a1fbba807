/** Marking a photograph of 24 megapixels, and opening a project full of cards on which photographs are marked. */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { nodeOnScreen } from '../tests/driver/node-on-screen';
import { photograph } from '../tests/driver/photograph';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { newUser } from './new-user';
import { pictures } from './pictures';

const CARDS = 100;
const MOVES = 200;
/** The height of a notebook's screen. */
const WINDOW = { width: 1480, height: 920 };

const { userData, folder } = await newUser('marks');
const project = join(folder, 'marks');
await photograph(join(project, 'Content'), 'content-bench.jpg', { width: 6000, height: 4000 });
/**
 * All cards take their picture from `n0`, the one node of `pictures(1)`. At scale 1 the second
 * card stands at x = 5450, far outside a window 1480 wide, so just the first has reason to load a
 * sharper picture.
 */
const cards = Array.from({ length: CARDS }, (_, place) => ({
  id: `mark${place}`,
  type: 'tool',
  toolKind: 'mark',
  source: 'n0',
  inlineVersion: 2,
  inlinePreview: { w: 406, h: 271 },
  // The first stands in view, beside its picture.
  x: place === 0 ? 660 : 5000 + place * 450,
  y: 0,
}));
/**
 * Replaces the scale of 0.05 that `pictures` gives. With that, the second card would stand some
 * 270 pixels from the left and many more would be in view.
 */
const state = { ...pictures(1), stage: { x: 40, y: 60, scale: 1 } };
writeFileSync(join(project, 'Config', 'canvas.json'), JSON.stringify({ ...state, nodes: [...state.nodes, ...cards] }));

const studio = await openStudio({ userData });
const { page } = studio;
await page.setViewportSize(WINDOW);
await studio.projectOpen('marks');
await page.waitForTimeout(3000);
console.log(
  `  ${await shownPictures()} of ${CARDS} cards have more than the colours of their picture (target: 1, which is in view)`,
);

const card = await nodeOnScreen(page, 'mark0');
/**
 * The line runs 120 pixels down, so it starts 60 above the point and ends about 60 below. With a
 * reach of 150 it is 300 wide, which fits the preview of 406 by 271.
 */
const picture = { x: card.x, y: card.y - 60 };
console.log(`  the longest frame of a line on the card: ${await longestFrame(picture, 150)} ms (target: at most 32)`);
await page.mouse.dblclick(picture.x, picture.y);
// The editor must be there before the next line is drawn, or the strokes would land on the canvas
// behind it.
await page.locator('.editor-sheet').last().waitFor();
await page.waitForTimeout(500);
const middle = { x: WINDOW.width / 2, y: WINDOW.height / 2 };
console.log(`  the same in the editor: ${await longestFrame(middle, 400)} ms (target: at most 32)`);
await page.getByRole('button', { name: '完成' }).click();

await studio.saved();
await studio.close();
await removeUserData(userData);

declare global {
  interface Window {
    /** In milliseconds, since it was set to 0. */
    longestFrame: number;
  }
}

/** Draws a line that winds down over so many pixels to each side. */
async function longestFrame({ x, y }: { x: number; y: number }, reach: number): Promise<string> {
  await page.mouse.move(x - reach, y);
  await page.mouse.down();
  await page.evaluate(() => {
    window.longestFrame = 0;
    let last = performance.now();
    const next = (now: number) => {
      // A frame's timestamp can lie slightly before the `performance.now()` taken above; the
      // maximum with 0 keeps such a negative gap out.
      window.longestFrame = Math.max(window.longestFrame, now - last);
      last = now;
      // The chain of frames goes on after the call. The next call sets the shared figure back to 0
      // and starts a chain with a `last` of its own.
      requestAnimationFrame(next);
    };
    requestAnimationFrame(next);
  });
  for (let move = 0; move < MOVES; move += 1) {
    // Over 200 moves the sine goes through 22 radians, about three and a half swings from side to
    // side, while y sinks evenly.
    await page.mouse.move(x + reach * Math.sin(move / 9), y + (120 * move) / MOVES);
  }
  await page.mouse.up();
  // Work that follows the release of the button still counts towards the longest frame.
  await page.waitForTimeout(500);
  return (await page.evaluate(() => window.longestFrame)).toFixed(0);
}

function shownPictures(): Promise<number> {
  return page.evaluate(() => {
    // Without a stage the list is empty and the count 0. A node counts when it has both properties
    // and its quality is above 32; exactly 32 does not count.
    const shown = window.Konva.stages[0]?.find((each: object) => 'vdPictures' in each && 'vdLodQuality' in each) ?? [];
    return shown.filter((each) => Reflect.get(each, 'vdLodQuality') > 32).length;
  });
}
