/*
 * Checks the repair of panoramas on drawn pictures for which the right colour of each pixel can be
 * calculated. The scenes are functions of column and row, so an expected picture is drawn by the
 * same means as the one that is repaired, and the two are compared by their largest difference in
 * one channel. Repairing a seam changes the canvas that is handed in, which is why the comparison
 * there is with a second drawing. The tolerances leave room for rounding where pixels are
 * resampled, and are 0 where nothing may be touched.
 */
import { describe, expect, test } from 'vitest';
import { emptyCanvas } from '../../../shell/workers/off-screen';
import { repairPanoramaSeam, type SeamMode } from './even-seam';
import { pixelsOf } from './pixels';
import { compositePole, compositePoleSheet, createPoleRepairSheet, projectPole, splitRepairSheet } from './poles';
import { hasPanoramaRedArtifact } from './sheet-pictures';

type Colour = readonly [red: number, green: number, blue: number];

/** A picture of a known scene: `colour` says what stands where, by its column and its row. */
function drawing(width: number, height: number, colour: (x: number, y: number) => Colour): OffscreenCanvas {
  const { canvas, context } = emptyCanvas({ width, height });
  const pixels = context.createImageData(width, height);
  for (let y = 0; y < height; y++) {
    // Fractions are rounded and clamped to 0 to 255 as they are stored. Full opacity keeps the
    // canvas from altering the colours.
    for (let x = 0; x < width; x++) pixels.data.set([...colour(x, y), 255], 4 * (y * width + x));
  }
  context.putImageData(pixels, 0, 0);
  return canvas;
}

/** A smooth colour for each direction from the middle of the room; right, up and ahead are parts of 1. */
function colourOf([right, up, ahead]: readonly [number, number, number]): Colour {
  // Red and green stay within 38 and 218. Neither tells up from down: just blue does, by the sign
  // of the product.
  return [128 + 90 * right, 128 + 90 * ahead, 128 + 100 * up * right * ahead];
}

/** A whole sphere in these colours. */
function sphere(width: number, height: number): OffscreenCanvas {
  return drawing(width, height, (x, y) => {
    // Measured at pixel centres: the middle of the picture is straight ahead, and both ends meet
    // behind.
    const longitude = ((x + 0.5) / width - 0.5) * 2 * Math.PI;
    const latitude = (0.5 - (y + 0.5) / height) * Math.PI;
    const level = Math.cos(latitude);
    return colourOf([Math.sin(longitude) * level, Math.sin(latitude), Math.cos(longitude) * level]);
  });
}

/** The largest difference between two pictures, in the rows and columns that are asked for. */
function apart(one: OffscreenCanvas, other: OffscreenCanvas, counts = (_x: number, _y: number) => true): number {
  const [first, second] = [pixelsOf(one), pixelsOf(other)];
  return first.data.reduce((most, value, at) => {
    // Four bytes make a pixel: in a picture 1000 wide, byte 8006 belongs to pixel 2001, so column
    // 1 of row 2.
    const [x, y] = [(at >> 2) % one.width, Math.floor((at >> 2) / one.width)];
    return counts(x, y) ? Math.max(most, Math.abs(value - (second.data[at] ?? 0))) : most;
  }, 0);
}

describe('poles', () => {
  test.each([['top', 1] as const, ['bottom', -1] as const])('the %s pole is seen where it lies', (pole, up) => {
    const size = 300;
    // The flat view reaches 35 degrees from the pole to the middle of each edge, 70 degrees
    // across.
    const extent = Math.tan((35 * Math.PI) / 180);
    const expected = drawing(size, size, (x, y) => {
      const [right, down] = [x, y].map((at) => ((2 * (at + 0.5)) / size - 1) * extent) as [number, number];
      const length = Math.hypot(right, down, 1);
      // The lower edge of the top view lies behind, that of the bottom view ahead; right stays
      // right in both.
      return colourOf([right / length, up / length, (-up * down) / length]);
    });
    expect(apart(projectPole(sphere(1600, 800), pole, { size }), expected)).toBeLessThanOrEqual(1);
  });

  test('what was not repaired comes back to where it was, and nothing beyond the cap changes', () => {
    const panorama = sphere(2048, 1024);
    const { sheet } = createPoleRepairSheet(panorama, { size: 768 });
    expect(apart(compositePoleSheet(sphere(2048, 1024), sheet, { size: 768 }), panorama)).toBeLessThanOrEqual(2);

    // Neither half of this sheet is 768 pixels wide or high, so it must be fitted. White is
    // brighter than anything in the scene.
    const painted = drawing(2040, 1000, () => [255, 255, 255]);
    const changed = compositePoleSheet(sphere(2048, 1024), painted, { size: 768 });
    // 12 degrees from each pole: 68.3 rows, rounded up to 69. Rows 69 to 954 must stay exactly as
    // they were.
    const rows = Math.ceil((1024 * 12) / 180);
    expect(apart(changed, panorama, (_, y) => y >= rows && y < 1024 - rows)).toBe(0);
    expect(apart(changed, painted, (_, y) => y < rows / 2 || y >= 1024 - rows / 2)).toBeGreaterThan(0);
    expect([...pixelsOf(changed).data.slice(0, 3)]).toEqual([255, 255, 255]);
  });

  test('options that are out of range are brought into it; what cannot be used is refused', () => {
    const panorama = sphere(400, 200);
    // 0 gives the default of 1024, not the lowest size.
    expect([100, 5000, 0, 700].map((size) => projectPole(panorama, 'top', { size }).width)).toEqual([
      256, 2048, 1024, 700,
    ]);
    expect(() => projectPole(panorama, 'left')).toThrow('未知极点');
    expect(() => compositePole(panorama, emptyCanvas({ width: 300, height: 200 }).canvas, 'top')).toThrow(
      '必须为正方形',
    );
    expect(splitRepairSheet(sphere(900, 450), 300).bottom.width).toBe(300);
  });
});

describe('seams', () => {
  /** Darker towards its right end, with a chequered floor whose tiles go on across the seam. */
  const room = (x: number, y: number) => {
    const tile = (Math.floor(x / 20) + Math.floor(y / 20)) % 2 ? 150 : 120;
    // The ends differ by 1.1 to 0.9. In rows where a bright tile meets a dark one, 165 lies beside
    // 108: with the 8 added to both that is 1.49 times, still under the limit of 1.6 beyond which
    // a row is ignored.
    const value = tile * (1.1 - x / 10_000);
    return [value, value, value + 10] as const;
  };

  test.each(['quick', 'advanced'] satisfies SeamMode[])('where the ends match, %s changes nothing', (mode) => {
    // In the two columns compared at each end, red is at most 0.42 from 128 and rounds to it, so
    // the step is 0.
    const panorama = sphere(2000, 1000);
    repairPanoramaSeam(panorama, mode);
    expect(apart(panorama, sphere(2000, 1000))).toBe(0);
  });

  test.each(['quick', 'advanced'] satisfies SeamMode[])(
    '%s spreads the step of colour, and keeps what is there',
    (mode) => {
      const [before, after] = [drawing(2000, 1000, room), drawing(2000, 1000, room)];
      repairPanoramaSeam(after, mode);
      const { data } = pixelsOf(after);
      const value = (x: number, y: number) => data[4 * (y * 2000 + x)] ?? 0;
      // Only the tiles' own step is left between the ends, and between neighbours there is none that was not there.
      for (const y of [300, 490, 500, 510, 700]) {
        // Which end has the bright tile changes from row to row, hence the sorting.
        const [one, other] = [value(0, y), value(1999, y)].toSorted((first, second) => first - second) as [
          number,
          number,
        ];
        expect(other / one).toBeCloseTo(150 / 120, 1);
        // Both columns lie in one tile, so a larger difference would come from the repair.
        expect(Math.abs(value(5, y) - value(6, y))).toBeLessThanOrEqual(1);
      }
      // The widest layer's share of 2000 columns: 0.028 or 0.25.
      const reach = mode === 'quick' ? 56 : 500;
      expect(apart(before, after, (x) => x >= reach && x < 2000 - reach)).toBe(0);
    },
  );

  test('a cupboard that ends at the seam is left as it is', () => {
    // 230 beside 40 is far more than 1.6 times, so each row is ignored and the step counts as 0.
    const cupboard = (x: number) => (x < 300 ? [40, 30, 20] : [230, 230, 225]) as unknown as Colour;
    const panorama = drawing(1001, 500, cupboard);
    repairPanoramaSeam(panorama, 'advanced');
    expect(apart(panorama, drawing(1001, 500, cupboard))).toBe(0);
  });
});

describe('red marks', () => {
  const RED: Colour = [255, 59, 48];
  const grey = () => [120, 120, 120] as const;
  /** Red in so many of a thousand columns of the left view. */
  const marked = (columns: number, colour = RED) => drawing(4000, 16, (x) => (x < 4 * columns ? colour : grey()));

  // The limit lies between 100 and 104 red columns of 4000. Red that was sent is taken into
  // account: growing from 800 to 1200 columns passes, though the 400 new ones alone would exceed
  // it.
  test.each([
    ['just not too much of it', marked(25), drawing(4000, 16, grey), false],
    ['more', marked(26), drawing(4000, 16, grey), true],
    ['another colour', marked(500, [200, 95, 0]), drawing(4000, 16, grey), false],
    ['a red wall that was there before', marked(60), marked(60), false],
    ['a carpet that now goes on under the tripod', marked(300), marked(200), false],
  ])('%s', (_, made, sent, isArtifact) => {
    expect(hasPanoramaRedArtifact(pixelsOf(made), pixelsOf(sent))).toBe(isArtifact);
  });
});
