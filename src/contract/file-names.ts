const FORBIDDEN = /[\\/:*?"<>|\p{Cc}]/gu;
/** Windows keeps these for devices, whatever extension follows. */
const RESERVED = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;
const HALF_CHARACTER = /[\uD800-\uDBFF]$/;

/** A text as a file's name on every platform, to be followed by an extension. Empty when nothing is left of it. */
export function asFileName(text: string, longest: number): string {
  const name = text.replace(FORBIDDEN, '-').trim().slice(0, longest);
  return name.replace(HALF_CHARACTER, '').replace(RESERVED, '$&_');
}
