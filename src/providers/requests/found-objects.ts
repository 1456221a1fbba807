/** What a model has found in pictures, as it writes it: a list of objects with boxes, whatever stands around it. */
import { isRecord, parseJSON } from '../../contract/plain';

/** Scales that models use for shares, beside that of 0 to 1: percent, and thousandths. Beyond them, they count pixels. */
const SCALES = [100, 1000];

/** No find lies within more objects; each of those is read with all that it holds. */
const DEEPEST = 10;

/** What is no more than that is meant to lie within the picture. */
const OVER_THE_EDGE = 1.5;

/** A text ends where JSON goes on behind it. A comma behind the last of several is one too many. */
const PART = /(?<quoted>"(?:\\.|[^\\]){0,2000}?"(?=\s*(?:[,:\]}]|$)))|(?<surplus>,(?=\s*[\]}]))/sy;

/** Every object that is whole in a model's words, and whether these end within one. */
export function completeObjects(text: string) {
  const objects: Record<string, unknown>[] = [];
  /** What has been read of each object that is open, the outermost first. */
  const open: string[] = [];
  for (let at = 0; at < text.length; ) {
    PART.lastIndex = at;
    const { quoted = null, surplus = null } = (open.length > 0 && PART.exec(text)?.groups) || {};
    const part = quoted ?? surplus ?? text.charAt(at);
    at += part.length;
    if (part === '{') open.push('');
    if (open.length === 0 || surplus) continue;
    open.push(open.pop() + (quoted ? requoted(quoted) : part));
    if (part !== '}') continue;
    const whole = open.pop() ?? '';
    const object = open.length < DEEPEST ? parseJSON(whole) : null;
    if (isRecord(object)) objects.push(object);
    if (open.length > 0) open.push(open.pop() + whole);
  }
  return { objects, isCutOff: open.length > 0 || text.lastIndexOf('[') > text.lastIndexOf(']') };
}

/** Quotation marks and line breaks within a text, which models write as they are, take the form that they have in JSON. */
function requoted(quoted: string): string {
  const words = quoted.slice(1, -1).replace(/\\.|"/gs, (sign) => (sign === '"' ? '\\"' : sign));
  return `"${words.replace(/\s/g, ' ')}"`;
}

/**
 * From which number an answer counts the pictures, and what is 1 for it in a box; 0 for pixels. The question calls the first
 * picture 1; some count from 0 all the same.
 */
export function countedIn(objects: readonly Record<string, unknown>[]): { first: number; scale: number } {
  const edges = objects.flatMap(({ box }) => (Array.isArray(box) ? box.map(Number).filter(Number.isFinite) : []));
  const most = Math.max(0, ...edges);
  return {
    first: objects.some(({ image }) => numberIn(image) === 0) ? 0 : 1,
    scale: most <= OVER_THE_EDGE ? 1 : (SCALES.find((scale) => most <= scale) ?? 0),
  };
}

/** Also of "2 把" and "效果图 2"; not a number without any. */
export function numberIn(value: unknown): number {
  return Number(/\d+(?:\.\d+)?/.exec(String(value))?.[0] ?? Number.NaN);
}
