import { randomUUID } from 'node:crypto';
import { crc32 } from 'node:zlib';
import { type ImageFormat, imageSizeFromHeader } from '../../contract/image-header';
import { imageTypeOf } from '../../contract/image-type';
import { RECEIVED, type ReceivedPicture } from '../../contract/services';
import type { PageRoute } from '../../desktop/main/page-protocol';

/** How many bytes of pictures are held that the page has shown or a project has taken: a dozen of the largest. */
const MOST_BYTES = 2 ** 28;
/** The others are paid for, and many can come at once. */
const MOST_BYTES_WAITING = 2 ** 30;

const FORMATS = new Map<string, ImageFormat>([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
]);

interface Held {
  picture: Buffer;
  isTaken: boolean;
}

/** By their addresses, the oldest first. */
const held = new Map<string, Held>();

/** Holds a picture for the page, until many others have come. */
export function holdReceived(picture: Buffer, address = `${RECEIVED}/${randomUUID()}`): ReceivedPicture {
  held.set(address, { picture, isTaken: false });
  let bytes = 0;
  for (const [older, { picture: each, isTaken }] of [...held].reverse()) {
    bytes += each.length;
    if (bytes > (isTaken ? MOST_BYTES : MOST_BYTES_WAITING) && older !== address) held.delete(older);
  }
  return { address, size: sizeOf(picture) };
}

/** Whether a picture has come whole; true for the formats that do not tell. */
export function endsWhole(picture: Buffer): boolean {
  return !FORMATS.has(imageTypeOf(picture)) || sizeOf(picture) !== null;
}

function sizeOf(picture: Buffer): ReceivedPicture['size'] {
  const format = FORMATS.get(imageTypeOf(picture));
  if (!format || (format === 'png' && isDamaged(picture))) return null;
  return imageSizeFromHeader(picture, format);
}

/** Whether the pixels of a PNG have other sums than it says: on the canvas, what comes behind such a place is black. */
function isDamaged(png: Buffer): boolean {
  for (let at = 8, end = 0; at + 12 <= png.length; at = end + 4) {
    end = at + 8 + png.readUInt32BE(at);
    if (end + 4 > png.length) return true;
    const isPixels = png.toString('latin1', at + 4, at + 8) === 'IDAT';
    if (isPixels && crc32(png.subarray(at + 4, end)) !== png.readUInt32BE(end)) return true;
  }
  return false;
}

/** The picture that the page means by an address. */
export function receivedPicture(address: string): Buffer | undefined {
  const found = held.get(address);
  if (found) found.isTaken = true;
  return found?.picture;
}

/** Serves them to the page: `<id>`. */
export const receivedRoute: PageRoute = async (parts) => {
  const picture = receivedPicture([RECEIVED, ...parts].join('/'));
  if (!picture) return new Response(null, { status: 404 });
  // Whatever a server calls it, the page gets it as a picture only.
  const headers = {
    'content-type': imageTypeOf(picture) || 'application/octet-stream',
    'x-content-type-options': 'nosniff',
  };
  return new Response(new Uint8Array(picture), { headers });
};
