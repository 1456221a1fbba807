import { cssVar } from '../../engine/theme-colors';
import { linesOf } from './lines';
import { SMALL, type Words } from './pieces';

/** A line of a text as it is drawn. */
export interface Line {
  text: string;
  width: number;
}

/** So many are kept at most: of texts, their lines, and of letters, how wide they are. */
const MOST_TEXTS = 4000;
const MOST_LETTERS = 20_000;

/** By the text, then by the room and the type: to break a text anew takes longer than to draw it. */
const lines = new Map<string, Map<string, Line[]>>();
const widths = new Map<string, number>();

let ruler: CanvasRenderingContext2D | null = null;
let family = '';

/** A text broken into the lines that its box has room for. */
export function typeset(words: Words): Line[] {
  const { text, width, height, size = SMALL, lineHeight = 1 } = words;
  if (lines.size > MOST_TEXTS) lines.clear();
  const known = lines.get(text) ?? new Map<string, Line[]>();
  lines.set(text, known);
  const font = fontOf(words);
  const most = Math.max(1, Math.floor(height / (size * lineHeight)));
  const key = `${font} ${width} ${most}`;
  const set =
    known.get(key) ??
    linesOf(text, width, (part) => letterWidth(part, font), most).map((line) => ({
      text: line,
      width: measure(line.trimEnd(), font),
    }));
  known.set(key, set);
  return set;
}

export function fontOf({ size = SMALL, isBold }: Words): string {
  family ||= cssVar('--font-ui', 'sans-serif');
  return `${isBold ? 'bold ' : ''}${size}px ${family}`;
}

/** Prepares a pen for texts: they are as wide at every zoom as they are measured here. */
export function prepareForText(pen: CanvasRenderingContext2D): void {
  pen.textRendering = 'geometricPrecision';
  pen.textBaseline = 'middle';
}

function letterWidth(part: string, font: string): number {
  if (widths.size > MOST_LETTERS) widths.clear();
  const key = font + part;
  const width = widths.get(key) ?? measure(part, font);
  widths.set(key, width);
  return width;
}

function measure(text: string, font: string): number {
  ruler ??= document.createElement('canvas').getContext('2d');
  if (!ruler) return 0;
  prepareForText(ruler);
  ruler.font = font;
  return ruler.measureText(text).width;
}
