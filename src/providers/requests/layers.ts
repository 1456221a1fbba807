import { parseJSON } from '../../contract/plain';
import { urlCandidates } from '../addresses';
import { callService, isFine, isRefusal } from '../calls';
import { loadConfigs } from '../engine-configs';
import { advised, EngineError, type EngineFailure, MAY_BE_BILLED, OF_THE_ACCOUNT, OF_THE_WAY } from '../engine-error';
import { followEngines } from '../engine-news';
import { withReceived } from '../pictures/received';
import { pngDataURL, readImageSize, uprightDataURL } from '../pictures/upload';
import { modelAvailability } from '../registry/catalogue';
import { engineOf } from '../registry/engines';
import { sending, untilCancelled } from './cancelling';
import { type FoundLayers, layersIn } from './layer-answer';
import type { PaidWaiting } from './picture-in-reply';
import { refusalIn, wordsAlone } from './refusal';

const LIMIT = 300_000;
/** What can mean that the services do not have the model. */
const WITHOUT_MODEL: EngineFailure[] = ['settings', ...OF_THE_WAY];

/** The engines whose services would refuse the next picture as well, as long as the settings stay as they are. */
const refusing = new Set<string>();
followEngines(() => refusing.clear());

interface DecomposeOptions extends PaidWaiting {
  /** Asked before the others. */
  engineId?: string;
  imageDataURL: string;
  /** What is to be separated. */
  prompt?: string;
  resolution?: string;
}

/** A picture taken apart. */
interface LayerDecomposition extends FoundLayers {
  engineId: string;
  model: string;
  resolution: '1K' | '2K';
  prompt: string;
}

/**
 * Has the first engine that can do it take a picture apart. Fails with an `EngineError`, and at once with an `AbortError`
 * when it is cancelled.
 */
export function decomposeLayers(options: DecomposeOptions): Promise<LayerDecomposition> {
  return untilCancelled(options, async () => decompose(await withReceived(options)));
}

async function decompose({
  engineId = '',
  imageDataURL,
  prompt: wish = '',
  resolution: size = '2K',
  signal,
  delivery,
}: DecomposeOptions): Promise<LayerDecomposition> {
  if (!imageDataURL) throw new EngineError('settings', '缺少需要分层的图片');
  const resolution = size.toUpperCase() === '1K' ? '1K' : '2K';
  const what = wish.trim() || '自动分离主要元素';
  const prompt = what.startsWith('将以下内容进行拆分') ? what : `将以下内容进行拆分，${what}`;
  const ask = { imageDataURL: await fitForLayers(imageDataURL), prompt, resolution } as const;
  let problem = new EngineError('settings', '没有配置可用的图层分离平台');
  for (const offer of offers([engineId, 'dazevi', 'volc'])) {
    try {
      if (offer instanceof EngineError) throw offer;
      const found = await askForLayers(offer, ask, { signal, delivery });
      return { engineId: offer.id, model: offer.model, resolution, prompt, ...found };
    } catch (failure) {
      if (!(failure instanceof EngineError)) throw failure;
      // That another service does not have the model says less than why the first one refused.
      if (problem.failure === 'settings' || failure.failure !== 'settings') problem = failure;
      if (!failure.endsOrder) continue;
      // It was slow to say so: the next try begins with another one.
      if ([...OF_THE_WAY, ...OF_THE_ACCOUNT].includes(failure.said) && 'id' in offer) refusing.add(offer.id);
      break;
    }
  }
  throw advised(problem, `图层分离失败：${problem.message}。${advice(problem)}`);
}

function advice({ failure, mayBeBilled }: EngineError): string {
  if (mayBeBilled) return `请求很可能已在服务端执行${MAY_BE_BILLED}`;
  return WITHOUT_MODEL.includes(failure) ? '请确认dov或火山已开通 Seedream 图层分解模型。' : '';
}

/** The model takes JPEG and PNG from this size on. */
const SHORTEST_SIDE = 512;

async function fitForLayers(picture: string): Promise<string> {
  const size = await readImageSize(picture);
  if (size && Math.min(size.w, size.h) < SHORTEST_SIDE) {
    throw new EngineError('settings', `图层分离需要短边至少 ${SHORTEST_SIDE} 像素的图片，这张只有 ${size.w}×${size.h}`);
  }
  return /^data:image\/(png|jpe?g);/i.test(picture) ? uprightDataURL(picture) : pngDataURL(picture);
}

interface Offer {
  id: string;
  model: string;
  label: string;
  url: string;
}

/** Where layers can be had, engine by engine; an engine without the model says so. */
function* offers(engines: string[]): Generator<Offer | EngineError> {
  const configs = loadConfigs();
  const inOrder = engines.toSorted((one, other) => Number(refusing.has(one)) - Number(refusing.has(other)));
  for (const id of new Set(inOrder)) {
    const engine = engineOf(id);
    const { apiKey, baseURL = '' } = configs[id] ?? {};
    const base = baseURL || engine?.baseURL;
    if (!engine || !apiKey || !base) continue;
    const wanted = id === 'dazevi' ? 'seedream-v5-pro/layer-decomposition' : engine.model;
    const { status, message, model } = modelAvailability(id, wanted);
    if (status === 'missing') yield new EngineError('settings', message);
    else {
      const [address = base] = urlCandidates(id, base);
      yield { id, label: engine.label, model, url: `${address}/images/generations` };
    }
  }
}

async function askForLayers(
  { id, label, model, url }: Offer,
  { imageDataURL, prompt, resolution }: { imageDataURL: string; prompt: string; resolution: string },
  paid: PaidWaiting,
): Promise<FoundLayers> {
  const waiting = sending(paid);
  const { signal, delivery } = waiting;
  const body = {
    model,
    prompt,
    image: [imageDataURL],
    size: resolution,
    layer_decomposition: true,
    watermark: false,
    response_format: 'url',
  };
  const reply = await callService({ engine: id, url, body, limit: LIMIT, delivery }, { signal });
  if (!isFine(reply)) throw refusalIn(reply, `${label} 图层分离`);
  if (isRefusal(parseJSON(reply.text))) throw wordsAlone(reply, `${label} 图层分离`);
  return layersIn(reply, waiting);
}
