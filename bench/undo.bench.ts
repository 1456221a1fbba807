/** Taking back the move of one picture on a canvas of 5,000 pictures, against the same on one of 50, with the same in view. */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { photograph } from '../tests/driver/photograph';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio, type Studio } from '../tests/driver/studio';
import { printRatio } from './figures';
import { newUser } from './new-user';
import { pictures } from './pictures';

const IN_VIEW = 50;
const MANY = 5000;
const ROUNDS = 15;
const UNDOS = 6;
const SCALE = 0.2;

const studios = [await openProject(MANY), await openProject(IN_VIEW)];
const times: number[][] = [[], []];
for (let round = 0; round < ROUNDS; round++) {
  for (const [place, { page }] of studios.entries()) times[place]?.push(...(await page.evaluate(timeUndos, UNDOS)));
}
for (const studio of studios) {
  await studio.kill();
  await removeUserData(studio.userData);
}
const [many = [], few = []] = times;
printRatio(`undo of one move with ${MANY} nodes, against ${IN_VIEW}`, many, few, 'at most 1.5');

/** Opens a project of so many pictures, all but the first few of them out of view, and moves one of those. */
async function openProject(count: number): Promise<Studio> {
  const { userData, folder } = await newUser('bench');
  await photograph(join(folder, 'bench', 'Content'), 'content-bench.jpg', { width: 600, height: 400 });
  const canvas = pictures(count);
  for (const [place, node] of canvas.nodes.entries()) {
    Object.assign(node, { x: (place % 10) * 660, y: (Math.floor(place / 10) + (place < IN_VIEW ? 0 : 100)) * 460 });
  }
  const state = { ...canvas, stage: { x: 20, y: 20, scale: SCALE } };
  writeFileSync(join(folder, 'bench', 'Config', 'canvas.json'), JSON.stringify(state));

  const studio = await openStudio({ userData });
  await studio.projectOpen('bench');
  await studio.page.getByText(`${count} 个对象`).waitFor();
  const box = await studio.page.locator('#canvas-mount').boundingBox();
  if (!box) throw new Error('the canvas is not shown');
  const from = { x: box.x + 300, y: box.y + 150 };
  await studio.drag(from, { x: from.x + 30, y: from.y + 10 });
  studio.ended.finally(() => rmSync(folder, { recursive: true }));
  return studio;
}

/** Each undo until the picture is on the screen again, without the wait for the next frame. */
async function timeUndos(count: number): Promise<number[]> {
  const [stage] = window.Konva.stages;
  const main = stage?.getLayers().find((layer) => layer.listening() && layer.find('.vd-node').length > 0);
  if (!main) throw new Error('there is no canvas');
  const { requestAnimationFrame } = window;
  let draws = 0;
  main.on('draw.bench', () => {
    draws += 1;
  });
  const rest = async () => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  };
  const press = (key: string) => dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true, cancelable: true }));
  const times: number[] = [];
  for (let undo = 0; undo < count; undo++) {
    await rest();
    const frame: FrameRequestCallback[] = [];
    window.requestAnimationFrame = (run) => frame.push(run);
    draws = 0;
    const start = performance.now();
    press('z');
    // What follows in the same turn is done when a message comes round.
    await new Promise((done) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = done;
      port2.postMessage(null);
    });
    for (const run of frame) run(performance.now());
    main.getContext().getImageData(0, 0, 1, 1);
    times.push(performance.now() - start);
    window.requestAnimationFrame = requestAnimationFrame;
    if (draws === 0) throw new Error('an undo has not drawn the canvas');
    await rest();
    press('y');
  }
  await rest();
  main.off('draw.bench');
  return times;
}
