import { SHORT_EDGES } from '../../contract/image-services';
import type { Requests } from '../../contract/requests';
import type { DeliveryId } from '../../contract/services';
import { request } from '../../desktop/seam';
import { EngineError } from '../engine-error';
import { engineWithKey } from './set-up';

interface UpscaleOptions {
  imageDataURL: string;
  /** One of `SHORT_EDGES`, in small letters or not. */
  resolution?: string;
  delivery?: DeliveryId;
}

type UpscaleAnswer = Requests['topaz302:upscale' | 'runninghub:upscale']['answer'];

/** Has a picture enlarged; answers what the main process has got from the service. */
export async function upscale(
  id: string,
  { imageDataURL, resolution: size = '2k', delivery }: UpscaleOptions,
): Promise<UpscaleAnswer> {
  if (!imageDataURL) throw new EngineError('settings', '缺少需要放大的图片');
  if (id !== 'runninghub' && id !== 'topaz302') {
    throw new EngineError('settings', '当前高清放大只支持 RunningHub 或 302.AI Topaz');
  }
  const { engine, config } = engineWithKey(id, (label) => `请先在设置中填写 ${label} API Key`);
  const resolution = size.toLowerCase();
  if (id === 'runninghub') return request('runninghub:upscale', { imageDataURL, resolution, delivery });
  const targetShortEdge = SHORT_EDGES.get(resolution) ?? 2048;
  return request('topaz302:upscale', {
    imageDataURL,
    resolution,
    delivery,
    targetShortEdge,
    model: config.model || engine.model,
  });
}
