import type { ImageSize } from '../../contract/image-header';
import { isRecord } from '../../contract/plain';
import { parseReply } from '../calls';
import { normalizeImageDataURL } from '../pictures/image-text';

/** One layer as a service has answered it: the picture, or where it lies. */
export interface AnsweredLayer {
  picture: string;
  name: string;
  size: ImageSize | null;
  zIndex: number;
  bbox: unknown;
}

/** The layers in an answer, which is a text or stands at an address; the beginning of the answer when there are too few. */
export async function readLayers(answer: { text: string; address?: string }): Promise<AnsweredLayer[] | string> {
  const text = answer.address ? await (await fetch(answer.address)).text() : answer.text;
  const reply = parseReply(text);
  const items = isRecord(reply) && Array.isArray(reply.data) ? reply.data : [];
  return items.length < 2 ? text.slice(0, 240) : items.map(layerOf);
}

function layerOf(item: unknown, place: number): AnsweredLayer {
  const { b64_json: data, url, name, size, z_index: order, bounding_box: bbox = null } = isRecord(item) ? item : {};
  return {
    picture: normalizeImageDataURL(String(data || url || '')),
    name: name ? String(name) : place ? `图层 ${place}` : '背景',
    size: sizeOf(size),
    zIndex: order === undefined || Number.isNaN(Number(order)) ? place : Number(order),
    bbox,
  };
}

/** From a text as `1024x768`. */
function sizeOf(text: unknown): ImageSize | null {
  const [, w, h] = /^(\d+)x(\d+)$/.exec(String(text)) ?? [];
  return w && h ? { w: Number(w), h: Number(h) } : null;
}
