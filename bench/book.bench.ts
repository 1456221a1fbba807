/** A book of 40 pages until it is a PDF, against reading its pictures and drawing them; its memory, and its longest frame. */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { printRatio } from './figures';
import { framesDuring } from './frames';
import { newUser } from './new-user';
import { pageMemory } from './page-memory';
import { storePictures } from './stored-pictures';

/**
 * Times three exports against drawBare, which fetches and draws the same pictures with nothing
 * around them, and gathers the page's frame times during each export and during an equally long
 * rest. One more export then runs with a loop beside it that notes the page's memory, so that this
 * looking does not weigh on the timed rounds. exportBook and drawBare both use the studio's page,
 * so they can be called only once it is open.
 */
const PAGES = 40;
/** A cover comes before them. */
const ON_A_PAGE = 4;
/**
 * 39 pages of 4 make 156 pictures; the fortieth page is the cover.
 */
const PICTURES = (PAGES - 1) * ON_A_PAGE;
const ROUNDS = 3;
/** The memory is looked at after so many milliseconds, again and again. */
const LOOK = 500;

const { userData, folder } = await newUser('bench');
const project = join(folder, 'bench');
await storePictures(project, PICTURES, 0.05);
const studio = await openStudio({ userData });
await studio.projectOpen('bench');
const { page } = studio;
await page.mouse.click(700, 700);
await page.keyboard.press('Control+a');
await page.evaluate(() => window.VDCanvas.createLayoutNode(null, null, { openEditor: false }));
// The book's card shows its page, and all is saved.
await studio.saved();
await page.waitForTimeout(3000);

const ours: number[] = [];
const bare: number[] = [];
const frames: number[] = [];
const atRest: number[] = [];
const memory: number[] = [];
for (let round = 0; round < ROUNDS; round += 1) {
  // Each goes first as often as the other: the machine is not the same for both.
  if (round % 2) bare.push(await timed(drawBare));
  // The answer has to be ready before the export asks where to save; each round writes a file of
  // its own, such as 0.pdf.
  studio.answerDialogs(join(folder, `${round}.pdf`));
  // The clock runs inside framesDuring, so the half second it waits at the end is not counted as
  // export time.
  frames.push(...(await framesDuring(page, async () => ours.push(await timed(exportBook)))));
  if (round % 2 === 0) bare.push(await timed(drawBare));
  // The rest lasts as long as the export just timed: among more frames a long one is likelier, and
  // the two maxima would not compare.
  atRest.push(...(await framesDuring(page, () => page.waitForTimeout(ours.at(-1) ?? 0))));
}
let isLooking = true;
const looking = (async () => {
  while (isLooking) {
    memory.push(await pageMemory(page));
    await page.waitForTimeout(LOOK);
  }
})();
studio.answerDialogs(join(folder, 'memory.pdf'));
await exportBook();
isLooking = false;
// A look or its pause of 500 ms may still be under way, and the page must not be gone before the
// loop has ended.
await looking;
await studio.kill();
await removeUserData(userData);
rmSync(folder, { recursive: true });

printRatio(`a book of ${PAGES} pages until it is a PDF`, ours, bare, 'at most 1.5');
/**
 * Of 20 looks, the first 6 are compared with the last 6; a third holds none unless there are at
 * least three looks.
 */
const third = Math.floor(memory.length / 3);
const [early, late] = [Math.max(...memory.slice(0, third)), Math.max(...memory.slice(-third))];
console.log(
  `  the most memory during its last third: ${(late / early).toFixed(2)} × that during the first (${late.toFixed(0)} MB against ${early.toFixed(0)} MB; target: about 1)`,
);
const [longest, idle] = [Math.max(...frames).toFixed(0), Math.max(...atRest).toFixed(0)];
console.log(`  the longest frame meanwhile: ${longest} ms (target: at most 50; while nothing happens: ${idle} ms)`);

async function timed(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}

function exportBook(): Promise<unknown> {
  return page.evaluate(() => {
    const [stage] = window.Konva.stages;
    const book = stage?.findOne((node: object) => 'vdType' in node && node.vdType === 'layout');
    return window.VDCanvas.exportLayoutPdf(book as Parameters<typeof window.VDCanvas.exportLayoutPdf>[0]);
  });
}

/** Reads each page's pictures from the same place, and draws them as large. */
function drawBare(): Promise<void> {
  const addresses = Array.from(
    { length: PICTURES },
    (_, place) => `pictures/${encodeURIComponent(project)}/content-${place}.jpg`,
  );
  return page.evaluate(
    async ([all, onAPage]) => {
      for (let first = 0; first < all.length; first += onAPage) {
        const canvas = Object.assign(document.createElement('canvas'), { width: 3200, height: 1800 });
        const pen = canvas.getContext('2d', { alpha: false, willReadFrequently: true });
        for (const [place, address] of all.slice(first, first + onAPage).entries()) {
          const picture = await createImageBitmap(await (await fetch(address)).blob());
          // Two by two: place 3 starts at 1100, 720 and ends at 2160, 1420, within the canvas.
          pen?.drawImage(picture, (place % 2) * 1100, Math.floor(place / 2) * 720, 1060, 700);
          picture.close();
        }
        // Gives back the canvas's pixels, some 23 MB, at once instead of whenever it is collected.
        canvas.width = 0;
      }
    },
    [addresses, ON_A_PAGE] as const,
  );
}
