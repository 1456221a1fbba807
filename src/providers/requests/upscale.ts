import { SHORT_EDGES } from '../../contract/image-services';
import type { Requests } from '../../contract/requests';
import { request } from '../../desktop/seam';
import { EngineError } from '../engine-error';
import { withReceived } from '../pictures/received';
import { pngDataURL } from '../pictures/upload';
import { sending, untilCancelled } from './cancelling';
import type { PaidWaiting } from './picture-in-reply';
import { answerOfJob } from './refusal';
import { engineWithKey } from './set-up';

interface UpscaleOptions extends PaidWaiting {
  imageDataURL: string;
  /** One of `SHORT_EDGES`, in small letters or not. */
  resolution?: string;
}

type UpscaleAnswer = Exclude<Requests['topaz302:upscale' | 'runninghub:upscale']['answer'], { ok: false }>;

/**
 * Has a picture enlarged; answers what the main process has got from the service. Fails with an `EngineError`, and at once
 * with an `AbortError` when it is cancelled.
 */
export function upscale(engine: string, options: UpscaleOptions): Promise<UpscaleAnswer> {
  return untilCancelled(options, async () => enlarge(engine, await withReceived(options)));
}

/** The addresses of all pictures that the service has made of one. */
export async function enlargedPictures(engine: string, options: UpscaleOptions) {
  const answer = await upscale(engine, options);
  const addresses = 'urls' in answer ? answer.urls : [answer.dataURL];
  if (!addresses[0]) throw new EngineError('no-picture', '放大服务没有返回图片', true);
  return { pictures: addresses.map((address, place) => ({ place, address })), missing: 0 };
}

async function enlarge(
  id: string,
  { imageDataURL, resolution: size = '2k', ...waiting }: UpscaleOptions,
): Promise<UpscaleAnswer> {
  if (!imageDataURL) throw new EngineError('settings', '缺少需要放大的图片');
  if (id !== 'runninghub' && id !== 'topaz302') {
    throw new EngineError('settings', '当前高清放大只支持 RunningHub 或 302.AI Topaz');
  }
  const { engine, config } = engineWithKey(id, (label) => `请先在设置中填写 ${label} API Key`);
  const resolution = size.toLowerCase();
  const { delivery } = waiting;
  if (id === 'runninghub') {
    const { signal } = sending(waiting);
    return answerOfJob(id, request('runninghub:upscale', { imageDataURL, resolution, delivery }, { signal }));
  }
  // Topaz takes no WebP.
  const readable = /^data:image\/webp/i.test(imageDataURL) ? await pngDataURL(imageDataURL) : imageDataURL;
  const wanted = { imageDataURL: readable, resolution, delivery };
  const targetShortEdge = SHORT_EDGES.get(resolution) ?? 2048;
  const model = config.model || engine.model;
  const { signal } = sending(waiting);
  return answerOfJob(id, request('topaz302:upscale', { ...wanted, targetShortEdge, model }, { signal }));
}
