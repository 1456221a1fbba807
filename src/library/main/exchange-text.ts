import { createReadStream } from 'node:fs';

const QUOTE = 0x22;
const BACKSLASH = 0x5c;
/** What stands before a picture, within so many letters. */
const BEFORE_PICTURE = /"dataURL"\s*:\s*"$/;
const LOOKED_AT = 40;

/**
 * What a JSON file says, however large it is. Each picture, a data URL called `dataURL`, is given to `take` as its bytes, and
 * is in the answer what that has made of it.
 */
export async function readExchangeText(path: string, take: (picture: Buffer) => Promise<string>): Promise<unknown> {
  /** All but the pictures, and the last letters of it. */
  const rest: Buffer[] = [];
  let last = '';
  let picture: PictureText | null = null;
  let isInText = false;
  let slashes = 0;
  const keep = (part: Buffer) => {
    rest.push(part);
    last = (last + part.toString('latin1', Math.max(0, part.length - LOOKED_AT))).slice(-LOOKED_AT);
  };
  for await (const chunk of createReadStream(path, { highWaterMark: 2 ** 20 }) as AsyncIterable<Buffer>) {
    for (let at = 0; at < chunk.length; ) {
      const quote = isInText ? closingQuote(chunk, at, slashes) : chunk.indexOf(QUOTE, at);
      const end = quote < 0 ? chunk.length : quote;
      const part = chunk.subarray(at, end);
      if (picture) picture.add(part);
      else keep(part);
      slashes = isInText && quote < 0 ? slashesBefore(chunk, end, at, slashes) : 0;
      at = end + 1;
      if (quote < 0) continue;
      if (picture) keep(Buffer.from(JSON.stringify(await take(picture.bytes())).slice(1, -1)));
      keep(chunk.subarray(quote, quote + 1));
      isInText = !isInText;
      picture = isInText && BEFORE_PICTURE.test(last) ? pictureText() : null;
    }
  }
  const text = Buffer.concat(rest).toString();
  return JSON.parse(text.replace(/^\uFEFF/, ''));
}

type PictureText = ReturnType<typeof pictureText>;

/** The text of a picture as it comes, decoded part by part: all at once would hold up the main process. */
function pictureText() {
  const decoded: Buffer[] = [];
  let isBegun = false;
  let left = '';
  return {
    add(part: Buffer): void {
      // Some programs write each slash with a backslash before it.
      left += part.toString('latin1').replaceAll('\\', '');
      if (!isBegun) {
        const comma = left.indexOf(',');
        if (comma < 0) return;
        isBegun = true;
        left = left.slice(comma + 1);
      }
      const whole = left.length - (left.length % 4);
      decoded.push(Buffer.from(left.slice(0, whole), 'base64'));
      left = left.slice(whole);
    },
    bytes: () => Buffer.concat([...decoded, Buffer.from(isBegun ? left : '', 'base64')]),
  };
}

/** Where a text ends; below 0 when that is not in this chunk. */
function closingQuote(chunk: Buffer, from: number, before: number): number {
  let quote = chunk.indexOf(QUOTE, from);
  while (quote >= 0 && slashesBefore(chunk, quote, from, before) % 2 === 1) quote = chunk.indexOf(QUOTE, quote + 1);
  return quote;
}

/** How many backslashes lead to a place; `before` of them stand at the end of the chunk before. */
function slashesBefore(chunk: Buffer, place: number, from: number, before: number): number {
  let at = place;
  while (at > from && chunk[at - 1] === BACKSLASH) at -= 1;
  return place - at + (at === from ? before : 0);
}
