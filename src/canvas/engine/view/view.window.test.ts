/*
 * Checks the arithmetic of the view and the calls to its followers against real scene nodes. Nodes
 * and view are cleared before each test, because fitting takes in whatever cards are present.
 * Followers are not cleared, as followView offers no way to remove one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { clearScene } from '../scene';
import { openTestCanvas, putCard } from '../test-canvas';
import { centerWorld, clientToWorld, fitView, followView, placeNode, setView, setZoom, view, zoom } from './view';

openTestCanvas();

beforeEach(() => {
  clearScene();
  setView({ x: 0, y: 0, scale: 1 });
});

test('a zoom keeps the world point under its centre where it is, and stays within the limits', () => {
  for (const [asked, given] of [
    [0.3, 0.3],
    [2.5, 2.5],
    [900, 3],
    [0.0001, 0.05],
  ] as const) {
    setView({ x: 37, y: -12, scale: 0.6 });
    const before = clientToWorld(210, 455);
    // setZoom takes stage pixels and clientToWorld page pixels; the same numbers fit both only
    // while the mount lies at the page's upper left corner. For 900 the zoom grows fivefold from
    // 0.6 to 3, and x becomes 210 - 173 * 5 = -655.
    setZoom(asked, { x: 210, y: 455 });
    const after = clientToWorld(210, 455);
    expect(zoom()).toBe(given);
    expect(after.x).toBeCloseTo(before.x, 6);
    expect(after.y).toBeCloseTo(before.y, 6);
  }
});

test('a view that no canvas can show, from a damaged file, becomes one that it can', () => {
  // Offsets and zoom are repaired one by one, so the valid y survives.
  setView({ x: 'left' as never, y: 5, scale: Number.NaN });
  expect(view()).toEqual({ x: 0, y: 5, scale: 1 });
});

test('fitting shows every node in the middle: never closer than 1.2, and the origin when there is none', () => {
  fitView();
  expect(view()).toEqual({ x: 0, y: 0, scale: 1 });

  putCard('small', 1000, 1000);
  fitView();
  expect(zoom()).toBe(1.2);
  expect(centerWorld()[0]).toBeCloseTo(1050, 6);

  putCard('left', -900, 0);
  fitView();
  // 2,000 × 1,100 world units and a margin of 60 on each side, in 800 × 600 pixels.
  expect(zoom()).toBeCloseTo(800 / 2120, 6);
  expect(centerWorld()[0]).toBeCloseTo(100, 6);
  expect(centerWorld()[1]).toBeCloseTo(550, 6);

  putCard('far away', 900_000, 0);
  fitView();
  // Fitting would need a zoom below 0.001, so the lower limit applies; the centre still holds
  // because the offsets are computed from the limited zoom.
  expect(zoom()).toBe(0.05);
  expect(centerWorld()[0]).toBeCloseTo((900_100 - 900) / 2, 3);
});

test('a node is placed by the middle of what is seen of it, turned or not', () => {
  const card = putCard('turned', 10, 20, 200, 100);
  card.rotation(90);
  placeNode(card, 500, 400);
  const { x, y, width, height } = card.getClientRect();
  expect([x + width / 2, y + height / 2].map(Math.round)).toEqual([500, 400]);
});

test('followers see every step of the view, one frame for many steps, and rest once; one that fails stops none', async () => {
  const failure = vi.spyOn(console, 'error').mockImplementation(() => {});
  const seen = { preview: vi.fn(), frame: vi.fn(), settled: vi.fn() };
  // The reset before this test has already queued a frame and a settle timer. Waiting for that
  // rest keeps them out of the counts below.
  await new Promise((resolve) => followView('settled', resolve));
  // Registered ahead of the counting follower, so that one is reached only if the error is caught
  // inside the loop.
  followView('preview', () => {
    throw new Error('broken');
  });
  for (const moment of ['preview', 'frame', 'settled'] as const) followView(moment, seen[moment]);
  for (const scale of [1.1, 1.2, 1.3]) setZoom(scale);
  await vi.waitFor(() => expect([seen.settled, seen.frame].map(({ mock }) => mock.calls.length)).not.toContain(0));
  expect(seen.preview).toHaveBeenCalledTimes(3);
  expect(seen.frame).toHaveBeenCalledTimes(1);
  expect(seen.settled).toHaveBeenCalledTimes(1);
  expect(seen.settled).toHaveBeenCalledWith(expect.objectContaining({ scale: 1.3 }));
  expect(failure).toHaveBeenCalledTimes(3);
});
