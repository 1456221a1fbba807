import { createReadStream } from 'node:fs';
import { refuseTooMuch } from '../../desktop/main/foreign-json';

const QUOTE = 0x22;
const BACKSLASH = 0x5c;
/** What stands before a picture, within so many letters. */
const BEFORE_PICTURE = /"dataURL"\s*:\s*"$/;
const LOOKED_AT = 40;
/** Beside its pictures, no library says so much; what does would hold up the main process, which reads it as one text. */
const LONGEST_TEXT = 2 ** 27;
/** A larger picture counts as none. */
const LARGEST_PICTURE = 2 ** 29;
/** Before its first comma, a data URL has its type only. */
const LONGEST_HEAD = 100;

/**
 * What a JSON file says, however large it is. Each picture, a data URL called `dataURL`, is given to `take` as its bytes, and
 * is in the answer what that has made of it.
 */
export async function readExchangeText(path: string, take: (picture: Buffer) => Promise<string>): Promise<unknown> {
  /** All but the pictures. */
  const rest: Buffer[] = [];
  let length = 0;
  let last = '';
  let picture: PictureText | null = null;
  let isInText = false;
  let slashes = 0;
  for await (const chunk of createReadStream(path, { highWaterMark: 2 ** 20 }) as AsyncIterable<Buffer>) {
    /** What lies between pictures stays in one piece: a file can have millions of texts. */
    const kept: Buffer[] = [];
    let from = 0;
    for (let at = 0; at < chunk.length; ) {
      const quote = isInText ? closingQuote(chunk, at, slashes) : chunk.indexOf(QUOTE, at);
      const end = quote < 0 ? chunk.length : quote;
      if (picture) {
        picture.add(chunk.subarray(at, end));
        from = end;
      }
      slashes = isInText && quote < 0 ? slashesBefore(chunk, end, at, slashes) : 0;
      at = end + 1;
      if (quote < 0) continue;
      if (picture) kept.push(Buffer.from(JSON.stringify(await take(picture.bytes())).slice(1, -1)));
      isInText = !isInText;
      picture = isInText && BEFORE_PICTURE.test(lettersBefore(chunk, at, last)) ? pictureText() : null;
      if (picture) kept.push(chunk.subarray(from, at));
    }
    if (!picture) kept.push(chunk.subarray(from));
    last = lettersBefore(chunk, chunk.length, last);
    // As a copy: a part of what was read would keep all of that in memory, pictures included.
    const all = Buffer.concat(kept);
    length += all.length;
    if (length > LONGEST_TEXT) throw new Error('文件内容过大');
    rest.push(all);
  }
  const text = Buffer.concat(rest);
  refuseTooMuch(text);
  return JSON.parse(new TextDecoder().decode(text));
}

type PictureText = ReturnType<typeof pictureText>;

/** The text of a picture as it comes, decoded part by part: all at once would hold up the main process. */
function pictureText() {
  const decoded: Buffer[] = [];
  let size = 0;
  let isBegun = false;
  let isPicture = true;
  let left = '';
  const begin = () => {
    const comma = left.indexOf(',');
    isPicture = comma < 0 ? left.length <= LONGEST_HEAD : comma <= LONGEST_HEAD;
    isBegun = comma >= 0;
    left = left.slice(comma + 1);
  };
  const decode = () => {
    const whole = left.length - (left.length % 4);
    const bytes = Buffer.from(left.slice(0, whole), 'base64');
    size += bytes.length;
    decoded.push(bytes);
    left = left.slice(whole);
    isPicture = size <= LARGEST_PICTURE;
  };
  return {
    add(part: Buffer): void {
      if (!isPicture) return;
      // Some programs write each slash with a backslash before it.
      left += part.toString('latin1').replaceAll('\\', '');
      if (!isBegun) begin();
      if (isBegun && isPicture) decode();
      if (!isPicture) decoded.length = 0;
    },
    /** None for what is no picture. */
    bytes: () => (isBegun && isPicture ? Buffer.concat([...decoded, Buffer.from(left, 'base64')]) : Buffer.alloc(0)),
  };
}

/** Where a text ends; below 0 when that is not in this chunk. */
function closingQuote(chunk: Buffer, from: number, before: number): number {
  let quote = chunk.indexOf(QUOTE, from);
  while (quote >= 0 && slashesBefore(chunk, quote, from, before) % 2 === 1) quote = chunk.indexOf(QUOTE, quote + 1);
  return quote;
}

/** The last letters before a place; `before` stands at the end of the chunk before. */
function lettersBefore(chunk: Buffer, place: number, before: string): string {
  const letters = chunk.toString('latin1', Math.max(0, place - LOOKED_AT), place);
  return place < LOOKED_AT ? (before + letters).slice(-LOOKED_AT) : letters;
}

/** How many backslashes lead to a place; `before` of them stand at the end of the chunk before. */
function slashesBefore(chunk: Buffer, place: number, from: number, before: number): number {
  let at = place;
  while (at > from && chunk[at - 1] === BACKSLASH) at -= 1;
  return place - at + (at === from ? before : 0);
}
