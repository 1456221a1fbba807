/** The view panned over a hundred open panels, and a letter typed in one of them. */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { printRatio } from './figures';
import { framesDuring } from './frames';
import { newUser } from './new-user';
import { pictures } from './pictures';

const COLUMNS = 10;
/**
 * A hundred panels in ten columns, 480 by 520 apart, span about 4800 by 5200. At 0.15 that is some
 * 720 by 780 pixels, small enough to be seen at once.
 */
const FAR = { x: 40, y: 20, scale: 0.15 };
/**
 * The view's corner lies at 1200, 1200 of the canvas, between the third and fourth column and row,
 * so there are panels on all sides of the view.
 */
const NEAR = { x: -1200, y: -1200, scale: 1 };
const ROUNDS = 3;
/** How many panels each project has, and from where they are seen. */
const PROJECTS = {
  far: { panels: 100, stage: FAR },
  near: { panels: 100, stage: NEAR },
  few: { panels: 10, stage: { ...FAR, scale: 1 } },
  none: { panels: 0, stage: FAR },
};
type Project = keyof typeof PROJECTS;

declare global {
  interface Window {
    /** What has changed on the page in or around the panels, each thing as often as it has. */
    changes: string[];
  }
}

/**
 * The keys of `PROJECTS` are also the names of the projects and of their folders, which is why
 * `show` can switch by key.
 */
const { userData, folder } = await newUser(...Object.keys(PROJECTS));
for (const [name, { panels, stage }] of Object.entries(PROJECTS)) {
  // Panel 23, for example, is in column 3 and row 2, at x = 1440 and y = 1040.
  const nodes = Array.from({ length: panels }, (_, place) => ({
    id: `gen${place}`,
    type: 'generator',
    x: (place % COLUMNS) * 480,
    y: Math.floor(place / COLUMNS) * 520,
    params: { designMode: 'concept' },
  }));
  // `pictures(0)` supplies the rest of a valid canvas. It has to be spread first, so that this
  // stage and these nodes replace its own.
  writeFileSync(join(folder, name, 'Config', 'canvas.json'), JSON.stringify({ ...pictures(0), stage, nodes }));
}

const studio = await openStudio({ userData });
const { page } = studio;
const { mouse } = page;
const pans: Record<Project, number[]> = { far: [], near: [], few: [], none: [] };
const letters: Record<Project, number[]> = { far: [], near: [], few: [], none: [] };
await show('far');
const changes = await changesDuringPan();
for (let round = 0; round < ROUNDS; round += 1) {
  // The projects take turns within each round, so a machine that becomes slower affects both sides
  // of a ratio.
  for (const name of ['none', 'far', 'near'] as const) {
    await show(name);
    pans[name].push(...(await framesDuring(page, pan)));
  }
  for (const name of ['few', 'near'] as const) {
    await show(name);
    letters[name].push(...(await framesDuring(page, type)));
  }
}
await studio.kill();
await removeUserData(userData);
rmSync(folder, { recursive: true });

/**
 * A pan that moved nothing would also report no changes on the panels and seem to meet the target,
 * hence the error below. With 43 records, 40 of them `layer`, 3 are changes on panels.
 */
const moves = changes.filter((change) => change === 'layer').length;
if (!moves) throw new Error('the view has not been panned');
console.log(`  changes on 100 panels during a pan in ${moves} moves: ${changes.length - moves} (target: 0)`);
printRatio('a frame of a pan over 100 panels in the overview, against none', pans.far, pans.none, 'at most 1.5');
printRatio('the same from nearby', pans.near, pans.none, 'at most 1.5');
printRatio('a frame while the user types among 100 panels, against 10', letters.near, letters.few, 'at most 1.5');

async function show(name: Project): Promise<void> {
  await studio.switchTo(name);
  // The work of switching should be over before frames are counted.
  await page.waitForTimeout(2000);
}

/** So far out that none of the panels in the overview leaves the view. */
async function pan(): Promise<void> {
  await mouse.move(900, 500);
  await mouse.down({ button: 'middle' });
  // Goes 80 pixels left and 40 up in 40 steps, so each step moves the view by 2 and 1 pixels.
  await mouse.move(820, 460, { steps: 40 });
  await mouse.up({ button: 'middle' });
}

async function type(): Promise<void> {
  const fields = await page.locator('.vd-node-panel textarea').all();
  for (const field of fields) {
    // Panels outside the view may have fields as well; the first visible one is taken.
    if (!(await field.isVisible())) continue;
    await field.focus();
    await page.keyboard.type('木地板，白墙，亚麻窗帘', { delay: 30 });
    return;
  }
  // Going on without typing would record idle frames as if they were those of typing.
  throw new Error('there is no field in view');
}

async function changesDuringPan(): Promise<string[]> {
  await page.evaluate(() => {
    const world = document.getElementById('vd-panels-world');
    window.changes = [];
    const observer = new MutationObserver((records) => {
      // A record on the layer itself stands for a move of the view. Anything below it is noted by
      // its kind of mutation, which is the work on panels that a pan should not cause.
      for (const { target, type: change } of records) window.changes.push(target === world ? 'layer' : change);
    });
    if (world) observer.observe(world, { attributes: true, characterData: true, childList: true, subtree: true });
  });
  await pan();
  // Changes that are put off until after the pan are caught, too.
  await page.waitForTimeout(1500);
  return page.evaluate(() => window.changes);
}
