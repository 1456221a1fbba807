import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { drawRoom } from '../../dev/services/pictures.js';
import { canvas, type Point } from './canvas';
import type { Application } from './run-application';

/** Photographs that stand on the canvas from the top down, and a generator on their right. */
const PHOTOGRAPH = { width: 1800, height: 1200 };
const CARD_WIDTH = 612;
const COLUMN: Point[] = [
  { x: 230, y: 250 },
  { x: 230, y: 500 },
];
const GENERATOR = { x: 420, y: 400 };

/** What a user does to have pictures made. */
export function generating({ page }: Application) {
  return {
    /** Gives an engine a key, as its page of the settings does. */
    async setUpEngine(id = 'dazevi'): Promise<void> {
      await page.evaluate((engine) => {
        window.VDProviders.saveConfig(engine, { apiKey: 'any', baseURL: 'https://relay.example' });
      }, id);
    },

    /** Brings two photographs of rooms onto the canvas, and connects them with a new generator. */
    async connectRooms(folder: string, take = (place: number) => drawRoom(place, PHOTOGRAPH)): Promise<void> {
      await page.mouse.move(740, 460);
      for (let step = 0; step < 8; step += 1) await page.mouse.wheel(0, 100);
      for (const [place, at] of COLUMN.entries()) {
        const file = join(folder, `机位 ${place + 1}.png`);
        writeFileSync(file, await take(place));
        await canvas(page).dropPictures([file], at);
        await page.getByText(`${place + 1} 个对象`, { exact: true }).waitFor();
      }
      const zoom = Number.parseInt((await page.locator('#st-zoom').textContent()) ?? '', 10) / 100;
      await page.keyboard.press('Control+a');
      const [first = GENERATOR] = COLUMN;
      await canvas(page).drag({ x: first.x + (CARD_WIDTH * zoom) / 2, y: first.y }, GENERATOR);
      await page.getByRole('menuitem', { name: '空间渲染' }).click();
    },

    /** How many pictures are made for each photograph. */
    async choosePictures(count: number): Promise<void> {
      await page.getByRole('combobox', { name: '每机位' }).selectOption(String(count));
    },

    startGenerator: () => page.getByRole('button', { name: /生成 \d+ 张/ }).click(),

    /** What the generator says of its run. */
    generatorSays: (words: string | RegExp) =>
      page.locator('.vd-node-panel [data-status]', { hasText: words }).waitFor(),
  };
}
