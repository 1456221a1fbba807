import { type EngineAccess, type ImageServiceRequests, SHORT_EDGES } from '../../../../contract/image-services';
import settings from '../../../../contract/service-settings.json';
import { TOO_MANY } from '../../../../contract/services';
import { NoAnswer } from '../../../../shell/main/network/no-answer';
import { pause } from '../../pause';
import { jsonContent } from '../../request-content';
import { findAddresses } from '../find-addresses';
import type { Ordering } from '../jobs';
import { poll } from '../poll';
import { firstText, Refusal, type ServiceRecord } from '../service-record';
import { submit, taken } from '../submit';
import { topazOutputSize } from '../topaz-size';
import {
  type Ask,
  fileNameIn,
  type JobDialect,
  requestsOf,
  resultsOf,
  taskIdIn,
  uploadToRunningHub,
  workflowFailure,
} from './request';

type Upscale = ImageServiceRequests['runninghub:upscale'];

const DIALECT: JobDialect = {
  refusal: (status) =>
    `RunningHub 拒绝了放大调用（HTTP ${status}）。AI App 需要“企业级-共享”API Key，请在 RunningHub 的 API Key 页面确认 Key 类型。`,
  most: 180,
};
const LIMIT = 120_000;
const ATTEMPTS = 5;

/** Has a picture enlarged; answers the addresses of what came out, the plain one first. */
export async function upscaleWithRunningHub(
  request: Upscale['payload'],
  { signal, ordered }: Ordering,
): Promise<Upscale['answer']> {
  const { imageDataURL, resolution: named = '2k' } = request;
  const ask = requestsOf(request, DIALECT);
  const { upscaleApp } = settings.runninghub;
  if (!upscaleApp) throw new Error('本版本没有设置 RunningHub 放大应用，请在设置中改用 302.AI Topaz');
  const image = fileNameIn(await uploadToRunningHub(ask, imageDataURL, 'upscale', { signal, unfit: '输入图片' }));
  if (!image) throw new Error('RunningHub 上传成功但没有返回文件名');
  const resolution = named.toLowerCase();
  const side = SHORT_EDGES.get(resolution);
  if (!side) throw new Error(`不支持的分辨率：${named}`);

  const { width, height } = topazOutputSize({ imageDataURL, targetShortEdge: side });
  const content = inputs(image, Math.min(width, height));
  const taskId = await order(ask, `/openapi/v2/run/ai-app/${upscaleApp}`, content, signal);
  await ordered?.(taskId);
  return { ok: true, urls: await taken(picturesOf(taskId, ask, signal)), taskId, resolution };
}

/** Waits for the pictures of a task that was ordered earlier; answers their addresses. */
export function followUpscale(access: EngineAccess, taskId: string, signal: AbortSignal): Promise<string[]> {
  return picturesOf(taskId, requestsOf(access, DIALECT), signal);
}

async function picturesOf(taskId: string, ask: Ask, signal: AbortSignal): Promise<string[]> {
  const content = jsonContent({ taskId });
  const read = () =>
    ask('/openapi/v2/query', { content, limit: 60_000, signal }).catch((failure) => {
      // Here only a key that is refused means anything. With an empty answer the waiting goes on.
      if (!(failure instanceof Refusal) || [401, 403].includes(failure.status)) throw failure;
      return {};
    });
  const urls = await poll({ every: 3000, limit: 15 * 60_000, signal }, read, resultsIn);
  if (!urls) throw new NoAnswer('time-out', 'RunningHub 放大等待超过 15 分钟，请稍后在 RunningHub 任务列表查看');
  return urls;
}

/** The inputs of the app, which has a node for the picture and one for the length of its short edge. */
function inputs(image: string, side: number) {
  return [
    { nodeId: '15', fieldName: 'image', fieldValue: image },
    { nodeId: '106', fieldName: 'value', fieldValue: String(side) },
  ];
}

/** Orders the work, and waits for a place when the queue is full: then nothing has been ordered. */
async function order(ask: Ask, path: string, nodeInfoList: object[], signal: AbortSignal): Promise<string> {
  const content = jsonContent({ nodeInfoList });
  for (let attempt = 1; ; attempt++) {
    try {
      return await submit((timed) => ask(path, { content, limit: LIMIT, signal, ...timed }).then(taskIdIn));
    } catch (failure) {
      const isFull = failure instanceof Refusal && failure.status === TOO_MANY;
      if (!isFull || attempt === ATTEMPTS) throw failure;
    }
    await pause(2000 + attempt * 4000, signal);
  }
}

function resultsIn(task: ServiceRecord): string[] | undefined {
  const failure = workflowFailure(task);
  if (failure) throw new Error(`RunningHub 放大失败：${failure.slice(0, 220)}`);
  if (firstText(task, 'status').toUpperCase() !== 'SUCCESS') return undefined;
  const urls = findAddresses(resultsOf(task), { first: ['url', 'imageUrl'] });
  if (urls.length === 0) throw new Error('RunningHub 任务完成但没有返回图片');
  return urls;
}
