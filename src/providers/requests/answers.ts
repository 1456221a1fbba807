import { type ImageFormat, type ImageSize, imageSizeFromHeader } from '../../contract/image-header';
import { imageTypeOf } from '../../contract/image-type';
import { isRecord } from '../../contract/plain';
import { asDataURL } from '../../shell/workers/off-screen';
import { errorDetail, parseReply } from '../calls';
import { decodedSize } from '../pictures/image-size';
import { normalizeImageDataURL } from '../pictures/image-text';
import { messageOf, parseImagesResponse } from './replies';

/** A picture that a service has made. The size is unknown where only others can decode it. */
export interface MadePicture {
  dataURL: string;
  size: ImageSize | null;
}

/** What came in the place of a picture, and what the service says of it. */
export interface Pictureless {
  problem: 'no-json' | 'refusal' | 'words' | 'nothing' | 'unreadable';
  detail: string;
}

/** The formats that this browser can show; the others are left to whoever stores them. */
const FORMATS = new Map<string, ImageFormat>([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
]);

/** Finds the picture in a service's answer, which is a text or stands at an address. */
export async function readAnswer(answer: {
  text: string;
  address?: string;
}): Promise<MadePicture | { url: string } | Pictureless> {
  const text = answer.address ? await (await fetch(answer.address)).text() : answer.text;
  const reply = parseReply(text);
  if (reply === null) return { problem: 'no-json', detail: '' };
  const found = parseImagesResponse(reply);
  if (found) return /^https?:\/\//i.test(found) ? { url: found } : readPicture(found);
  if (isRecord(reply) && reply.error) return { problem: 'refusal', detail: errorDetail(text) };
  const words = messageOf(reply)?.content;
  const isText = typeof words === 'string' && words.length > 10;
  return { problem: isText ? 'words' : 'nothing', detail: '' };
}

/** A picture that the page can fetch. */
export async function readFile(address: string): Promise<MadePicture | Pictureless> {
  const file = await (await fetch(address)).arrayBuffer();
  const type = imageTypeOf(new Uint8Array(file));
  return measured(await asDataURL(new Blob([file], { type })), new Uint8Array(file));
}

async function readPicture(text: string): Promise<MadePicture | Pictureless> {
  const dataURL = normalizeImageDataURL(text);
  if (!dataURL.startsWith('data:')) return { problem: 'unreadable', detail: text.slice(0, 42) };
  return measured(dataURL, new Uint8Array(await (await fetch(dataURL)).arrayBuffer()));
}

async function measured(dataURL: string, bytes: Uint8Array): Promise<MadePicture | Pictureless> {
  const type = imageTypeOf(bytes);
  const format = FORMATS.get(type);
  const size = (format && imageSizeFromHeader(bytes, format)) ?? (await decodedSize(dataURL));
  const isLost = !size && (format || !type);
  return isLost ? { problem: 'unreadable', detail: dataURL.slice(0, 42) } : { dataURL, size };
}
