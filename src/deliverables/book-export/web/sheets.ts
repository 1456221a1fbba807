import type { Box } from '../../../canvas/stage/view/box';
import { arrangePage } from '../../books/pages/arranging';

/** What a page of the book has on a sheet of paper that lies across, in the units of books. The styles have the same sizes. */
const SHEET = { width: 1460, gap: 16, column: 320 };
/** Captions: their characters, their lines, what is beside and above them, and how many lines they get. */
const CAPTION = { size: 17, line: 24, beside: 40, above: 20, most: 6 };
/** The first of a section stands below its heading. */
const HEIGHTS = { first: 802, next: 984 };
const UNITS_IN_MM = SHEET.width / 273;
/** How large characters are there, and how far the lines of a text are apart. */
const [CHARACTER, LINE, TITLE] = [21, 36, 31];
/** What a title takes beside its lines. */
const ABOVE = 60;
/** In a narrower place, the text stands below its title. */
const COLUMN = 840;
const BESIDE_TITLE = 0.66;

interface Shown {
  shape: number;
  caption: string;
}

const linesIn = (text: string, size: number, width: number) => Math.ceil((text.length * size) / width);

/** Where pictures and words stand when the page is printed: as in the book, however the browser shows them. */
export function onSheet(
  pictures: readonly Shown[],
  words: { title: string; body: string },
  place: keyof typeof HEIGHTS,
) {
  for (let lines = 1; ; ) {
    const arranged = arrangement(pictures, words, HEIGHTS[place], CAPTION.above + lines * CAPTION.line);
    const needed = pictures.map(({ caption }, picture) =>
      linesIn(caption, CAPTION.size, (arranged.boxes[picture]?.width ?? 0) - CAPTION.beside),
    );
    // All of a page is arranged anew each time, and takes a while.
    const wanted = Math.min(CAPTION.most, Math.max(...needed));
    if (wanted <= lines) return arranged;
    lines = wanted;
  }
}

function arrangement(
  pictures: readonly Shown[],
  { title, body }: { title: string; body: string },
  height: number,
  strip: number,
) {
  const shapes = pictures.map(({ shape }) => shape);
  return arrangePage(shapes, {
    ...SHEET,
    height,
    strip,
    wordsIn(width) {
      if (!body) return 0;
      const wide = isColumn(width) ? width : width * BESIDE_TITLE;
      const text = linesIn(body, CHARACTER, wide) * LINE;
      const heading = title ? ABOVE + linesIn(title, TITLE, wide) * TITLE * 1.4 : 0;
      return isColumn(width) ? heading + text : Math.max(heading, text);
    },
  });
}

export function isColumn(width: number): boolean {
  return width < COLUMN;
}

/** A place as the styles take it: in parts of the sheet's width, and how far down it is. */
export function printedAt({ x, y, width }: Box = { x: 0, y: 0, width: 0, height: 0 }): string {
  const part = (value: number) => `${((100 * value) / SHEET.width).toFixed(2)}%`;
  return `--left:${part(x)};--top:${(y / UNITS_IN_MM).toFixed(1)}mm;--across:${part(width)}`;
}
