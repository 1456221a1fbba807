/** What happens on the page while the view is panned over a hundred open panels. */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { newUser } from './new-user';
import { pictures } from './pictures';

const PANELS = 100;
const COLUMNS = 10;

declare global {
  interface Window {
    /** What has changed on the page in or around the panels, each thing as often as it has. */
    changes: string[];
  }
}

const { userData, folder } = await newUser('panels');
const nodes = Array.from({ length: PANELS }, (_, place) => ({
  id: `gen${place}`,
  type: 'generator',
  x: (place % COLUMNS) * 480,
  y: Math.floor(place / COLUMNS) * 520,
  params: {},
}));
const state = { ...pictures(0), stage: { x: 40, y: 20, scale: 0.15 }, nodes };
writeFileSync(join(folder, 'panels', 'Config', 'canvas.json'), JSON.stringify(state));

const studio = await openStudio({ userData });
const { page } = studio;
await studio.projectOpen('panels');
await page
  .locator('.vd-node-panel')
  .nth(PANELS - 1)
  .waitFor();
await page.waitForTimeout(2000);
await page.evaluate(() => {
  const world = document.getElementById('vd-panels-world');
  window.changes = [];
  const observer = new MutationObserver((records) => {
    for (const { target, type } of records) window.changes.push(target === world ? 'layer' : type);
  });
  if (world) observer.observe(world, { attributes: true, characterData: true, childList: true, subtree: true });
});
const { mouse } = page;
await mouse.move(900, 500);
await mouse.down({ button: 'middle' });
await mouse.move(700, 400, { steps: 40 });
await mouse.up({ button: 'middle' });
await page.waitForTimeout(1500);
const changes = await page.evaluate(() => window.changes);
await studio.kill();
await removeUserData(userData);
rmSync(folder, { recursive: true });

const moves = changes.filter((change) => change === 'layer').length;
if (!moves) throw new Error('the view has not been panned');
console.log(`  changes on ${PANELS} panels during a pan in ${moves} moves: ${changes.length - moves} (target: 0)`);
