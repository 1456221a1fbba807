/*
 * Has the poles of a panorama repainted as an asynchronous task at the service, then fetches the
 * finished picture. A request is checked before anything is sent; `order` then gets a task id, the
 * id goes to the work's `ordered` callback, and `follow` polls, finds the result and downloads it.
 * A job resumed after a restart enters at `follow` with its stored id, so both ways share
 * everything behind that point. Root address and key are settled once per job in `requestsOf`,
 * whose returned function makes all the API requests of that job.
 */
import type { ImageServiceRequests } from '../../../contract/image-services';
import { asRecord } from '../../../contract/plain';
import { NoAnswer } from '../../../shell/main/network/no-answer';
import type { OrderedJob } from '../answer-store';
import { exchangeWithKey, type KeyedExchange, keyFor, keyForJob } from '../keyed-exchange';
import { pause } from '../pause';
import { jsonContent } from '../request-content';
import { baseAddress } from './base-address';
import { findAddresses, type Search } from './find-addresses';
import { type Job, type Reporting, resumeJob, runJob } from './jobs';
import { passing, poll } from './poll';
import { fetchResult, isPictureOfType } from './service-pictures';
import { firstText, notTaken, Refusal, readRecord, type ServiceRecord } from './service-record';
import { submit, taken } from './submit';

type Repair = ImageServiceRequests['bailian:panorama-repair'];

const ENGINE = 'bailian';
const DIALECT = {
  name: '阿里云百炼',
  details: ['message', 'msg', 'error', 'code'],
  most: 500,
  codes: { name: '阿里云百炼错误码 ', fine: ['200'] },
};
/**
 * Tried in this order in each record, so `url` comes before `image_url` where both hold an
 * address.
 */
const SEARCH: Search = {
  first: ['url', 'image_url', 'imageUrl', 'file_url', 'fileUrl', 'download_url', 'downloadUrl'],
  pictures: true,
};
/**
 * Compared with the upper-cased state, so entries must be in capitals.
 */
const FAILED = ['FAILED', 'CANCELED', 'CANCELLED'];
const ERASE = 'image-erase-completion';
const EDIT = 'wanx2.1-imageedit';
const USUAL_PROMPT = '自然补全全景图上下极点，保持原有材质、线条和透视连续，不改变遮罩外区域，不生成任何遮罩或标记。';
/**
 * Counted in UTF-16 units, as `slice` cuts. A longer prompt is shortened, not refused.
 */
const MOST_LETTERS = 800;
const MOST_BYTES = 10 * 1024 * 1024;

type AskDashScope = (path: string, more: Omit<KeyedExchange, 'engine' | 'url'>) => Promise<ServiceRecord>;

/** Has the poles of a panorama painted anew. */
export async function repairWithDashScope(request: Repair['payload'], work: Reporting): Promise<Repair['answer']> {
  const message = refusal(request);
  if (message) return { ok: false, message };
  return runJob(work, '阿里云全景智能修复失败', async (job) => {
    const ask = requestsOf(request);
    const taskId = await order(request, job, ask);
    // Awaited before the polling starts, so the id has been handed over by the time the long wait
    // begins. A rejection here ends the job before it is followed.
    await work.ordered?.(taskId);
    return taken(follow(taskId, job, ask));
  });
}

/** Waits for a job that was ordered before the application ended; answers its picture, or the address of it. */
export async function followDashScope(ordered: OrderedJob, signal: AbortSignal): Promise<string> {
  // No `runJob` stands around this call, so a failure reaches the caller as an exception, not as
  // an answer with `ok: false`.
  const { dataURL } = await follow(ordered.taskId, resumeJob(signal), requestsOf(ordered));
  return dataURL;
}

function requestsOf({ baseURL, apiKey: named }: Pick<Repair['payload'], 'baseURL' | 'apiKey'>): AskDashScope {
  const root = bailianApiBase(baseURL);
  // Looked up once and held in the closure: settings saved while the task runs do not change the
  // key of later questions.
  const apiKey = keyForJob({ engine: ENGINE, apiKey: named }, root);
  return async (path, more) =>
    readRecord(await exchangeWithKey({ engine: ENGINE, apiKey, url: root + path, ...more }), DIALECT);
}

/** What is wrong with a request before anything is sent; empty for a sound one. */
function refusal({ apiKey, model, ...pictures }: Repair['payload']): string {
  // A missing picture counts as empty text, so `bytesIn` can take all three: a foreground that was
  // not given weighs 0 bytes.
  const { imageDataURL = '', maskDataURL = '', foregroundDataURL = '' } = pictures;
  if (!keyFor({ engine: ENGINE, apiKey })) return '请先在设置中填写阿里云百炼 API Key';
  if (!isPictureOfType(imageDataURL, ['png', 'jpeg', 'webp'])) return '全景极点图片必须是 PNG、JPEG 或 WebP data URL';
  if (!isPictureOfType(maskDataURL, ['png'])) return '全景极点遮罩必须是 PNG data URL';
  if (model === ERASE && !isPictureOfType(foregroundDataURL, ['png'])) return '图像擦除补全需要 PNG 前景保留遮罩';
  // Each picture is measured by itself, and one of exactly 10,485,760 bytes still passes.
  const isLarge = [imageDataURL, maskDataURL, foregroundDataURL].some((text) => bytesIn(text) > MOST_BYTES);
  return isLarge ? '全景极点图片或遮罩超过阿里云 10 MB 限制' : '';
}

/**
 * Works out the decoded size without decoding: `data:image/png;base64,AAAA` gives 3, with `AAA=`
 * at the end 2. Without a comma `indexOf` gives -1, so the whole text is measured.
 */
function bytesIn(dataURL: string): number {
  return Buffer.byteLength(dataURL.slice(dataURL.indexOf(',') + 1), 'base64');
}

/** Answers the id of the task that the service has taken on. */
async function order(request: Repair['payload'], { signal, tell }: Job, ask: AskDashScope): Promise<string> {
  const erases = request.model === ERASE;
  tell('submit', erases ? '提交阿里云图像擦除补全任务' : '提交万相局部重绘任务');
  // Last point at which a cancel costs nothing: no order has been sent yet.
  signal.throwIfAborted();
  // From here on it may be paid for: a cancel waits until the task has a name by which it can be had.
  return submit(async (timed) => {
    const submitted = await ask('/services/aigc/image2image/image-synthesis', {
      headers: { 'x-dashscope-async': 'enable' },
      content: jsonContent(erases ? erasure(request) : edit(request)),
      limit: 65_000,
      ...timed,
    });
    const taskId = outputText(submitted, 'task_id');
    if (!taskId) throw notTaken(submitted, DIALECT, '阿里云未返回任务编号');
    return taskId;
  });
}

async function follow(taskId: string, job: Job, ask: AskDashScope) {
  const { signal, tell } = job;
  tell('running', '万相局部重绘运行中', { taskId });

  const readTask = async () => {
    // The id is encoded so that a slash or question mark in it cannot change the path.
    const task = await ask(`/tasks/${encodeURIComponent(taskId)}`, { limit: 30_000, signal });
    const state = outputText(task, 'task_status').toUpperCase();
    // The task can be unknown although the HTTP request itself went well. As a `Refusal` with
    // status 404 it can be judged by its status like a refusal over HTTP.
    if (state === 'UNKNOWN') throw new Refusal(404, failureReason(task, state));
    return task;
  };
  // A returned record ends the polling, `undefined` asks again. With 1800 ms between questions, 3
  // minutes leave room for about 100 of them.
  const done = await poll({ every: 1800, limit: 3 * 60_000, signal }, readTask, (task) => {
    const state = outputText(task, 'task_status').toUpperCase();
    tell('running', state || '运行中', { taskId });
    if (FAILED.includes(state)) throw new Error(failureReason(task, state));
    return state === 'SUCCEEDED' ? task : undefined;
  });
  // `poll` gives null when the time is up. The task may still be running then, so this is a
  // `NoAnswer`, which `aboutFailure` passes on as `time-out`, and not a failed task.
  if (!done) throw new NoAnswer('time-out', '阿里云全景智能修复超过 3 分钟');
  const url = await findResult(done, readTask, signal);

  tell('download', '下载万相修复结果', { taskId });
  const words = { refused: '下载阿里云修复结果失败', noPicture: '阿里云返回的结果不是图片' };
  return { dataURL: await fetchResult(url, job, words), taskId };
}

/** A finished task can come a moment before its result. */
async function findResult(
  done: ServiceRecord,
  readTask: () => Promise<ServiceRecord>,
  signal: AbortSignal,
): Promise<string> {
  let task = done;
  // Looks at the result up to four times, with three pauses and new readings between; a reading
  // that fails counts as well.
  for (let readings = 0; ; readings++) {
    const output = asRecord(task.output);
    // `??` moves on only from null or undefined. An empty `results` list is therefore kept, yields
    // no address and leads to another reading; the whole task is searched only when none of the
    // four fields is there.
    const results = output.results ?? output.result ?? task.results ?? task.result ?? task;
    const [url] = findAddresses(results, SEARCH);
    if (url) return url;
    if (readings === 3) throw new Error(`阿里云任务已完成，但结果中没有图片链接${fieldNames(output)}`);
    await pause(700, signal);
    // A failure that `passing` hands back as a value leaves the last good record in place for the
    // next round.
    const later = await readTask().catch(passing);
    if (!(later instanceof Error)) task = later;
  }
}

/**
 * Gives the names of the fields without their values, cut to 160 characters: `task_id` and
 * `task_status` become `（返回字段：task_id, task_status）`. An empty output adds nothing to the message.
 */
function fieldNames(output: ServiceRecord): string {
  const names = Object.keys(output).join(', ').slice(0, 160);
  return names && `（返回字段：${names}）`;
}

/**
 * The output's own message or code goes before the message beside it; the bare state is the last
 * resort, so a failed task always has some text.
 */
function failureReason(task: ServiceRecord, state: string): string {
  const reason = firstText(asRecord(task.output), 'message', 'code') || firstText(task, 'message') || state;
  return reason.slice(0, DIALECT.most);
}

/** What stands in the answer's output, or beside it. */
function outputText(answer: ServiceRecord, field: string): string {
  return firstText(asRecord(answer.output), field) || firstText(answer, field);
}

function edit({ prompt = '', imageDataURL, maskDataURL }: Repair['payload']) {
  return {
    model: EDIT,
    input: {
      function: 'description_edit_with_mask',
      prompt: prompt.slice(0, MOST_LETTERS) || USUAL_PROMPT,
      base_image_url: imageDataURL,
      mask_image_url: maskDataURL,
    },
    parameters: { n: 1, watermark: false, prompt_extend: false },
  };
}

function erasure({ imageDataURL, maskDataURL, foregroundDataURL }: Repair['payload']) {
  return {
    model: ERASE,
    input: { image_url: imageDataURL, mask_url: maskDataURL, foreground_url: foregroundDataURL },
    parameters: { dilate_flag: true },
  };
}

/** Everything of the service lies below this address. */
function bailianApiBase(named?: string): string {
  const { protocol, origin, pathname } = baseAddress(ENGINE, named);
  // Thrown within `runJob` for a new order, so the window gets it as a failed answer.
  if (protocol !== 'https:') throw new Error('阿里云百炼必须使用 HTTPS 地址');
  const path = pathname.replace(/\/+$/, '');
  // Path `/` becomes `/api/v1`, `/proxy/` becomes `/proxy/api/v1`, and `/api/v1/` only loses its
  // last slash, so the suffix is not added twice.
  return origin + (/\/api\/v1$/i.test(path) ? path : `${path}/api/v1`);
}
