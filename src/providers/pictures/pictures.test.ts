/*
 * Checks how picture texts are normalized, how a size is read from a header, and how an offered
 * aspect or size is chosen. Sharp encodes one 90 by 61 drawing in several formats when the module
 * loads, and `header` builds by hand the bytes for further cases. Both go through the same
 * normalizing code, which trusts the first bytes over the declared type.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { closestAspect, closestSizeTier } from './closest';
import { imageSizeFromDataURLHeader } from './image-size';
import { imageDataURLSignatureValid, normalizeImageDataURL } from './image-text';

const drawing = sharp({ create: { width: 90, height: 61, channels: 3, background: '#c96a5a' } });
const png = (await drawing.clone().png().toBuffer()).toString('base64');
const jpeg = (await drawing.clone().jpeg({ progressive: true }).toBuffer()).toString('base64');
/**
 * Orientation 6 asks for a quarter turn, so the stored 90 by 61 pixels have to be reported as 61
 * by 90.
 */
const standing = (await drawing.clone().withMetadata({ orientation: 6 }).jpeg().toBuffer()).toString('base64');
/**
 * The URL-safe alphabet, without padding and broken by a line feed after 300 characters:
 * normalizing has to undo all three to get `jpeg` back.
 */
const urlSafe = `${jpeg.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '').slice(0, 300)}\n${jpeg.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '').slice(300)}`;

test.each([
  ['a wrong type and a foreign alphabet', `data:image/png;base64,${urlSafe}`, `data:image/jpeg;base64,${jpeg}`],
  ['bare base64', png, `data:image/png;base64,${png}`],
  ['a sentence before it, in quotes', `"Here: data:image/png;base64,${png}"`, `data:image/png;base64,${png}`],
  ['an address', ' https://a.example/b.png ', 'https://a.example/b.png'],
  ['no picture', 'bm8gcGljdHVyZQ==', 'bm8gcGljdHVyZQ=='],
  ['words', '没有图片', '没有图片'],
  ['nothing', null, ''],
])('a picture as a text: %s', (_what, text, normal) => {
  expect(normalizeImageDataURL(text)).toBe(normal);
  // Only the results that became data URLs may count as pictures; an address, though left intact,
  // does not.
  expect(imageDataURLSignatureValid(text ?? '')).toBe(normal.startsWith('data:'));
});

/** The first bytes of a picture, which is all that is looked at. */
function header(size: number, parts: Record<number, string | number[]>): string {
  // Zero-filled, so whatever a case leaves out reads as 0. The GIF without a size thus gives 0 by
  // 0, which becomes null.
  const bytes = Buffer.alloc(size);
  // Each key is a byte offset. Latin-1 writes one byte for each character; an array of numbers
  // ignores the encoding.
  for (const [at, part] of Object.entries(parts)) Buffer.from(part as string, 'latin1').copy(bytes, Number(at));
  return bytes.toString('base64');
}

// The BMP height 195, 255, 255, 255 is -61 in little endian, the sign meaning rows from the top
// down. Extended WebP stores each side less one, so 89 stands for 90. Forty base64 characters of
// the PNG are 30 bytes, enough for the size in bytes 16 to 23; twelve are only 9.
test.each([
  ['PNG', png, { w: 90, h: 61 }],
  ['a progressive JPEG', jpeg, { w: 90, h: 61 }],
  ['a photograph from a camera held upright', standing, { w: 61, h: 90 }],
  ['GIF', header(12, { 0: 'GIF89a', 6: [90, 0, 61, 0] }), { w: 90, h: 61 }],
  ['BMP from the top down', header(30, { 0: 'BM', 18: [90, 0, 0, 0, 195, 255, 255, 255] }), { w: 90, h: 61 }],
  ['WebP', (await drawing.clone().webp().toBuffer()).toString('base64'), { w: 90, h: 61 }],
  ['lossless WebP', (await drawing.clone().webp({ lossless: true }).toBuffer()).toString('base64'), { w: 90, h: 61 }],
  ['extended WebP', header(30, { 0: 'RIFF', 8: 'WEBPVP8X', 24: [89, 0, 0, 60, 0, 0] }), { w: 90, h: 61 }],
  ['the beginning of a PNG', png.slice(0, 40), { w: 90, h: 61 }],
  ['too little', png.slice(0, 12), null],
  ['no size', header(12, { 0: 'GIF89a' }), null],
])('the size of %s', (_what, base64, size) => {
  expect(imageSizeFromDataURLHeader(`data:image/any;base64,${base64}`)).toEqual(size);
});

// Distance is measured between logarithms: from 1.5 it is about 0.12 to 4:3 and 0.17 to 16:9, so
// 4:3 wins. `auto` has the value 0 and is passed over, remaining only as the fallback.
test('the offered shape that is closest to a picture', () => {
  const aspects = ['auto', '1:1', '4:3', '3:2', '16:9', '9:16', '2:1'] as const;
  expect(closestAspect(1920 / 1080, aspects)).toBe('16:9');
  expect(closestAspect(1.5, aspects)).toBe('3:2');
  expect(closestAspect(1.5, ['auto', '1:1', '4:3', '16:9'])).toBe('4:3');
  expect(closestAspect(1.5, ['auto'])).toBe('auto');
  // 3000 reaches the 2048 of 2K, 1500 only the 1024 of 1K, and 800 neither, so it gets the
  // smallest tier.
  const sizes = [3000, 1500, 800].map((width) => closestSizeTier(width, 600, ['auto', '1K', '2K']));
  expect(sizes).toEqual(['2K', '1K', '1K']);
  expect(closestSizeTier(3000, 600, ['auto'])).toBe('auto');
});
