const FORBIDDEN = /[\\/:*?"<>|\p{Cc}]/gu;
/** Windows keeps these for devices, whatever extension follows. */
const RESERVED = /^(con|prn|aux|nul|com[\d¹²³]|lpt[\d¹²³])(?= *(\.|$))/i;
const HALF_CHARACTER = /[\uD800-\uDBFF]$/;

/** A text as a file's name on every platform, to be followed by an extension. Empty when nothing is left of it. */
export function asFileName(text: string, longest: number): string {
  const name = text.replace(FORBIDDEN, '-').trim().slice(0, longest);
  return withoutDevice(name.replace(HALF_CHARACTER, ''));
}

/** A text as a folder's name on every platform. Windows would take one with a dot at its end for another folder. */
export function asFolderName(text: string): string {
  return withoutDevice(text.replace(FORBIDDEN, '_').replace(/[. ]+$/, '')) || '_';
}

/** What the user calls a file: without the ending of its name. */
export function fileTitle(name = ''): string {
  return name.replace(/\.[^.]*$/, '');
}

/** The name with a mark when it, or its first part, is a device on Windows. */
export function withoutDevice(name: string): string {
  return name.replace(RESERVED, '$&_');
}
