import type { ImageSize } from '../../contract/image-header';
import { asRecord, isRecord, parseJSON } from '../../contract/plain';
import type { ReceivedPicture, ServiceReply } from '../../contract/services';
import { namesTask, saidIn } from '../calls';
import { EngineError } from '../engine-error';
import { type PaidWaiting, pictureAt } from './picture-in-reply';
import { wordsAlone } from './refusal';

export interface Layer {
  /** The address of its picture, like that of any made picture. */
  dataURL: string;
  name: string;
  size: ImageSize | null;
  zIndex: number;
  /** Where the layer lies, in the service's own way. */
  bbox: unknown;
  background: boolean;
  /** Its place in the answer, from 0 on: the same whenever the answer is read. */
  place: number;
}

export interface FoundLayers {
  images: Layer[];
  /** How many more are paid for, and cannot be fetched now. A kept answer can be read again for them. */
  missing: number;
}

/**
 * The layers in a service's answer, also in one that was delivered earlier: under the same `delivery` id, those that were
 * fetched then come from the disk. Fails with an `EngineError` when there are none, or none can be had now.
 */
export async function layersIn(reply: ServiceReply, waiting: PaidWaiting = {}): Promise<FoundLayers> {
  const { text, pictures } = reply;
  const answer = parseJSON(text);
  const items: unknown[] = isRecord(answer) && Array.isArray(answer.data) ? answer.data : [];
  if (items.length < 2) {
    if (saidIn(answer) || namesTask(text)) throw wordsAlone(reply, '图层分离');
    throw new EngineError('no-picture', `图层分离接口没有返回背景和元素层：${text.slice(0, 240)}`, true);
  }
  const failures: EngineError[] = [];
  const layers = items.map((item, place) =>
    layerOf(item, place, pictures, waiting).catch((failure) => {
      if (!(failure instanceof EngineError)) throw failure;
      console.warn(`[image] layer ${place} is left out`, failure.message);
      failures.push(failure);
      return null;
    }),
  );
  const images = (await Promise.all(layers)).filter((layer) => layer !== null);
  const late = failures.filter(({ failure }) => failure === 'broken');
  const [reason = failures[0]] = late;
  if (images.length === 0 && reason) throw reason;
  return { images, missing: late.length };
}

async function layerOf(
  item: unknown,
  place: number,
  pictures: ReceivedPicture[],
  waiting: PaidWaiting,
): Promise<Layer> {
  const { b64_json, url, name, size, z_index: order, bounding_box: bbox = null } = asRecord(item);
  const where = String(b64_json || url || '');
  if (!where) throw new EngineError('no-picture', '图层图片没有有效地址', true);
  const [, w, h] = /^(\d+)x(\d+)$/.exec(String(size)) ?? [];
  const picture = await pictureAt(where, pictures, { ...waiting, isOneOfMany: true });
  return {
    dataURL: picture.address,
    name: name ? String(name) : place ? `图层 ${place}` : '背景',
    size: w && h ? { w: Number(w), h: Number(h) } : picture.size,
    zIndex: Number.isFinite(Number(order ?? Number.NaN)) ? Number(order) : place,
    bbox,
    background: place === 0,
    place,
  };
}
