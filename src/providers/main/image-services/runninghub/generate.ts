/*
 * Orders one picture from a RunningHub model and waits for its address, without downloading it.
 * References are uploaded first, because the order names them by address and their presence
 * decides the path. A new order and one from earlier meet in the same waiting step, which needs
 * only the task's id. The requested size is turned into pixels that suit the model before the
 * order goes out.
 */
import type { EngineAccess, ImageServiceRequests } from '../../../../contract/image-services';
import { isRecord } from '../../../../contract/plain';
import { NoAnswer } from '../../../../shell/main/network/no-answer';
import { jsonContent } from '../../request-content';
import { findAddresses } from '../find-addresses';
import type { Ordering } from '../jobs';
import { poll } from '../poll';
import { firstText, type ServiceRecord } from '../service-record';
import { submit, taken } from '../submit';
import { type Ask, FAILED, type JobDialect, requestsOf, resultsOf, taskIdIn, uploadToRunningHub } from './request';

type Generate = ImageServiceRequests['runninghub:generate'];

const DIALECT: JobDialect = {
  refusal: (status) =>
    `RunningHub 拒绝了模型调用（HTTP ${status}）。模型 API 需要“企业级-共享”API Key；请在 RunningHub 的 API Key 页面创建此类型的 Key 后，在软件设置中替换。`,
  most: 180,
};
const LIMIT = 30_000;
const SEARCH = { first: ['url', 'imageUrl', 'fileUrl', 'download_url'] };

/** Has a picture made; answers its address. */
export async function generateWithRunningHub(
  request: Generate['payload'],
  { signal, ordered }: Ordering,
): Promise<string> {
  const { prompt = '', imageDataURL, furtherDataURLs = [], size, aspect } = request;
  const ask = requestsOf(request, DIALECT);

  const imageUrls: string[] = [];
  // One after another, which keeps the addresses in the order of the pictures. Further pictures
  // without a first one are left out.
  for (const dataURL of imageDataURL ? [imageDataURL, ...furtherDataURLs] : []) {
    const uploaded = await uploadToRunningHub(ask, dataURL, 'reference', { signal, unfit: '参考图片' });
    const url = firstText(uploaded, 'download_url');
    if (!url) throw new Error('RunningHub 图片上传成功但没有返回图片地址');
    imageUrls.push(url);
  }
  const content = jsonContent({
    prompt,
    ...pixelSize(size, aspect),
    resolution: size === '2K' ? '2k' : '1k',
    outputFormat: 'png',
    ...(imageUrls.length > 0 && { imageUrls }),
  });
  const path = `/openapi/v2/seedream-v5-pro/${imageUrls.length > 0 ? 'image-to-image' : 'text-to-image'}`;
  const taskId = await submit((timed) => ask(path, { content, limit: LIMIT, signal, ...timed }).then(taskIdIn));
  // The id is handed on before the wait, so the caller can come back to the task if the wait
  // breaks off.
  await ordered?.(taskId);
  return taken(generatedPicture(taskId, ask, signal));
}

/** Waits for the picture of a task that was ordered earlier; answers its address. */
export function followGeneration(access: EngineAccess, taskId: string, signal: AbortSignal): Promise<string> {
  return generatedPicture(taskId, requestsOf(access, DIALECT), signal);
}

async function generatedPicture(taskId: string, ask: Ask, signal: AbortSignal): Promise<string> {
  const content = jsonContent({ taskId });
  const read = () => ask('/openapi/v2/query', { content, limit: LIMIT, signal });
  const url = await poll({ every: 3000, limit: 10 * 60_000, signal }, read, resultIn);
  if (!url) throw new NoAnswer('time-out', 'RunningHub 等待超过 10 分钟，请稍后在生成历史中查看任务');
  return url;
}

/** The address of the picture; nothing for a task that still runs. */
function resultIn(task: ServiceRecord): string | undefined {
  const state = firstText(task, 'status').toUpperCase();
  if (FAILED.includes(state)) {
    const { failedReason } = task;
    const reason = isRecord(failedReason)
      ? firstText(failedReason, 'exception_message')
      : firstText(task, 'failedReason');
    // The task's own message comes first, then the reason, which may be a record or plain text.
    throw new Error(firstText(task, 'errorMessage') || reason || 'RunningHub 任务失败');
  }
  const isDone = ['SUCCESS', 'SUCCEEDED'].includes(state);
  // Results count even before the state says success. If they hold no address yet, the answer is
  // undefined and the waiting goes on; only a finished task without an address is an error.
  if (!isDone && !task.results) return undefined;
  const [url] = findAddresses(resultsOf(task), SEARCH);
  if (!url && isDone) throw new Error('任务已完成，但 RunningHub 没有返回图片链接');
  return url;
}

/** The model makes no smaller pictures. */
const FEWEST_PIXELS = 921_600;
/** A side in steps changes the aspect by no more than this. */
const TOLERANCE = 0.02;

/** The picture's size: the long edge as asked, or the next that the model makes; both sides in steps of 64. */
export function pixelSize(size?: string, aspect = ''): { width: number; height: number } {
  // "auto" becomes NaN and an absent side 0; both lead to the square below.
  const [across = 0, down = 0] = aspect.split(':').map(Number);
  const long = size === '2K' ? 2048 : 1024;
  if (!across || !down) return { width: long, height: long };
  const sized = (side: number) => {
    // The longer side becomes side itself: for 16:9 and 1344 the height is 756, or 11.8 steps,
    // rounded to 12 × 64 = 768.
    const inSteps = (part: number) => Math.round((part * side) / Math.max(across, down) / 64) * 64;
    return { width: inSteps(across), height: inSteps(down) };
  };
  const isMade = ({ width, height }: { width: number; height: number }) =>
    width * height >= FEWEST_PIXELS && Math.abs((width * down) / (height * across) - 1) <= TOLERANCE;
  // For 1K and 16:9, 1024x576 has too few pixels and so has 1280x704; 1344x768 has 1,032,192 and
  // is 1.6% off the aspect, so it is taken.
  for (let side = long; side <= 2048; side += 64) if (isMade(sized(side))) return sized(side);
  // Reached when no side fits: 2K with 3:1 gives 2048x704, 3% off the aspect, and is used all the
  // same.
  return sized(long);
}
