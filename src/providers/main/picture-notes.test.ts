import { crc32, deflateSync } from 'node:zlib';
import sharp, { type Sharp } from 'sharp';
import { expect, test } from 'vitest';
import { effortOf } from '../../contract/test-effort';
import { withoutNotes } from './picture-notes';

const XMP = '<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF>31.2304 121.4737</rdf:RDF></x:xmpmeta>';
const EXIF = {
  IFD0: { Make: 'Camera of Fang' },
  IFD3: { GPSLatitude: '31/1 13/1 49/1', GPSLongitude: '121/1 28/1 25/1' },
};
const PRIVATE = /Fang|31\.2304|FILM/;

/** A photograph of 40 × 30 that was taken in Shanghai with the camera held upright, in colours that few screens have. */
function photograph(): Sharp {
  const pixels = Buffer.from(Array.from({ length: 40 * 30 * 3 }, (_, at) => (at * 7) % 251));
  return sharp(pixels, { raw: { width: 40, height: 30, channels: 3 } })
    .withIccProfile('p3')
    .withExif(EXIF)
    .withMetadata({ orientation: 6 })
    .withXmp(XMP);
}

test.each<[type: string, picture: Sharp]>([
  ['JPEG', photograph().jpeg()],
  ['JPEG that comes in several scans', photograph().jpeg({ progressive: true })],
  ['PNG', photograph().png()],
  ['WebP', photograph().webp()],
  ['WebP without loss', photograph().webp({ lossless: true })],
])('a %s does not tell where it was taken, stays upright and keeps its colours', async (_type, picture) => {
  const made = await picture.toBuffer();
  const taken = Buffer.concat([made, Buffer.from(made.toString('latin1', 0, 4) === 'RIFF' ? '' : 'FILM of that day')]);
  expect(taken.toString('latin1')).toMatch(PRIVATE);
  const sent = withoutNotes(taken);
  expect(sent.toString('latin1')).not.toMatch(PRIVATE);
  const [before, after] = await Promise.all([taken, sent].map((each) => sharp(each).metadata()));
  expect(after).toMatchObject({ orientation: 6, width: 40, height: 30, icc: before?.icc });
  const [seen, same] = await Promise.all([taken, sent].map((each) => sharp(each).raw().toBuffer()));
  expect(same?.equals(seen ?? Buffer.alloc(0))).toBe(true);
  expect(withoutNotes(sent).equals(sent)).toBe(true);
});

test('what moves goes on moving, and what is cut short or damaged stays as it is', async () => {
  const frames = Buffer.alloc(8 * 8 * 2 * 3, 90).fill(200, 0, 8 * 8 * 3);
  const made = await sharp(frames, { raw: { width: 8, height: 16, channels: 3, pageHeight: 8 } })
    .gif({ loop: 3, delay: [100, 100] })
    .toBuffer();
  const comment = Buffer.from('\x21\xfe\x07 31.230\x00', 'latin1');
  const noted = Buffer.concat([made.subarray(0, -1), comment, made.subarray(-1)]);
  expect(withoutNotes(noted).equals(made)).toBe(true);
  const jpeg = await sharp(frames, { raw: { width: 8, height: 16, channels: 3 } })
    .jpeg()
    .toBuffer();
  for (const damaged of [
    jpeg.subarray(0, -9),
    jpeg.subarray(0, 40),
    Buffer.from('\xff\xd8\xff\xff\xff\xe1', 'latin1'),
  ]) {
    expect(withoutNotes(damaged).equals(damaged)).toBe(true);
  }
});

test('thousands of packed notes go without being unpacked', async () => {
  const made = await photograph().png().toBuffer();
  const content = Buffer.concat([Buffer.from('zTXtnote\0\0'), deflateSync(Buffer.alloc(2 ** 22))]);
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(content.length - 4);
  check.writeUInt32BE(crc32(content));
  const notes = Array(5000).fill([length, content, check]).flat();
  const noted = Buffer.concat([made.subarray(0, -12), ...notes, made.subarray(-12)]);
  const cleaning = () => expect(withoutNotes(noted).equals(withoutNotes(made))).toBe(true);
  // One by one, they take half a minute.
  expect(await effortOf(cleaning)).toBeLessThan(3000);
});
