/*
 * Has a picture enlarged by a remote service, and tries keys for that service. A job checks key
 * and format, measures the picture, uploads it and orders the work; then it looks at the state
 * until an address turns up, the job is done or has failed, or the time is over. Without an
 * address the result is asked for directly. `Task` carries the task id and the address of the
 * upload from ordering to following, which is why a job ordered earlier can be taken up again with
 * those two.
 */
import type { ImageServiceRequests } from '../../../contract/image-services';
import { imageTypeOf } from '../../../contract/image-type';
import { asRecord, failureText } from '../../../contract/plain';
import { NoAnswer } from '../../../shell/main/network/no-answer';
import { admitPicture } from '../addresses';
import type { OrderedJob } from '../answer-store';
import { exchangeWithKey, type KeyedExchange, keyFor, keyForJob, withKey } from '../keyed-exchange';
import { type Content, formContent, jsonContent } from '../request-content';
import { download } from '../service-picture';
import { baseAddress } from './base-address';
import { findAddresses } from './find-addresses';
import { type Job, type Reporting, resumeJob, runJob } from './jobs';
import { poll } from './poll';
import { fetchResult, fileField, isPictureOfType, toDataURL } from './service-pictures';
import { firstText, notTaken, readRecord, recordIn, type ServiceRecord } from './service-record';
import { submit, type Timed, taken } from './submit';
import { topazOutputSize } from './topaz-size';

type Upscale = ImageServiceRequests['topaz302:upscale'];
type Check = ImageServiceRequests['topaz302:check'];

const ENGINE = 'topaz302';
const LIMIT = 120_000;
/**
 * There are no `codes` here, so `readRecord` lets any 2xx answer pass. `order` and `taskIdIn`
 * therefore look for refusals in sound answers themselves, through `notTaken`.
 */
const DIALECT = { name: '302.AI', details: ['message', 'error', 'msg'], most: 500 };
const SEARCH = { first: ['url', 'file_url', 'fileUrl', 'download_url', 'downloadUrl', 'image_url', 'imageUrl'] };
const FAILED = ['FAILED', 'FAILURE', 'ERROR', 'CANCELED', 'CANCELLED'];
const DONE = ['SUCCESS', 'SUCCEEDED', 'COMPLETED', 'DONE'];

/** Tries the key; answers how many models it opens. */
export async function checkTopaz302({ baseURL, apiKey }: Check['payload']): Promise<Check['answer']> {
  if (!keyFor({ engine: ENGINE, apiKey })) return { ok: false, message: '请填写 302.AI API Key' };
  try {
    // The base address is worked out inside the `try`, so a malformed one also becomes a message
    // instead of a rejection.
    const { data } = await topaz302Request(`${topaz302ApiBase(baseURL)}/v1/models`, { apiKey, limit: 20_000 });
    return { ok: true, models: Array.isArray(data) ? data.length : 0 };
  } catch (failure) {
    return { ok: false, message: failureText(failure, '302.AI 连接失败') };
  }
}

/** Has a picture enlarged, so that its short edge has the wanted length. */
export async function upscaleWithTopaz(request: Upscale['payload'], work: Reporting): Promise<Upscale['answer']> {
  const { apiKey: named, baseURL, imageDataURL } = request;
  if (!keyFor({ engine: ENGINE, apiKey: named })) return { ok: false, message: '请先在设置中填写 302.AI API Key' };
  if (!isPictureOfType(imageDataURL, ['png', 'jpg', 'jpeg', 'webp'])) {
    return { ok: false, message: '302.AI 放大图片格式不受支持' };
  }
  return runJob(work, 'Topaz 放大失败', async (job) => {
    const root = topaz302ApiBase(baseURL);
    const apiKey = keyForJob({ engine: ENGINE, apiKey: named }, root);
    const task = await order({ ...request, apiKey }, job, root);
    // Reported before the waiting begins, because `followTopaz` needs both values to take the job
    // up again.
    await work.ordered?.(task.taskId, task.sent);
    return taken(follow(apiKey, job, root, task));
  });
}

/** Waits for a job that was ordered before the application ended; answers its picture, or the address of it. */
export async function followTopaz({ baseURL, taskId, sent }: OrderedJob, signal: AbortSignal): Promise<string> {
  const root = topaz302ApiBase(baseURL);
  const key = keyForJob({ engine: ENGINE }, root);
  const { dataURL } = await follow(key, resumeJob(signal), root, { taskId, sent });
  return dataURL;
}

interface Task {
  taskId: string;
  /** The address of the uploaded picture, which the service may repeat beside the result. */
  sent: string | undefined;
}

async function order(request: Upscale['payload'], { signal, tell }: Job, root: string): Promise<Task> {
  const { apiKey } = request;
  // Before anything is sent: a picture that nobody can measure costs nothing then.
  const size = topazOutputSize(request);
  // Only the order passes `timed`; the upload goes out without it, so `submit` hears nothing of
  // the time spent there.
  const post = (path: string, content: Content, timed?: Timed) =>
    topaz302Request(root + path, { apiKey, content, signal, limit: LIMIT, ...timed });

  tell('upload', '上传原图');
  const uploaded = await post('/302/upload-file', await formContent([fileField(request.imageDataURL, 'upscale')]));
  const [sent] = findAddresses(uploaded, SEARCH);
  if (!sent) throw notTaken(uploaded, DIALECT, '302.AI 文件上传成功但未返回图片地址');

  tell('submit', '提交 Topaz Standard V2');
  const wanted = jsonContent(enhancement(sent, size, request.model));
  // `taskIdIn` runs inside `submit`, so a full queue that is told in a sound answer, for example
  // with a message and the code "429", also becomes a `Refusal` with the status `TOO_MANY`.
  const taskId = await submit((timed) => post('/topazlabs/image/v1/enhance/async', wanted, timed).then(taskIdIn));
  return { taskId, sent };
}

async function follow(apiKey: string, job: Job, root: string, { taskId, sent }: Task) {
  const { signal, tell } = job;
  tell('running', 'Topaz 任务运行中');
  const id = encodeURIComponent(taskId);
  const found = await poll(
    { every: 1800, limit: 5 * 60_000, signal },
    () => topaz302Request(`${root}/topazlabs/image/v1/status/${id}`, { apiKey, signal, limit: 30_000 }),
    (state) => resultIn(state, sent),
  );
  // `||` and not `??`: the empty text of a job that is done without naming an address has to lead
  // to this request, just as the null does that `poll` gives when the time is over.
  const result =
    found ||
    (await askForResult(`${root}/topazlabs/image/v1/download/${id}`, { signal, apiKey, sent }).catch((failure) => {
      // When the time was over, a failure here is reported as a time-out with its words kept;
      // after a finished job it stays what it is.
      throw found === null ? new NoAnswer('time-out', failureText(failure)) : failure;
    }));
  if (result.startsWith('data:')) return { dataURL: result, taskId };

  tell('download', '下载 Topaz 结果');
  const words = { refused: '下载 Topaz 结果失败', noPicture: 'Topaz 返回结果不是图片' };
  // For a kept job this can be the address itself, when the picture could not be fetched or did
  // not arrive whole.
  return { dataURL: await fetchResult(result, job, words), taskId };
}

function taskIdIn(submitted: ServiceRecord): string {
  const names = ['process_id', 'processId'];
  const taskId = firstText(submitted, ...names) || firstText(asRecord(submitted.data), ...names);
  if (!taskId) throw notTaken(submitted, DIALECT, '302.AI 未返回 Topaz 任务编号');
  return taskId;
}

/** Where the result lies; empty for a job that is done and does not say it, nothing for one that still runs. */
function resultIn(state: ServiceRecord, sent?: string): string | undefined {
  const word = firstText(state, 'status', 'state') || firstText(asRecord(state.data), 'status', 'state');
  // Failure is dealt with before the search for addresses, so an address in a failed state is
  // never taken for a result.
  if (FAILED.includes(word.toUpperCase())) {
    throw new Error((firstText(state, 'message', 'error') || word).slice(0, DIALECT.most));
  }
  const address = resultAddress(state, sent);
  // An address counts whatever the state says. `{ state: 'done' }` alone gives the empty text,
  // while "Processing" with no address but `sent` gives undefined, and the waiting goes on.
  return address ?? (DONE.includes(word.toUpperCase()) ? '' : undefined);
}

/**
 * Passes over the uploaded picture; when `sent` is undefined, the first address found is taken.
 */
function resultAddress(answer: unknown, sent?: string): string | undefined {
  return findAddresses(answer, SEARCH).find((found) => found !== sent);
}

interface Asking extends Pick<Task, 'sent'> {
  signal: AbortSignal;
  apiKey: string;
}

/** The service also hands out a result itself: the picture, or its address. */
async function askForResult(url: string, { signal, apiKey, sent }: Asking): Promise<string> {
  const admit = withKey({ engine: ENGINE, apiKey }, url, admitPicture);
  const { status, body } = await download({ url, signal, limit: LIMIT, admit });
  // The bytes decide whether this is a picture. Anything else below 300 is read as a record that
  // may name an address; an error status is not searched and fails below.
  if (status < 300 && imageTypeOf(body)) return toDataURL(body);
  const address = status < 300 ? resultAddress(await recordIn(body), sent) : undefined;
  if (!address) throw new Error('Topaz 任务完成但没有返回图片');
  return address;
}

/**
 * An empty `model` gives the standard one too, not just a missing one.
 */
function enhancement(image: string, { width, height }: { width: number; height: number }, model = '') {
  return {
    image,
    model: model || 'Standard V2',
    output_format: 'png',
    output_width: width,
    output_height: height,
    subject_detection: 'All',
    face_enhancement: true,
    face_enhancement_creativity: 0,
    face_enhancement_strength: 0.8,
    crop_to_fill: false,
  };
}

async function topaz302Request(url: string, request: Omit<KeyedExchange, 'engine' | 'url'>) {
  return readRecord(await exchangeWithKey({ engine: ENGINE, url, ...request }), DIALECT);
}

/** Everything of the service lies below this address. */
function topaz302ApiBase(named?: string): string {
  const { protocol, origin, pathname } = baseAddress(ENGINE, named);
  if (protocol !== 'https:') throw new Error('302.AI 必须使用 HTTPS 地址');
  // Trailing slashes have to go first, or "/V1/" would not match: it becomes "/V1" and then empty,
  // while "/proxy/v1" becomes "/proxy". The callers add their own full paths, `/v1/models` among
  // them.
  return origin + pathname.replace(/\/+$/, '').replace(/\/v1$/i, '');
}
