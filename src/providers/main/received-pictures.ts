import { randomUUID } from 'node:crypto';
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

/** Whether a picture has its end; true for the formats that do not tell. */
export function endsWhole(picture: Buffer): boolean {
  return !FORMATS.has(imageTypeOf(picture)) || sizeOf(picture) !== null;
}

function sizeOf(picture: Buffer): ReceivedPicture['size'] {
  const format = FORMATS.get(imageTypeOf(picture));
  return format ? imageSizeFromHeader(picture, format) : null;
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
