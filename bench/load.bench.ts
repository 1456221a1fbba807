/** Opening a project of many pictures, against reading its file and making as many bare images in the same page. */
import { copyFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { printRatio } from './figures';
import { newUser } from './new-user';
import { storePictures } from './stored-pictures';

const PICTURES = 1000;
const ROUNDS = 15;

const { userData, folder } = await newUser('bench', 'empty');

const project = join(folder, 'bench');
await storePictures(project, PICTURES, 0.05);
// The page can read files from here.
copyFileSync(join(project, 'Config', 'canvas.json'), join(project, 'Content', 'canvas.json'));

/**
 * The measured project is opened once before the rounds, and the wait for its count of objects
 * shows that it is complete.
 */
const studio = await openStudio({ userData });
await studio.projectOpen('empty');
await studio.switchTo('bench');
await studio.page.getByText(`${PICTURES} 个对象`).waitFor();
const times = await studio.page.evaluate(
  async ({ rounds, count }) => {
    const { path = '' } = window.VDProjectState.getCurrent() ?? {};
    // One blank bitmap serves all bare images, so making them costs no decoding.
    const picture = await createImageBitmap(document.createElement('canvas'));
    const times = { fromDisk: [] as number[], fromMemory: [] as number[], read: [] as number[], made: [] as number[] };
    const rest = async () => {
      // The pictures of the round before are still being decoded for a while.
      for (let before = -1, now = 0; now !== before; now = window.VDCanvas.getRuntimeStats()?.images?.thumbCount ?? 0) {
        before = now;
        await new Promise((rested) => setTimeout(rested, 400));
      }
    };
    const measure = async (into: number[], run: () => Promise<unknown>) => {
      await rest();
      const start = performance.now();
      await run();
      into.push(performance.now() - start);
    };
    const goTo = async (name: string) => {
      // The listener is added before the click, or a project that is ready quickly could be missed
      // and the wait would not end.
      const ready = new Promise((done) => addEventListener('project-ready', done, { once: true }));
      const tabs = [...document.querySelectorAll<HTMLElement>('#project-tabs [role=tab]')];
      tabs.find((tab) => tab.textContent?.includes(name))?.click();
      await ready;
    };
    const measureLoad = async (into: number[], prepare = () => {}) => {
      // Leaving for the empty project first makes the way back a real load. What `prepare` does
      // happens between the two, outside the measured time.
      await goTo('empty');
      await rest();
      prepare();
      await goTo('bench');
      // The time is the page's own latest `project-load` entry. Without one the figure is NaN,
      // which spoils the result visibly instead of passing for a quick load.
      into.push(performance.getEntriesByName('project-load').at(-1)?.duration ?? Number.NaN);
    };
    let text = '';
    const read = async () => {
      const address = `pictures/${encodeURIComponent(path)}/canvas.json`;
      // `make` parses this text, so `read` has to run before it in each round. `no-store` keeps
      // the browser's cache from answering instead of the disk.
      text = await (await fetch(address, { cache: 'no-store' })).text();
    };
    const make = async () => {
      const layer = new window.Konva.Layer();
      for (const { x, y, w, h } of JSON.parse(text).nodes) {
        // The layer is on no stage, so nothing is drawn: the time covers parsing and making the
        // objects.
        layer.add(new window.Konva.Image({ image: picture, x, y, width: w, height: h }));
      }
      if (layer.children.length !== count) throw new Error('not all pictures were made');
    };
    for (let round = 0; round < rounds; round++) {
      // The order matters: forgetting the project forces a load from the disk, and the load after
      // it finds in memory what this one left there.
      await measureLoad(times.fromDisk, () => window.VDCanvas.forgetProject(path));
      await measureLoad(times.fromMemory);
      await measure(times.read, read);
      await measure(times.made, make);
    }
    return times;
  },
  { rounds: ROUNDS, count: PICTURES },
);
await studio.kill();
await removeUserData(userData);
rmSync(folder, { recursive: true });
const { fromDisk, fromMemory, read, made } = times;
/**
 * Added round by round: 12 ms of reading and 30 ms of making count as 42 ms. The load from memory
 * is compared with the making alone.
 */
const readAndMade = read.map((time, round) => time + (made[round] ?? 0));
printRatio(`a project of ${PICTURES} pictures until it is ready`, fromDisk, readAndMade, 'at most 3');
printRatio('the same from memory, without any reading', fromMemory, made, 'none');
