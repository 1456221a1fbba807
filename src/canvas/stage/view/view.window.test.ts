/*
 * Checks the view through its public functions on a real test canvas: zooming about a point,
 * repairing unusable numbers, and the announcements to followers. The tests share one canvas, so
 * each begins from an empty scene at zoom 1.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { clearScene } from '../clearing';
import { openTestCanvas } from '../test-canvas';
import { clientToWorld, followView, rafSync, setView, setZoom, view, zoom } from './view';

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
    // An offset start makes the centre matter: at zoom 0.6, stage x 210 shows world x (210 - 37) /
    // 0.6 ≈ 288.3, and must still do so afterwards. `setZoom` takes stage pixels and
    // `clientToWorld` page pixels, so equal numbers mean one point only while the canvas area
    // begins at the page's corner.
    setView({ x: 37, y: -12, scale: 0.6 });
    const before = clientToWorld(210, 455);
    setZoom(asked, { x: 210, y: 455 });
    const after = clientToWorld(210, 455);
    expect(zoom()).toBe(given);
    expect(after.x).toBeCloseTo(before.x, 6);
    expect(after.y).toBeCloseTo(before.y, 6);
  }
});

test('a view that no canvas can show, from a damaged file, becomes one that it can', () => {
  setView({ x: 'left' as never, y: 5, scale: Number.NaN });
  expect(view()).toEqual({ x: 0, y: 5, scale: 1 });
});

test('followers see each new view, one frame for all that has moved, and rest once, in their order; one that fails stops none', async () => {
  const failure = vi.spyOn(console, 'error').mockImplementation(() => {});
  const seen: string[] = [];
  followView('preview', () => {
    throw new Error('broken');
  });
  followView('preview', ({ scale }) => seen.push(`preview ${scale}`));
  followView('frame', () => seen.push('frame'));
  // Registered in the reverse of the expected order, so that the third argument must decide it.
  followView('settled', ({ scale }) => seen.push(`pictures ${scale}`), 'textures');
  followView('settled', () => seen.push('overlays'));
  followView('settled', () => seen.push('culling'), 'scene');
  for (const scale of [1.1, 1.2]) {
    setZoom(scale);
    rafSync();
  }
  // Each zoom restarts the settle delay, so only 1.2 is announced.
  await vi.waitFor(() => expect(seen.slice(-3)).toEqual(['culling', 'overlays', 'pictures 1.2']));
  expect(seen.slice(0, -3)).toEqual(['preview 1.1', 'preview 1.2', 'frame']);
  expect(failure).toHaveBeenCalledTimes(2);
});
