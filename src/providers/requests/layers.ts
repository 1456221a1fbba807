import { parseJSON } from '../../contract/plain';
import { urlCandidates, withoutSlash } from '../addresses';
import { callService, errorDetail, isFine, isRefusal } from '../calls';
import { loadConfigs } from '../engine-configs';
import { EngineError, MAY_BE_BILLED, mayHaveDrawn, refusalOf } from '../engine-error';
import { uprightDataURL } from '../pictures/upload';
import { modelAvailability } from '../registry/catalogue';
import { engineOf } from '../registry/engines';
import type { PaidWaiting } from './answers';
import { untilCancelled } from './cancelling';
import { type FoundLayers, layersIn } from './layer-answer';

const LIMIT = 300_000;
const LONGEST_DETAIL = 180;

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
  return untilCancelled(options.signal, () => decompose(options));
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
  const ask = { imageDataURL: await uprightDataURL(imageDataURL), prompt, resolution } as const;
  let problem = new EngineError('settings', '没有配置可用的图层分离平台');
  for (const offer of offers([engineId, 'dazevi', 'volc'], resolution)) {
    try {
      if (offer instanceof EngineError) throw offer;
      const found = await askForLayers(offer, ask, { signal, delivery });
      return { engineId: offer.id, model: offer.model, resolution, prompt, ...found };
    } catch (failure) {
      if (!(failure instanceof EngineError)) throw failure;
      problem = failure;
      if (failure.mayBeBilled) break;
    }
  }
  const { failure, message, mayBeBilled } = problem;
  const advice = mayBeBilled
    ? `请求很可能已在服务端执行${MAY_BE_BILLED}`
    : '请确认dov或火山已开通 Seedream 图层分解模型。';
  throw new EngineError(failure, `图层分离失败：${message}。${advice}`, mayBeBilled);
}

interface Offer {
  id: string;
  label: string;
  model: string;
  url: string;
}

/** Where layers can be had, engine by engine; an engine without the model says so. */
function* offers(engines: string[], resolution: string): Generator<Offer | EngineError> {
  const configs = loadConfigs();
  for (const id of new Set(engines)) {
    const engine = engineOf(id);
    const { apiKey, baseURL = '' } = configs[id] ?? {};
    const base = baseURL || engine?.baseURL;
    if (!engine || !apiKey || !base) continue;
    const size = resolution.toLowerCase();
    const model = id === 'dazevi' ? 'seedream-v5-pro/layer-decomposition' : `doubao-seedream-5-0-pro-layer-${size}`;
    const { status, message } = modelAvailability(id, model);
    if (status === 'missing') yield new EngineError('settings', message);
    else for (const url of endpoints(id, base)) yield { id, label: engine.label, model, url };
  }
}

/** Behind an address with a version of its own there is no other; it is asked for one all the same, before the plain one. */
function endpoints(id: string, base: string): Set<string> {
  const versioned = urlCandidates(id, base).map((address) => (/\/v1$/.test(address) ? address : `${address}/v1`));
  const plain = /\/v\d+$/.test(withoutSlash(base)) ? [withoutSlash(base)] : [];
  return new Set([...versioned, ...plain].map((address) => `${address}/images/generations`));
}

async function askForLayers(
  { id, label, model, url }: Offer,
  { imageDataURL, prompt, resolution }: { imageDataURL: string; prompt: string; resolution: string },
  { signal, delivery }: PaidWaiting,
): Promise<FoundLayers> {
  const body = {
    model,
    prompt,
    image: [imageDataURL],
    size: resolution,
    layer_decomposition: true,
    watermark: false,
    response_format: 'url',
  };
  const begun = performance.now();
  const reply = await callService({ engine: id, url, body, limit: LIMIT, delivery }, { signal });
  const { status, text } = reply;
  const isRefused = isRefusal(parseJSON(text));
  if (!isFine(reply) || isRefused) {
    const hasDrawn = mayHaveDrawn(isRefused ? 500 : status, performance.now() - begun);
    const detail = errorDetail(reply).slice(0, LONGEST_DETAIL);
    throw new EngineError(refusalOf(status, detail), `${label} 图层分离返回 ${status}：${detail}`, hasDrawn);
  }
  return layersIn(reply, { signal, delivery });
}
