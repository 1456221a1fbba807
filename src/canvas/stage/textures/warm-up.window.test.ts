/*
 * Checks which pictures get their small thumbnails prepared ahead, and when. The image runtime is
 * replaced by one that only notes each source in `warmed`, and the tests wait for that list to
 * grow. Cards share a picture two by two, so the list also shows whether a picture is prepared
 * twice.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CanvasNode } from '../canvas-node';
import { clearScene } from '../clearing';
import { registerNodeKind } from '../node-kinds';
import { changeProject } from '../project-scope';
import { syncScene } from '../scene/scene-runtime';
import { openTestCanvas, putCard } from '../test-canvas';
import { markViewportGesture } from '../view/activity';
import { scheduleCoreThumbWarmup } from './warm-up';

/** The pictures whose small thumbnails were seen to. */
let warmed: string[] = [];

vi.mock(import('../media/runtimes'), async (original) => ({
  ...(await original()),
  getImageRuntime: () => ({ warmThumb: async (source: string) => warmed.push(source) }) as never,
}));

openTestCanvas();
registerNodeKind({
  type: 'card',
  build: () => putCard('unused'),
  write: ({ vdId, vdType }) => ({ id: vdId, type: vdType }),
  // Two nodes show the same picture, as copies do.
  pictures: { picture: ({ vdId }: CanvasNode) => `content-${Number(vdId) >> 1}.jpg` },
});

beforeEach(() => {
  clearScene();
  changeProject({ id: 'a', name: 'a', path: '/projects/a', createdAt: 1, lastOpened: 1 });
  warmed = [];
});

function put(count: number, step: number): void {
  for (let place = 0; place < count; place += 1) putCard(String(place), place * step);
  syncScene();
}

test('every picture of a small project is prepared once, in or out of sight, and none during a gesture', async () => {
  // Ids 0 to 11 halve to 0 to 5: twelve cards, six pictures.
  put(12, 400);
  // Until it goes on, the gesture lasts: a busy machine can take long for what follows.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
  // The mark ends 180 ms after the frozen time, so the wait of 200 ms does not outlast it.
  markViewportGesture();
  scheduleCoreThumbWarmup(0);
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(warmed).toEqual([]);
  clock.mockRestore();
  await vi.waitFor(() => expect(warmed).toHaveLength(6));
  // The first six are done, so this round adds just the new card's picture: 99 >> 1 is 49.
  scheduleCoreThumbWarmup(0);
  putCard('99');
  await vi.waitFor(() => expect(warmed.slice(6)).toEqual(['content-49.jpg']));
});

test('of a large project only what is in sight is prepared, a few pictures at a time', async () => {
  put(200, 10);
  for (const prepared of [24, 48]) {
    scheduleCoreThumbWarmup(0);
    await vi.waitFor(() => expect(warmed).toHaveLength(prepared));
    // Time for a further batch to show, if one came without another call.
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(warmed).toHaveLength(prepared);
  }
});
