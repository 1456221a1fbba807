import { beforeEach, expect, test, vi } from 'vitest';
import { type CanvasNode, registerNodeKind } from '../node-kinds';
import { clearScene } from '../scene';
import { openTestCanvas, putCard } from '../test-canvas';
import { setView } from '../view/view';
import { refreshTextures } from './textures';

openTestCanvas();

/** The settled view asks for textures of its own accord; these tests ask themselves. */
const NEVER = 1_000_000;

const asked: string[] = [];
let atOnce = 0;
let most = 0;
/**
 * Tests swap this to make loads slow or failing, and must put it back, since beforeEach does not.
 */
let loading = async () => {};

registerNodeKind({
  type: 'card',
  build: () => putCard('unused'),
  write: ({ vdId, vdType }) => ({ id: vdId, type: vdType }),
  // Leaves the node's quality alone: load() sets it after this promise resolves, and a rejection
  // leaves it as it was.
  async showTexture({ vdId }, pixels) {
    asked.push(`${vdId} ${pixels}`);
    atOnce += 1;
    most = Math.max(most, atOnce);
    // finally lowers the count after a failure too and still passes the rejection on. So atOnce
    // returns to zero by itself, while beforeEach resets most.
    await loading().finally(() => {
      atOnce -= 1;
    });
  },
  shrinkTexture({ vdId }, pixels) {
    asked.push(`${vdId} down to ${pixels}`);
  },
});

beforeEach(() => {
  clearScene();
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
  asked.length = 0;
  most = 0;
});

/**
 * A placeholder counts as 0 pixels held, so a picture in view is asked for at whatever size it
 * needs.
 */
function putPicture(id: string, x: number, y = 200, size = 200): CanvasNode {
  return Object.assign(putCard(id, x, y, size, size), { vdLodQuality: 'placeholder' as const });
}

/** Lets every texture that is wanted now arrive; answers what was asked for. */
async function textures(): Promise<string[]> {
  refreshTextures();
  // Ten timers in a row, not a length of time: however slow the machine, each lets what is under way go on.
  let before = -1;
  // Starting from -1 gives at least one round even when nothing has been asked for; a round
  // without a new request ends the wait.
  while (before < asked.length) {
    before = asked.length;
    for (let turn = 0; turn < 10; turn += 1) await new Promise((resolve) => setTimeout(resolve, 4));
  }
  return asked.splice(0);
}

test('pictures in view are loaded with the pixels that they need, the nearest to the middle first', async () => {
  putPicture('edge', 650);
  putPicture('out of view', 900);
  putPicture('middle', 300);
  expect(await textures()).toEqual(['middle 256', 'edge 256']);
  // 200 units now take 240 pixels, which 256 still covers. At scale 2 they take 400 and need 512,
  // while 'edge' starts at 1300 and is out of view.
  setView({ x: 0, y: 0, scale: 1.2 }, NEVER);
  expect(await textures()).toEqual([]);
  setView({ x: 0, y: 0, scale: 2 }, NEVER);
  expect(await textures()).toEqual(['middle 512']);
  // The card at 900 now starts at 450 and takes 100 pixels, hence 128. The others hold more than
  // they need but do not shrink, as the total is far below the budget.
  setView({ x: 0, y: 0, scale: 0.5 }, NEVER);
  expect(await textures()).toEqual(['out of view 128']);
});

test('a hundred pictures are loaded a few at a time, also while the view goes on moving', async () => {
  for (let place = 0; place < 100; place += 1) putPicture(`p${place}`, (place % 10) * 70, 0, 60);
  loading = () => new Promise((resolve) => setTimeout(resolve, 2));
  // Each refresh replaces the queue while loads are under way; that must neither start a third
  // loader nor ask again for a node still loading.
  for (let move = 0; move < 10; move += 1) {
    refreshTextures();
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  await textures();
  loading = async () => {};
  expect(most).toBe(2);
  expect(await textures()).toEqual([]);
});

test('a picture that cannot be loaded keeps no other from coming, and is tried again later', async () => {
  const failures = vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const id of ['one', 'two', 'three']) putPicture(id, 300);
  loading = () => Promise.reject(new Error('图片加载失败'));
  expect(await textures()).toHaveLength(3);
  loading = async () => {};
  // The failed nodes still count as placeholders, so a new refresh asks for all three again.
  expect(await textures()).toHaveLength(3);
  expect(failures).toHaveBeenCalledTimes(3);
});

test('pictures of a project that has been left are not loaded any more', async () => {
  for (let place = 0; place < 9; place += 1) putPicture(`p${place}`, place * 50);
  refreshTextures();
  await vi.waitFor(() => expect(asked.length).toBeGreaterThan(0));
  // loadAll passes over queued nodes that have no stage, and the next refresh makes a new queue.
  clearScene();
  asked.length = 0;
  putPicture('next', 300);
  expect(await textures()).toEqual(['next 256']);
});

test('memory is bounded: far pictures shrink, and a pile in view shares what there is', async () => {
  for (let place = 0; place < 100; place += 1) {
    putPicture(`far${place}`, 10_000 + place * 1000, 0, 1000).vdLodQuality = 1600;
  }
  // The excess is 192 million pixels. Going from 1600 to 64 frees 2,555,904 each, so 75 nodes fall
  // just short and the 76th covers the rest, the farthest going first.
  const shrunk = await textures();
  // 100 textures of 1600 × 1600 are 256 million pixels; 64 million may stay.
  expect(shrunk).toHaveLength(76);
  expect(shrunk[0]).toBe('far99 down to 64');

  clearScene();
  for (let place = 0; place < 1000; place += 1) putPicture(`pile${place}`, 0, 0, 1000);
  refreshTextures();
  // A thousand textures of 256 would hold 65.5 million pixels, over the budget, and of 128 only
  // 16.4 million. All are equally far from the middle, so the sort keeps their order and pile0
  // comes first.
  await vi.waitFor(() => expect(asked[0]).toBe('pile0 128'));
});
