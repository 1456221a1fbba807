import { readUnlinked } from './links';

/*
 * A project or a library can come from anybody, and a small JSON file in it can hold so many values that reading them fills
 * the memory. So they are counted first. The largest projects have a tenth of what is read.
 */

const LONGEST = 2 ** 27;
const MOST_VALUES = 2 ** 22;

const QUOTE = 0x22;
const BACKSLASH = 0x5c;
const COMMA = 0x2c;
const LIST = 0x5b;
const RECORD = 0x7b;

/** What a JSON file of a project holds. Fails for a link, and with a `SyntaxError` for one that holds too much. */
export async function readForeignJSON(path: string): Promise<Buffer<ArrayBuffer>> {
  const bytes = await readUnlinked(path, LONGEST);
  refuseTooMuch(bytes);
  return bytes;
}

/** Fails with a `SyntaxError` for JSON that holds too much to be read. */
export function refuseTooMuch(bytes: Buffer): void {
  if (bytes.length > LONGEST) refuse();
  let values = 0;
  for (let at = 0; at < bytes.length; at++) {
    const letter = bytes[at];
    if (letter === QUOTE) at = endOfText(bytes, at);
    // Each value but the first follows a comma, or begins a list or a record.
    else if (letter === COMMA || letter === LIST || letter === RECORD) values++;
  }
  if (values > MOST_VALUES) refuse();
}

function refuse(): never {
  throw new SyntaxError('文件内容过大');
}

/** Where the text ends that begins at a quote. */
function endOfText(bytes: Buffer, start: number): number {
  for (let at = start + 1; ; at++) {
    at = bytes.indexOf(QUOTE, at);
    if (at < 0) return bytes.length;
    let slashes = 0;
    while (bytes[at - 1 - slashes] === BACKSLASH) slashes++;
    if (slashes % 2 === 0) return at;
  }
}
