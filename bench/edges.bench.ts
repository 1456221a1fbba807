/** Thousands of edges between pictures: what they add to a pan, and what is drawn while the pointer moves over them. */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { nodeOnScreen } from '../tests/driver/node-on-screen';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { printRatio } from './figures';
import { newUser } from './new-user';
import { pictures } from './pictures';
import { COLUMNS, uprightPictures } from './upright-pictures';

const EDGES = 3000;
const DRAWS = 160;
const WINDOW = { width: 1920, height: 1000 };
/** All of them in view, and some seventy. */
const ZOOMS = [0.05, 0.5];

const { userData, folder } = await newUser('graph');
const nodes = await uprightPictures(join(folder, 'graph'), EDGES + 1, 390);
// Most come from a picture close by, some from across the canvas.
const sourceOf = (place: number) => (place % 10 ? place - 1 - (place % Math.min(place, 3 * COLUMNS)) : place >> 1);
const edges = nodes.slice(1).map(({ id }, place) => {
  return { id: `e${place}`, from: `n${sourceOf(place + 1)}`, to: id, port: 'source', role: 'flow' };
});
const state = { ...pictures(0), stage: { x: 20, y: 20, scale: 0.05 }, nodes, edges };
writeFileSync(join(folder, 'graph', 'Config', 'canvas.json'), JSON.stringify(state));

const studio = await openStudio({ userData });
const { page } = studio;
await page.setViewportSize(WINDOW);
await studio.switchTo('graph');
await page.getByText(`${EDGES + 1} 个对象`).waitFor();
// Until the pictures are there.
await page.waitForTimeout(20_000);

for (const zoom of ZOOMS) {
  const { connected, bare } = await panTimes(zoom);
  const what = `the redraw after a pan at zoom ${zoom}, with ${EDGES} edges and without`;
  printRatio(what, fasterHalf(connected), fasterHalf(bare), 'at most 1.3');
}
console.log(
  `  draws of the nodes in one frame while the pointer crosses edges: ${await drawsOfHover()} (target: at most 1)`,
);
console.log(`  draws of the nodes while a connected one is dragged: ${await drawsOfDrag()} (target: 0)`);
await studio.kill();
await removeUserData(userData);
rmSync(folder, { recursive: true });

/** What else the machine does meanwhile only adds to the times. */
function fasterHalf(times: number[]): number[] {
  return times.toSorted((one, other) => one - other).slice(0, times.length / 2);
}

/** Draws the view again and again, each time a little further, in turns with its lines and while they are hidden. */
function panTimes(zoom: number): Promise<{ connected: number[]; bare: number[] }> {
  return page.evaluate(
    async ([draws, scale]) => {
      const { Konva } = window;
      const stage = Konva.stages[0];
      const main = stage?.getLayers()[2];
      if (!stage || !main) throw new Error('there is no canvas');
      const times = { connected: [] as number[], bare: [] as number[] };
      for (let draw = -8; draw < draws; draw += 1) {
        // Two pans with lines, there and back, and two without.
        const what = draw & 2 ? 'bare' : 'connected';
        localStorage.setItem('vd_lineshow', what === 'bare' ? '0' : '1');
        // A pan does not ask for everything to be drawn anew, as the scene graph would.
        Konva.autoDrawEnabled = false;
        stage.setAttrs({ x: 20 - (draw & 1) * 60, y: 20 - (draw & 1) * 35, scaleX: scale, scaleY: scale });
        Konva.autoDrawEnabled = true;
        const start = performance.now();
        main.draw();
        main.getNativeCanvasElement().getContext('2d')?.getImageData(0, 0, 1, 1);
        if (draw >= 0) times[what].push(performance.now() - start);
        await new Promise((resolve) => setTimeout(resolve, 30));
      }
      localStorage.setItem('vd_lineshow', '1');
      return times;
    },
    [DRAWS, zoom] as const,
  );
}

/** The most draws of the nodes' layer in one frame, however often the pointer moves in it. */
function drawsOfHover(): Promise<number> {
  return page.evaluate(async () => {
    const stage = window.Konva.stages[0];
    let [draws, most, all] = [0, 0, 0];
    stage?.getLayers()[2]?.on('draw.hover', () => (draws += 1));
    for (let x = 300; x < 900; x += 1) {
      const [clientX, clientY] = [x, 200 + x / 2];
      const target = document.elementFromPoint(clientX, clientY);
      target?.dispatchEvent(new MouseEvent('mousemove', { clientX, clientY, bubbles: true }));
      if (x % 10) continue;
      await new Promise(requestAnimationFrame);
      most = Math.max(most, draws);
      all += draws;
      draws = 0;
    }
    stage?.getLayers()[2]?.off('draw.hover');
    if (all === 0) throw new Error('the pointer has met no edge');
    return most;
  });
}

/** How often the nodes' layer is drawn while the user drags a picture that has edges. */
async function drawsOfDrag(): Promise<number> {
  const { x, y } = await nodeOnScreen(page, 'n121');
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 20, y + 10, { steps: 4 });
  await page.waitForTimeout(500);
  await page.evaluate(() => {
    window.draws = [0];
    window.Konva.stages[0]?.getLayers()[2]?.on('draw', () => window.draws.push(1));
  });
  await page.mouse.move(x + 200, y + 100, { steps: 40 });
  const draws = await page.evaluate(() => window.draws.length - 1);
  await page.mouse.up();
  return draws;
}
