import { RECEIVED } from '../../contract/services';
import { asDataURL } from '../../shell/workers/off-screen';
import { EngineError } from '../engine-error';

/**
 * What a service has made is known by its address, which means nothing to another one: the pictures in these options as
 * they can be sent.
 */
export async function withReceived<Options extends object>(options: Options): Promise<Options> {
  const read = async ([name, value]: [string, unknown]) => [
    name,
    await (Array.isArray(value) ? Promise.all(value.map(asSent)) : asSent(value)),
  ];
  return Object.fromEntries(await Promise.all(Object.entries(options).map(read)));
}

async function asSent(value: unknown): Promise<unknown> {
  if (typeof value !== 'string' || !value.startsWith(`${RECEIVED}/`)) return value;
  const answer = await fetch(value);
  if (!answer.ok) throw new EngineError('settings', '参考图片已经不在，请重新选择后再生成');
  return asDataURL(await answer.blob());
}
