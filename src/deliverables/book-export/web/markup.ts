/** A part of a page that is written as a file. */
export class Markup {
  constructor(readonly text: string) {}
}

type Part = Markup | string | number | false | undefined | readonly Part[];

const MARKS: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** Writes markup around texts, which stay texts whatever stands in them. Attributes have to be in quotation marks. */
export function markup(pieces: TemplateStringsArray, ...parts: Part[]): Markup {
  return new Markup(pieces.map((piece, place) => piece + written(parts[place])).join(''));
}

function written(part: Part): string {
  if (part instanceof Markup) return part.text;
  if (typeof part === 'object') return part.map(written).join('');
  return part === undefined || part === false ? '' : String(part).replace(/[&<>"']/g, (mark) => MARKS[mark] ?? '');
}
