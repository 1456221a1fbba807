/** How the pictures begin that services send; a point stands for any letter. */
const BEGINNINGS: Array<[beginning: RegExp, type: string]> = [
  [/^\x89PNG/, 'image/png'],
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^GIF8/, 'image/gif'],
  [/^RIFF.{4}WEBP/s, 'image/webp'],
  [/^BM/, 'image/bmp'],
  [/^.{4}ftypavi[fs]/is, 'image/avif'],
  [/^.{4}ftyp(heic|heix|hevc|mif1|msf1)/is, 'image/heic'],
];

/** The type of a picture by its first bytes; empty for anything else. */
export function imageTypeOf(bytes: Uint8Array): string {
  const letters = String.fromCharCode(...bytes.subarray(0, 12));
  return (letters.length >= 4 && BEGINNINGS.find(([beginning]) => beginning.test(letters))?.[1]) || '';
}
