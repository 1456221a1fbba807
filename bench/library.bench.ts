/** The library of 80 entries with pictures, opened, searched and scrolled beside a board of 2,000 photographs. */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { drawRoom } from '../dev/services/pictures.js';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { median } from './figures';
import { framesDuring } from './frames';
import { newUser } from './new-user';
import { storePictures } from './stored-pictures';

/**
 * Of the 80 entries, places 0, 3, 6 and so on up to 78 become 27 workflows, which hold no picture
 * here. The other 53 carry one picture each.
 */
const ENTRIES = 80;
const ROUNDS = 3;
/** Every third entry is a workflow. */
const GRAPH = { version: 1, nodes: [{ id: 'a', type: 'image' }], edges: [] };

const { userData, folder } = await newUser('board');
await storePictures(join(folder, 'board'), 2000, 0.05);
/**
 * Eight drawings serve all entries in turn, so entry 8 has the picture of entry 0. They are base64
 * because the library's file carries its pictures as data URLs.
 */
const rooms = await Promise.all(
  Array.from({ length: 8 }, async (_, place) =>
    (await drawRoom(place, { width: 1800, height: 1200 })).toString('base64'),
  ),
);
const assets = Array.from({ length: ENTRIES }, (_, place) => {
  const dataURL = `data:image/png;base64,${rooms[place % rooms.length]}`;
  const isWorkflow = place % 3 === 0;
  const images = [{ label: '客厅', dataURL }];
  return { name: `客厅 ${place}`, ...(isWorkflow ? { graph: GRAPH, preview: '' } : { kind: 'images', images }) };
});
const file = join(folder, 'library.json');
writeFileSync(file, JSON.stringify(assets));

const bringing = await openStudio({ userData });
await bringing.projectOpen('board');
await bringing.openLibrary('通用资产');
// The answer to the file dialog has to be ready before the click that opens the dialog.
bringing.answerDialogs([file]);
await bringing.page.getByRole('button', { name: '导入', exact: true }).click();
await bringing.told(`已导入 ${ENTRIES} 个资产`);
await bringing.close();

const longest = {
  'the drawer opens with the project’s own pictures, for comparison': [] as number[],
  'the library is shown': [] as number[],
  'it is scrolled': [] as number[],
  'it is searched': [] as number[],
};
for (let round = 0; round < ROUNDS; round += 1) {
  // Each round starts the application anew on the same user data, so nothing that a page held in
  // the round before shortens the next one.
  const studio = await openStudio({ userData });
  const { page } = studio;
  await studio.projectOpen('board');
  // Leaves the board time to settle, so that frames of its loading are not counted as frames of
  // the drawer.
  await page.waitForTimeout(6000);
  const note = async (what: keyof typeof longest, run: () => Promise<unknown>) => {
    // Keeps just the worst frame of each step: three rounds give three figures, and the median of
    // these is printed.
    longest[what].push(Math.max(...(await framesDuring(page, run))));
  };
  await note('the drawer opens with the project’s own pictures, for comparison', () =>
    page.keyboard.press('Control+k'),
  );
  await note('the library is shown', () => studio.openLibrary('通用资产'));
  // The wheel turns whatever lies under the pointer, so the pointer must be over the drawer before
  // the 30 turns.
  await page.locator('#studio-assets').hover();
  await note('it is scrolled', async () => {
    for (let step = 0; step < 30; step += 1) await page.mouse.wheel(0, 120);
  });
  await note('it is searched', () => page.getByPlaceholder('搜索当前资产').pressSequentially('客厅 1', { delay: 60 }));
  await studio.kill();
}
await removeUserData(userData);
rmSync(folder, { recursive: true });

for (const [what, frames] of Object.entries(longest)) {
  const all = frames.map((frame) => frame.toFixed(0)).join(', ');
  console.log(`  longest frame when ${what}: ${median(frames).toFixed(0)} ms (of ${all}; target: at most 50)`);
}
