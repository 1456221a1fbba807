import { linesOf, type Measure } from '../../../canvas/cards/lines';
import type { PageLine, PageText } from './piece';

/** How a text is set. */
export interface Type {
  size: number;
  color: string;
  weight?: 400 | 500 | 700;
  isSerif?: boolean;
  /** From one line to the next, as a multiple of the size. */
  leading?: number;
}

interface TextPlace {
  /** Where the first line's letters begin: their left end, or the right one with `align`, and their top. */
  x: number;
  y: number;
  width: number;
  align?: 'right';
  /** What needs more lines ends in an ellipsis; 1 unless told otherwise. */
  most?: number;
  /** Down to this part of its size, a text that is too long is set smaller first. */
  least?: number;
  /** All lines but a paragraph's last end where the place does. */
  isJustified?: boolean;
}

/** Of a character's height, so much stands above the line. */
const ASCENT = 0.88;
/** Between paragraphs, in lines. */
const PARAGRAPH_GAP = 0.5;
/** Lines are stretched by no more than this part of their width. */
const MOST_STRETCH = 0.13;
/** To take in a last line of one or two characters, a paragraph's lines are made so much longer, or shorter. */
const TIGHTER = [1.012, 1.024, 1.036, 0.95];
const FORLORN = 3;

/** How much smaller a text is set at each try. */
const SMALLER = 0.96;
/** A title is set smaller down to this to have one line, and narrower by these to have even ones. */
const ONE_LINE = 0.85;
const EVENER = [0.4, 0.45, 0.5, 0.55, 0.6, 0.65, 0.7, 0.75, 0.8, 0.85, 0.9, 0.95];

const segments = new Intl.Segmenter('zh', { granularity: 'word' });
const ENDING = /^[\s的/、。，．：；！？）］】》」』”’…·,.:;!?)\]%㎡]/u;
/** A house's number is whole: B3-2-2704. */
const BEGINNING = /([（［【《「『“‘([A-Za-z0-9一二三四五六七八九十壹与和]|[A-Za-z0-9][-–#])$/u;
const ALONE = /^\p{Script=Han}$/u;
/** What makes a word of another: 儿童房, 样板间. */
const SUFFIX = /^[式间房室厅风感区]$/u;
const NUMBER = /^[A-Za-z0-9一二三四五六七八九十壹]/;
/** The blank between a number and what it counts: 15 cm, 1.1 米. It holds them together while lines are broken. */
const COUNTED = /(?<=\d) (?=\p{L})/gu;
/** Between the names of rooms that a title is made of: 客厅 / 餐厅. */
const BEHIND_NAME = /(?<= \/ )/;
/** Words of the trade that dictionaries take apart. */
const OWN_WORDS = /(软装|硬装|精装|整装|户型|全屋|大平层|号楼|号院)/;

/** How wide parts of texts are, by their font: a page is laid out in several ways before the best is taken. */
const widths = new Map<string, Map<string, number>>();
const MOST_FONTS = 60;
const MOST_PARTS = 5000;

let ruler: CanvasRenderingContext2D | null = null;

/** Where a text of some size begins, so that its first line stands on this one. */
export function topOnLine(line: number, size: number): number {
  return line - size * ASCENT;
}

/** Breaks a text into lines as Chinese texts are set. Its box tells where the next one can begin. */
export function setText(text: string, type: Type, place: TextPlace): PageText {
  const { width, most = 1, least = 1 } = place;
  const paragraphs = paragraphsOf(most === 1 ? text.replaceAll(/\s+/g, ' ') : text.replaceAll(COUNTED, '\u00a0'));
  let set = linesIn(paragraphs, type, width, Number.POSITIVE_INFINITY);
  let fitting = type;
  while (set.length > most && fitting.size * SMALLER >= type.size * least) {
    fitting = { ...fitting, size: fitting.size * SMALLER };
    set = linesIn(paragraphs, fitting, width, Number.POSITIVE_INFINITY);
  }
  if (set.length > most) set = linesIn(paragraphs, fitting, width, most);
  return laidOut(set, fitting, place);
}

/**
 * Sets a title: a little smaller if it has one line then, else in lines of about the same length, which end with a word. Only
 * what is too long for that at its smallest is cut.
 */
export function setTitle(text: string, type: Type, place: TextPlace): PageText {
  const { width, most = 1, least = 1 } = place;
  const whole = text.trim();
  const inOneLine = setText(whole, type, { ...place, most: 1, least: most === 1 ? least : Math.max(least, ONE_LINE) });
  if (most === 1 || inOneLine.lines[0]?.text === whole) return inOneLine;
  for (let size = sizeForNames(whole, type, place); size >= type.size * least; size *= SMALLER) {
    const sized = { ...type, size };
    const words = titleWords(whole, sized, width);
    const lines = titleLines(words, sized, width);
    if (lines.length > most) continue;
    const even = EVENER.find((part) => titleLines(words, sized, width * part).length === lines.length) ?? 1;
    return setText(titleLines(words, sized, width * even).join('\n'), sized, place);
  }
  return setText(whole, type, place);
}

/** How large a title of several names is, so that the longest has a line of its own. One that is too long for that breaks. */
function sizeForNames(text: string, type: Type, { width, least = 1 }: TextPlace): number {
  const names = text.split(BEHIND_NAME);
  const longest = Math.max(...names.map((name) => measureIn(fontOf(type))(name.trimEnd())));
  const part = (width / longest) * 0.99;
  return names.length > 1 && part >= least && part < 1 ? type.size * part : type.size;
}

/** What a title's lines are made of: of several names, each is whole where a line has room for it. */
function titleWords(text: string, type: Type, width: number): string[] {
  const measure = measureIn(fontOf(type));
  return text.split(BEHIND_NAME).flatMap((name) => (measure(name.trimEnd()) > width ? wordsOf(name) : name));
}

function titleLines(words: readonly string[], type: Type, width: number): string[] {
  const measure = measureIn(fontOf(type));
  const lines: string[] = [];
  let line = '';
  for (const word of words) {
    if (line && measure((line + word).trimEnd()) > width) {
      lines.push(line.trim());
      line = '';
    }
    line += word;
  }
  // A dot that parts two names is not left at a line's end.
  return [...lines.map((one) => one.replace(/\s*·$/, '')), line.trim()].flatMap((one) => linesOf(one, width, measure));
}

/** The words of a text, each with the signs that stand with it, and with its number or letter: 12栋, A户型. */
export function wordsOf(text: string): string[] {
  const parts = text
    .split(OWN_WORDS)
    .flatMap((part, place) => (place % 2 ? part : Array.from(segments.segment(part), ({ segment }) => segment)));
  const words: string[] = [];
  for (const [place, part] of parts.entries()) {
    const before = words.at(-1) ?? '';
    // Two characters on their own are mostly a name that no dictionary has: 云顶, 入户.
    const isName = ALONE.test(parts[place - 1] ?? '') && ALONE.test(part) && !NUMBER.test(part);
    const belongs = isName || ENDING.test(part) || SUFFIX.test(part) || BEGINNING.test(before);
    if (before && belongs) words[words.length - 1] = before + part;
    else words.push(part);
  }
  return words;
}

/** The paragraphs of a text that blank lines part. */
export function layoutConceptParagraphs(text: unknown): string[] {
  return String(text ?? '')
    .trim()
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean);
}

/** Whatever is measured or drawn before the book's typefaces are there has other letters. */
export async function loadTypefaces(): Promise<void> {
  const faces = ['400 20px "VIRDA Sans"', '500 20px "VIRDA Sans"', '700 20px "VIRDA Sans"', '700 20px "VIRDA Serif"'];
  await Promise.all(faces.map((face) => document.fonts.load(face, '岚筑A·')));
}

/** Whether more was to be said than there was room for. */
export function isCut({ lines }: Pick<PageText, 'lines'>): boolean {
  return !!lines.at(-1)?.text.endsWith('…');
}

function fontOf({ size, weight = 400, isSerif }: Type): string {
  return isSerif ? `700 ${size}px "VIRDA Serif", serif` : `${weight} ${size}px "VIRDA Sans", sans-serif`;
}

interface SetLine {
  text: string;
  width: number;
  /** Whether a paragraph ends or begins with it. */
  isLast: boolean;
  isFirst: boolean;
}

function paragraphsOf(text: string): string[] {
  return layoutConceptParagraphs(text.replaceAll('\r\n', '\n'));
}

function linesIn(paragraphs: readonly string[], type: Type, width: number, most: number): SetLine[] {
  const measure = measureIn(fontOf(type));
  const set: SetLine[] = [];
  for (const [place, paragraph] of paragraphs.entries()) {
    const left = most - set.length;
    let lines = withoutForlornEnd(paragraph, width, measure);
    const isCut = lines.length > left || (lines.length === left && place < paragraphs.length - 1);
    if (isCut) lines = linesOf(paragraphs.slice(place).join(''), width, measure, left);
    for (const [line, text] of lines.entries()) {
      set.push({ text, width: measure(text), isFirst: line === 0, isLast: line === lines.length - 1 });
    }
    if (isCut) break;
  }
  return set;
}

/** No paragraph ends with a line of one or two characters if its other lines can take that in. */
function withoutForlornEnd(paragraph: string, width: number, measure: Measure): string[] {
  const brokenAt = (factor: number) => linesOf(paragraph, width * factor, measure).map((line) => line.trimEnd());
  const usual = brokenAt(1);
  const isFine = (lines: readonly string[]) => lines.length === 1 || (lines.at(-1) ?? '').length >= FORLORN;
  if (isFine(usual)) return usual;
  return TIGHTER.map(brokenAt).find(isFine) ?? usual;
}

function laidOut(set: readonly SetLine[], type: Type, place: TextPlace): PageText {
  const { size, leading = 1.5, color } = type;
  const step = size * leading;
  let top = place.y;
  const lines = set.map(({ text, width, isFirst, isLast }, line): PageLine => {
    if (line > 0) top += step * (isFirst ? 1 + PARAGRAPH_GAP : 1);
    const left = place.width - width;
    const isStretched = left < 0 || (place.isJustified && !isLast && left < place.width * MOST_STRETCH);
    return {
      text: text.replaceAll('\u00a0', ' '),
      x: place.align === 'right' ? place.x - width : place.x,
      y: top + size * ASCENT,
      width: isStretched ? place.width : width,
      spacing: isStretched ? left / Math.max(1, [...text].length - 1) : 0,
    };
  });
  const x = place.align === 'right' ? place.x - place.width : place.x;
  const height = set.length > 0 ? top + size - place.y : 0;
  return { x, y: place.y, width: place.width, height, lines, font: fontOf(type), color };
}

function measureIn(font: string): Measure {
  if (widths.size > MOST_FONTS) widths.clear();
  const known = widths.get(font) ?? new Map<string, number>();
  widths.set(font, known);
  if (known.size > MOST_PARTS) known.clear();
  return (text) => {
    const width = known.get(text) ?? measured(text, font);
    known.set(text, width);
    return width;
  };
}

function measured(text: string, font: string): number {
  ruler ??= document.createElement('canvas').getContext('2d');
  if (!ruler) return 0;
  ruler.textRendering = 'geometricPrecision';
  ruler.font = font;
  return ruler.measureText(text).width;
}
