import { randomUUID } from 'node:crypto';
import { type ImageFormat, imageSizeFromHeader } from '../../contract/image-header';
import { imageTypeOf } from '../../contract/image-type';
import { RECEIVED, type ReceivedPicture } from '../../contract/services';
import type { PageRoute } from '../../desktop/main/page-protocol';

/** A dozen of the largest pictures. What a project has taken in the meantime goes first. */
const MOST_BYTES = 256 * 1024 * 1024;

const FORMATS = new Map<string, ImageFormat>([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
]);

/** By their addresses, the oldest first. */
const held = new Map<string, Buffer>();

/** Holds a picture for the page, until many others have come. */
export function receive(picture: Buffer): ReceivedPicture {
  const address = `${RECEIVED}/${randomUUID()}`;
  held.set(address, picture);
  let bytes = 0;
  for (const [older, { length }] of [...held].reverse()) {
    bytes += length;
    if (bytes > MOST_BYTES && older !== address) held.delete(older);
  }
  const format = FORMATS.get(imageTypeOf(picture));
  return { address, size: format ? imageSizeFromHeader(picture, format) : null };
}

/** The picture that the page means by an address. */
export function receivedPicture(address: string): Buffer | undefined {
  return held.get(address);
}

/** Serves them to the page: `<id>`. */
export const receivedRoute: PageRoute = async (parts) => {
  const picture = held.get([RECEIVED, ...parts].join('/'));
  if (!picture) return new Response(null, { status: 404 });
  // Whatever a server calls it, the page gets it as a picture only.
  const headers = {
    'content-type': imageTypeOf(picture) || 'application/octet-stream',
    'x-content-type-options': 'nosniff',
  };
  return new Response(new Uint8Array(picture), { headers });
};
