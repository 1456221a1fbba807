import { randomUUID } from 'node:crypto';
import { imageTypeOf } from '../../contract/image-type';
import { RECEIVED } from '../../contract/services';
import { withoutKeysInNotes } from './picture-notes';

/** A shorter text is no picture. */
const SHORTEST = 100;
/** From so many letters on, a picture is looked for before the answer is read. */
const LARGE = 2 ** 16;
/** How many letters an answer has at most beside its long texts. */
const MOST_BESIDE = 2 ** 24;
const BACKSLASH = 0x5c;
/** So many letters show whether a text is base64. */
const SAMPLE = 1000;
const DATA_URL = /^data:image\/[\w.+-]+;base64,([\w+/=\s-]+)/;

/** An answer without its pictures: their addresses stand for them. */
export interface ReadAnswer {
  text: string;
  pictures: { address: string; bytes: Uint8Array }[];
}

/** Takes the pictures out of a service's answer, and the keys out of the pictures. */
export function readAnswer(body: Buffer, keys: RegExp): ReadAnswer {
  const pictures: ReadAnswer['pictures'] = [];
  if (isEndless(body)) return { text: body.toString('utf8', 0, LARGE), pictures };
  const take = (bytes: Buffer) => {
    const address = `${RECEIVED}/${randomUUID()}`;
    pictures.push({ address, bytes: withoutKeysInNotes(bytes, keys) });
    return address;
  };
  const text = withoutLargePictures(body, take);
  const lifted = withoutPictures(text, take);
  return { text: pictures.length > 0 ? lifted : text, pictures };
}

/** Whether an answer is rubbish that goes on and on. To read it would take all memory. */
export function isEndless(body: Buffer): boolean {
  if (body.length <= MOST_BESIDE) return false;
  let long = 0;
  for (const { start, end } of textsIn(body)) {
    if (start - long > MOST_BESIDE) return true;
    if (end - start > LARGE) long += end - start;
  }
  return body.length - long > MOST_BESIDE;
}

/**
 * The body as a text, in which addresses stand for the largest pictures. They are taken out where they lie: an answer of
 * many megabytes that is read as a text first holds up all others.
 */
function withoutLargePictures(body: Buffer, take: (picture: Buffer) => string): string {
  const parts: string[] = [];
  let rest = 0;
  for (const { start, end } of textsIn(body)) {
    const picture = end - start > LARGE && onlyPicture(body.toString('latin1', start, end));
    if (picture) {
      parts.push(body.toString('utf8', rest, start), take(picture));
      rest = end;
    }
  }
  return parts.join('') + body.toString('utf8', rest);
}

/** The texts of a JSON, without their quotes. */
function* textsIn(body: Buffer): Generator<{ start: number; end: number }> {
  for (let start = body.indexOf('"') + 1; start > 0; ) {
    const end = endOfText(body, start);
    yield { start, end };
    start = body.indexOf('"', end + 1) + 1;
  }
}

/** Where the quote stands that ends a text of a JSON. */
function endOfText(body: Buffer, start: number): number {
  let end = body.indexOf('"', start);
  while (end > 0 && body[end - 1] === BACKSLASH) end = body.indexOf('"', end + 1);
  return end < 0 ? body.length : end;
}

/** The picture that a text is, and nothing else. */
function onlyPicture(text: string): Buffer | null {
  const [head = ''] = /^data:image\/[\w.+-]+;base64,/.exec(text.slice(0, SHORTEST)) ?? [];
  const beginning = Buffer.from(text.slice(head.length, head.length + SHORTEST), 'base64');
  return imageTypeOf(beginning) && !text.includes('\\') ? Buffer.from(text.slice(head.length), 'base64') : null;
}

function withoutPictures(answer: string, take: (picture: Buffer) => string): string {
  try {
    return JSON.stringify(
      JSON.parse(answer, (_name, value) => (typeof value === 'string' ? lift(value, take) : value)),
    );
  } catch {
    // A stream that nobody has asked for can hold one, too. Those of a web page are its own.
    return /^\s*</.test(answer) ? answer : lift(answer, take);
  }
}

/** Services send pictures as data URLs, which may stand among words, or as bare base64. */
function lift(text: string, take: (picture: Buffer) => string): string {
  if (text.length < SHORTEST) return text;
  const start = text.indexOf('data:image/');
  const [found = '', digits = ''] = start < 0 ? [] : (DATA_URL.exec(text.slice(start)) ?? []);
  if (!found && /[^\w+/=\s-]/.test(text.slice(0, SAMPLE))) return text;
  const picture = Buffer.from(found ? digits : text, 'base64');
  return imageTypeOf(picture) ? text.replace(found || text, take(picture)) : text;
}
