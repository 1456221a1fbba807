import { cssVar } from '../stage/theme-colors';
import { linesOf, type Measure } from './lines';
import { SMALL_TEXT, type Words } from './pieces';

/** A line of a text as it is drawn. */
interface Line {
  text: string;
  width: number;
}

/** How many are kept at most: of texts, their lines, and of letters, how wide they are. */
const MOST_TEXTS = 4000;
const MOST_LETTERS = 20_000;

/** No card has room for more of one text. The rest of a whole file that was pasted into a note is not even looked at. */
const MOST_SEEN = 10_000;

/** By the text, then by the room and the type: to break a text anew takes longer than to draw it. */
const lines = new Map<string, Map<string, Line[]>>();
const widths = new Map<string, Map<string, number>>();

let ruler: CanvasRenderingContext2D | null = null;
let family = '';

/** A text broken into the lines that its box has room for. */
export function typeset(words: Words): Line[] {
  const { text, width, height, size = SMALL_TEXT, lineHeight = 1 } = words;
  if (lines.size > MOST_TEXTS) lines.clear();
  const known = lines.get(text) ?? new Map<string, Line[]>();
  lines.set(text, known);
  const font = fontOf(words);
  const most = Math.max(1, Math.floor(height / (size * lineHeight)));
  const key = `${font} ${width} ${most}`;
  const set =
    known.get(key) ??
    linesOf(text.slice(0, MOST_SEEN), width, letterWidths(font), most).map((line) => ({
      text: line,
      width: measure(line.trimEnd(), font),
    }));
  known.set(key, set);
  return set;
}

/** Texts are set anew: their typeface has come, and another one has stood in for it. */
export function forgetLines(): void {
  lines.clear();
  widths.clear();
}

export function fontOf({ size = SMALL_TEXT, isBold }: Words): string {
  family ||= cssVar('--font-ui', 'sans-serif');
  return `${isBold ? 'bold ' : ''}${size}px ${family}`;
}

/** Prepares a pen for texts: they are as wide at every zoom as they are measured here. */
export function prepareForText(pen: CanvasRenderingContext2D): void {
  pen.textRendering = 'geometricPrecision';
  pen.textBaseline = 'middle';
}

function letterWidths(font: string): Measure {
  const known = widths.get(font) ?? new Map<string, number>();
  widths.set(font, known);
  if (known.size > MOST_LETTERS) known.clear();
  return (part) => {
    const width = known.get(part) ?? measure(part, font);
    known.set(part, width);
    return width;
  };
}

function measure(text: string, font: string): number {
  ruler ??= document.createElement('canvas').getContext('2d');
  if (!ruler) return 0;
  prepareForText(ruler);
  ruler.font = font;
  return ruler.measureText(text).width;
}
