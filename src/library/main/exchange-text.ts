import { createReadStream } from 'node:fs';

const QUOTE = 0x22;
const BACKSLASH = 0x5c;
/** What stands before a picture, within so many letters. */
const BEFORE_PICTURE = /"dataURL"\s*:\s*"$/;
const LOOKED_AT = 40;
/** No text can be longer. */
const LONGEST = 2 ** 29 - 25;

/**
 * What a JSON file says, however large it is: each text called `dataURL` is given to `take` when its turn comes, and
 * stands in the answer as what that has made of it.
 */
export async function readExchangeText(path: string, take: (text: string) => Promise<string>): Promise<unknown> {
  /** All but the pictures, and the last letters of it. */
  const rest: Buffer[] = [];
  let last = '';
  /** What has come so far of a picture. */
  let picture: Buffer[] | null = null;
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
      if (picture) picture.push(part);
      else keep(part);
      slashes = isInText && quote < 0 ? slashesBefore(chunk, end, at, slashes) : 0;
      at = end + 1;
      if (quote < 0) continue;
      if (picture) keep(Buffer.from(JSON.stringify(await take(textOf(picture))).slice(1, -1)));
      keep(chunk.subarray(quote, quote + 1));
      isInText = !isInText;
      picture = isInText && BEFORE_PICTURE.test(last) ? [] : null;
    }
  }
  return JSON.parse(
    Buffer.concat(rest)
      .toString()
      .replace(/^\uFEFF/, ''),
  );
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

/** Pictures have no other signs that are written in two ways. */
function textOf(parts: Buffer[]): string {
  const length = parts.reduce((sum, part) => sum + part.length, 0);
  return length > LONGEST ? '' : Buffer.concat(parts).toString('latin1').replaceAll('\\/', '/');
}
