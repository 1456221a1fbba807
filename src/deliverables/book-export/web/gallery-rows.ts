/** A row of pictures is about so many times as wide as high. */
const USUAL = 2.9;

/** One that is narrower than this does not fill the width: its pictures would be higher than a window. */
export const NARROWEST = 1.5;

/** Lays pictures in rows of even height, in their order. A shape is a picture's width for a height of 1. */
export function galleryRows<Picture extends { shape: number }>(pictures: readonly Picture[]): Picture[][] {
  /** The best rows for the first pictures, by how many these are. */
  const best: { cost: number; rows: Picture[][] }[] = [{ cost: 0, rows: [] }];
  for (let end = 1; end <= pictures.length; end += 1) {
    const endings = best.map(({ cost, rows }, start) => {
      const row = pictures.slice(start, end);
      return { cost: cost + Math.log(widthOf(row) / USUAL) ** 2, rows: [...rows, row] };
    });
    best.push(endings.reduce((least, each) => (each.cost < least.cost ? each : least)));
  }
  return best.at(-1)?.rows ?? [];
}

/** Of a row that is 1 high. */
export function widthOf(row: readonly { shape: number }[]): number {
  return row.reduce((sum, { shape }) => sum + shape, 0);
}
