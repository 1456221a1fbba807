/*
 * Checks the drawn grid by counting the pixels whose red differs from the ground, which is sampled
 * at a scale too small for any point.
 */
import { expect, test } from 'vitest';
import { wrap } from '../stage';
import { openTestCanvas } from '../test-canvas';
import { drawGrid } from './grid';
import { setView } from './view';

openTestCanvas();

/** The points of the grid at a view: how many pixels they take, and whether one of them lies at a place. */
function gridAt(x: number, y: number, scale: number) {
  const pen = wrap().querySelector<HTMLCanvasElement>('.canvas-grid')?.getContext('2d');
  setView({ x, y, scale: 0.05 });
  drawGrid();
  const [ground] = pen?.getImageData(0, 0, 1, 1).data ?? [];
  setView({ x, y, scale });
  drawGrid();
  const pixelsIn = (left: number, top: number, width: number, height: number) => {
    const pixels = pen?.getImageData(left, top, width, height).data ?? [];
    let count = 0;
    for (let red = 0; red < pixels.length; red += 4) if (pixels[red] !== ground) count += 1;
    return count;
  };
  return {
    pixels: pixelsIn(0, 0, 800, 600),
    // Reads the canvas when it is called, so it must be asked before the next `gridAt` draws over
    // it; `pixels` is counted at once.
    hasPoint: (left: number, top: number) => pixelsIn(left, top, 1, 1) === 1,
  };
}

test('the points lie at multiples of 22 in the world, wherever the view is', () => {
  const grid = gridAt(13, -7, 2);
  expect(grid.hasPoint(13, 37)).toBe(true);
  expect(grid.hasPoint(13 + 44, 37 + 44)).toBe(true);
  expect(grid.hasPoint(13 + 22, 37 + 22)).toBe(false);
  // 44,000 pixels are 200 major steps of 220, so minor and major points alike fall where they
  // were.
  expect(gridAt(13 - 44_000, -7, 2).pixels).toBe(grid.pixels);
});

test('they are sparse in a far view and gone in the farthest', () => {
  const far = gridAt(0, 0, 0.2).pixels;
  expect(far).toBeGreaterThan(0);
  // The points are 5.5 pixels apart here, and 22 at a scale of 0.2.
  expect(gridAt(0, 0, 0.25).pixels).toBeGreaterThan(4 * far);
  expect(gridAt(0, 0, 0.07).pixels).toBe(0);
});
