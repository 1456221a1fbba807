/** Drawing the canvas, against a bare stage of the scene graph that holds the same pictures. */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type Konva from 'konva';
import { nodeOnScreen } from '../tests/driver/node-on-screen';
import { removeUserData } from '../tests/driver/run-application';
import { openStudio } from '../tests/driver/studio';
import { printRatio } from './figures';
import { newUser } from './new-user';
import { pictures } from './pictures';
import { uprightPictures } from './upright-pictures';

const DRAWS = 30;
/** Holds 2,000 upright pictures at the least zoom, and 70 at half their size. */
const WINDOW = { width: 1920, height: 1000 };
const PROJECTS = {
  'all in view': [2000, 0.05],
  'some in view': [2000, 0.5],
  large: [10_000, 0.5],
  small: [1000, 0.5],
} as const;

declare global {
  interface Window {
    /** How often each layer has been drawn, from the lowest to the highest. */
    draws: number[];
    /** The longest so far, in milliseconds: a frame, and the time for which a part of the canvas was not drawn. */
    longest: { frame: number; missing: number };
  }
}

interface Times {
  /** The redraw after a pan. */
  pan: number[];
  /** The redraw after anything else. */
  full: number[];
  bare: number[];
  inView: number;
}

const { userData, folder } = await newUser(...Object.keys(PROJECTS));
for (const [name, [count, scale]] of Object.entries(PROJECTS)) {
  const nodes = await uprightPictures(join(folder, name), count, 290);
  const state = { ...pictures(0), stage: { x: 20, y: 20, scale }, nodes };
  writeFileSync(join(folder, name, 'Config', 'canvas.json'), JSON.stringify(state));
}

const studio = await openStudio({ userData });
const { page } = studio;
await page.setViewportSize(WINDOW);

const far = await measure('all in view');
const near = await measure('some in view');
const counts = await countDraws();
const moving = await watchMoves();
const large: number[] = [];
const small: number[] = [];
for (let round = 0; round < 3; round += 1) {
  large.push(...(await measure('large')).pan);
  small.push(...(await measure('small')).pan);
}
const screen = await page.context().newCDPSession(page);
await screen.send('Emulation.setDeviceMetricsOverride', { ...WINDOW, deviceScaleFactor: 2, mobile: false });
const fine = await measure('some in view');
await studio.kill();
await removeUserData(userData);
rmSync(folder, { recursive: true });

for (const [when, count] of Object.entries(counts)) console.log(`  draws ${when}: ${count} (target: 0)`);
for (const [when, { frame, missing }] of Object.entries(moving)) {
  console.log(`  the longest frame during ${when}: ${Math.round(frame)} ms (target: at most 32)`);
  console.log(`  the longest that canvas in view was missing: ${Math.round(missing)} ms (target: at most 150)`);
}
printRatio(`the redraw after a pan, ${far.inView} pictures in view`, far.pan, far.bare, 'at most 0.6');
printRatio(`the same, ${near.inView} of 2000 in view`, near.pan, near.bare, 'at most 1');
printRatio('the same view in a project of 10000 and of 1000', large, small, 'at most 1.2');
printRatio('the redraw after a pan on a screen of twice as many pixels', fine.pan, fine.bare, 'at most 1');
printRatio('the redraw after a zoom on that screen', fine.full, fine.bare, 'at most 1');
printRatio(`the redraw after a zoom, ${far.inView} in view`, far.full, far.bare, 'none');
printRatio(`the same, ${near.inView} of 2000 in view`, near.full, near.bare, 'none');

/** Goes to a project, and waits until every picture in view is there. */
async function show(name: keyof typeof PROJECTS): Promise<void> {
  await studio.switchTo(name);
  await page.getByText(`${PROJECTS[name][0]} 个对象`).waitFor();
  await page.waitForFunction(
    () => {
      const nodes = window.Konva.stages[0]?.getLayers()[2]?.find('.vd-node') ?? [];
      const isWaiting = (node: object) => 'vdLodQuality' in node && node.vdLodQuality === 'placeholder';
      return nodes.length > 0 && !nodes.some((node) => node.visible() && isWaiting(node));
    },
    undefined,
    { timeout: 300_000 },
  );
  await page.waitForTimeout(1500);
}

/** Draws the view again and again, each time a little further, and in turns with the bare stage. */
async function measure(name: keyof typeof PROJECTS): Promise<Times> {
  await show(name);
  return page.evaluate(async (draws) => {
    const { Konva } = window;
    const stage = Konva.stages[0];
    const main = stage?.getLayers()[2];
    if (!stage || !main) throw new Error('there is no canvas');
    const nodes = main.find<Konva.Image>('.vd-node');

    const bare = new Konva.Stage({ container: document.createElement('div'), ...stage.size() });
    const layer = new Konva.Layer({ listening: false });
    const pictures = new Map<unknown, Promise<ImageBitmap>>();
    const pictureOf = async (source: unknown) => {
      const { path = '' } = window.VDProjectState.getCurrent() ?? {};
      const answer = await fetch(`pictures/${encodeURIComponent(path)}/${source}`);
      return createImageBitmap(await answer.blob(), { resizeHeight: 256, resizeQuality: 'high' });
    };
    for (const node of nodes) {
      const source = 'vdSrc' in node && node.vdSrc;
      const picture = pictures.get(source) ?? pictureOf(source);
      pictures.set(source, picture);
      layer.add(new Konva.Image({ ...node.position(), ...node.size(), image: await picture }));
    }
    bare.add(layer);
    layer.getCanvas().setPixelRatio(Math.min(2, devicePixelRatio));

    const time = (drawn: Konva.Layer) => {
      const start = performance.now();
      drawn.draw();
      drawn.getNativeCanvasElement().getContext('2d')?.getImageData(0, 0, 1, 1);
      return performance.now() - start;
    };
    const { width, height } = stage.size();
    const isInView = (node: Konva.Node) => {
      const box = node.getClientRect({ skipShadow: true, skipStroke: true });
      return box.x < width && box.y < height && box.x + box.width > 0 && box.y + box.height > 0;
    };
    const times = { pan: [] as number[], full: [] as number[], bare: [] as number[], inView: 0 };
    times.inView = nodes.filter(isInView).length;
    const { x, y, scaleX, scaleY } = stage.getAttrs();
    for (let draw = 0; draw < draws; draw += 1) {
      const view = { x: 20 - (draw % 2) * 60, y: 20 - (draw % 2) * 35, scaleX, scaleY };
      for (const what of ['pan', 'bare', 'full'] as const) {
        // A pan does not ask for everything to be drawn anew, as the scene graph would.
        Konva.autoDrawEnabled = what !== 'pan';
        (what === 'bare' ? bare : stage).setAttrs(view);
        Konva.autoDrawEnabled = true;
        if (what === 'full') main.batchDraw();
        times[what].push(time(what === 'bare' ? layer : main));
        // Whatever follows a new view has its turn.
        await new Promise((resolve) => setTimeout(resolve, 30));
      }
    }
    // The application knows nothing of these views: what it has laid over the stage is where it was.
    stage.setAttrs({ x, y });
    bare.destroy();
    return times;
  }, DRAWS);
}

/** Handles the canvas as a user does, and counts how often a layer is drawn meanwhile. */
async function countDraws() {
  await page.evaluate(() => {
    window.draws = (window.Konva.stages[0]?.getLayers() ?? []).map((layer, place) => {
      layer.on('draw', () => {
        window.draws[place] = (window.draws[place] ?? 0) + 1;
      });
      return 0;
    });
  });
  const begin = () => page.evaluate(() => void window.draws.fill(0));
  const all = () => page.evaluate(() => window.draws.reduce((sum, count) => sum + count, 0));
  const { mouse } = page;

  await begin();
  await page.waitForTimeout(10_000);
  const atRest = await all();

  const { x, y } = await nodeOnScreen(page, 'n121');
  await mouse.move(x, y);
  await mouse.down();
  await mouse.move(x + 20, y + 10, { steps: 4 });
  await page.waitForTimeout(500);
  await begin();
  await mouse.move(x + 200, y + 100, { steps: 40 });
  const dragging = await page.evaluate(() => window.draws[2]);
  await mouse.up();
  if (Math.round((await nodeOnScreen(page, 'n121')).x - x) !== 200) throw new Error('the picture has not been dragged');
  return {
    'in 10 s at rest': atRest,
    'of the main layer while a picture is dragged': dragging,
  };
}

/** Pans and zooms as a user does, and watches every frame meanwhile. */
async function watchMoves() {
  const { mouse } = page;
  await page.evaluate(() => {
    window.longest = { frame: 0, missing: 0 };
    const world = document.getElementById('vd-panels-world');
    const stage = window.Konva.stages[0];
    if (!stage || !world) throw new Error('there is no canvas');
    const { width, height } = stage.size();
    const partOf = (x: number, y: number, scale: number) => ({
      left: -x / scale,
      top: -y / scale,
      right: (width - x) / scale,
      bottom: (height - y) / scale,
    });
    let last = partOf(stage.x(), stage.y(), stage.scaleX());
    let before = performance.now();
    /** What was in view at each frame since all of it has been drawn. */
    let seen: (ReturnType<typeof partOf> & { at: number })[] = [];
    const look = () => {
      const now = performance.now();
      const { a, e, f } = new DOMMatrix(world.style.transform);
      const shown = partOf(e, f, a);
      seen.push({ ...shown, at: now });
      // What comes into view can be drawn a frame after the stage has taken the view.
      const drawn = last;
      last = partOf(stage.x(), stage.y(), stage.scaleX());
      const margin = 1 / a;
      const whole = seen.findLastIndex(
        ({ left, top, right, bottom }) =>
          // What has left the view again is not missing.
          Math.max(left, shown.left) > drawn.left - margin &&
          Math.max(top, shown.top) > drawn.top - margin &&
          Math.min(right, shown.right) < drawn.right + margin &&
          Math.min(bottom, shown.bottom) < drawn.bottom + margin,
      );
      seen = seen.slice(Math.max(0, whole));
      const { frame, missing } = window.longest;
      window.longest = {
        frame: Math.max(frame, now - before),
        missing: Math.max(missing, now - (seen[0]?.at ?? now)),
      };
      before = now;
      requestAnimationFrame(look);
    };
    look();
  });
  const watch = async (move: () => Promise<void>) => {
    await page.waitForTimeout(1500);
    await page.evaluate(() => void Object.assign(window.longest, { frame: 0, missing: 0 }));
    await move();
    return page.evaluate(() => window.longest);
  };
  await mouse.move(1500, 800);
  await mouse.down({ button: 'middle' });
  const pan = await watch(() => mouse.move(300, 200, { steps: 150 }));
  await mouse.up({ button: 'middle' });
  await mouse.move(900, 500);
  const zoom = await watch(async () => {
    for (let step = 0; step < 40; step += 1) await mouse.wheel(0, step < 20 ? 120 : -120);
  });
  return { 'a pan': pan, 'a wheel zoom': zoom };
}
