/*
 * Tries a Replicate token and has a masked picture filled in by the LaMa model. A repair checks
 * its input, orders a prediction, hands its id to the caller, then waits for the end and fetches
 * the picture. A job resumed after a restart enters at the waiting step with nothing but an id, so
 * that step has to cope with a record that has neither status nor addresses. The requests to the
 * service's own paths go through one helper, which fixes the host and the way errors are read.
 */
import type { ImageServiceRequests } from '../../../contract/image-services';
import { asRecord, failureText } from '../../../contract/plain';
import settings from '../../../contract/service-settings.json';
import { NoAnswer } from '../../../shell/main/network/no-answer';
import { admitPicture } from '../addresses';
import type { OrderedJob } from '../answer-store';
import { exchangeWithKey, type KeyedExchange, type KeyOwner, keyFor, withKey } from '../keyed-exchange';
import { jsonContent } from '../request-content';
import { type Job, type Reporting, resumeJob, runJob } from './jobs';
import { poll } from './poll';
import { fetchResult, isPictureOfType } from './service-pictures';
import { firstText, notTaken, readRecord, type ServiceRecord } from './service-record';
import { submit, taken } from './submit';

type Check = ImageServiceRequests['replicate:check'];
type Repair = ImageServiceRequests['replicate:lama-repair'];

const ENGINE = 'replicate';
const DIALECT = { name: 'Replicate', details: ['detail', 'title', 'error', 'message'], most: 500 };
const MODEL = `${settings.lama.owner}/lama`;
const REPLICATE_LAMA_VERSION = `${MODEL}:${settings.lama.version}`;
/**
 * Counted over the whole data URL. Base64 spends four characters on three bytes, so 1,400,000
 * characters carry about 1,050,000 bytes, the 1 MB that the refusal speaks of.
 */
const REPLICATE_MAX_DATA_URL_CHARS = 1_400_000;
/**
 * Only the origin is kept: a path in the configured address is dropped, and the paths below start
 * with their own slash.
 */
const { origin: ORIGIN } = new URL(settings.baseURLs.replicate);
const JSON_TYPE = { 'content-type': 'application/json' };

/** Tries the token; answers whose it is, and which version of the model the service has. */
export async function checkReplicate({ apiKey }: Check['payload']): Promise<Check['answer']> {
  const token = normalizeReplicateToken(apiKey);
  if (!token) return { ok: false, message: '请填写 Replicate API Token' };
  const read = (path: string) => replicateRequest(token, path, { headers: JSON_TYPE, limit: 20_000 });
  try {
    // Both reads run at once and both must succeed; a token that can read the account but not the
    // model does not pass.
    const [account, model] = await Promise.all([read('/v1/account'), read(`/v1/models/${MODEL}`)]);
    return {
      ok: true,
      account: firstText(account, 'username', 'name', 'type'),
      model: firstText(asRecord(model.latest_version), 'id') || settings.lama.version,
    };
  } catch (failure) {
    return { ok: false, message: failureText(failure, 'Replicate 连接失败') };
  }
}

/** Has the poles of a panorama filled in from what lies around them. */
export async function repairWithReplicate(request: Repair['payload'], work: Reporting): Promise<Repair['answer']> {
  const { apiKey, imageDataURL = '', maskDataURL = '' } = request;
  const token = normalizeReplicateToken(apiKey);
  const refuse = (message: string) => ({ ok: false as const, message });
  if (!token) return refuse('请先在设置中填写 Replicate API Token');
  if (!isPictureOfType(imageDataURL, ['png', 'jpeg'])) return refuse('Replicate LaMa 图片必须为 PNG 或 JPEG data URL');
  if (!isPictureOfType(maskDataURL, ['png'])) return refuse('Replicate LaMa 遮罩必须为 PNG data URL');
  // Each picture has to fit by itself; the two lengths are not added up.
  if (Math.max(imageDataURL.length, maskDataURL.length) > REPLICATE_MAX_DATA_URL_CHARS) {
    return refuse('极点图片或遮罩超过 1 MB，请缩小后重试');
  }
  return runJob(work, 'Replicate LaMa 修复失败', async (job) => {
    const created = await order({ image: imageDataURL, mask: maskDataURL }, job, token);
    const predictionId = firstText(created, 'id');
    // Handed on before the wait begins, so that the caller already has the id if the wait is cut
    // short. A prediction that is over at once can do without one.
    if (predictionId) await work.ordered?.(predictionId);
    return taken(follow(created, job, token)).catch((failure) => {
      // Only a cancelled job is cancelled at the service; after a time-out the prediction is left
      // alone. Nobody waits for this request and its own failure is swallowed, so the caller gets
      // the original failure without delay.
      if (job.signal.aborted) cancelThere(created, token).catch(() => {});
      throw failure;
    });
  });
}

/** Waits for a prediction that was ordered before the application ended; answers its picture, or the address of it. */
export async function followReplicate({ taskId }: OrderedJob, signal: AbortSignal): Promise<string> {
  // The record has no status, so it counts as not yet over and is asked for by its id. No key is
  // passed either: keyFor is left to find one.
  const { dataURL } = await follow({ id: taskId }, resumeJob(signal), normalizeReplicateToken());
  return dataURL;
}

async function order(
  input: { image: string; mask: string },
  { signal, tell }: Job,
  token: string,
): Promise<ServiceRecord> {
  tell('submit', '提交 Replicate LaMa');
  return submit(async (timed) => {
    const created = await replicateRequest(token, '/v1/predictions', {
      // The service holds its answer back until there is a result, and gives up by itself after a while.
      headers: { prefer: 'wait=60', 'cancel-after': '2m' },
      content: jsonContent({ version: REPLICATE_LAMA_VERSION, input }),
      limit: 65_000,
      signal,
      ...timed,
    });
    // The status is tested rather than the id, because a prediction that is already over can be
    // used without an id.
    if (!stateOf(created)) throw notTaken(created, DIALECT, 'Replicate 未返回任务编号');
    return created;
  });
}

/**
 * Takes no signal from the job: by the time this runs, that signal is aborted and would stop the
 * request.
 */
async function cancelThere(created: ServiceRecord, token: string): Promise<void> {
  const path = pathOf(created, 'cancel');
  const content = { body: Buffer.alloc(0), headers: {} };
  if (path) await replicateRequest(token, path, { content, limit: 15_000 });
}

/**
 * An order held back until its result is over already, and then no further question is asked. The
 * slash after ORIGIN in the comparison below keeps out a longer host name that merely begins the
 * same way.
 */
async function follow(created: ServiceRecord, job: Job, token: string) {
  const predictionId = firstText(created, 'id');
  const output = outputOf(isOver(created) ? created : await endOf(created, job, token));

  job.tell('download', '下载 LaMa 修复结果', { predictionId });
  const words = { refused: '下载 Replicate LaMa 结果失败', noPicture: 'Replicate LaMa 返回的不是图片' };
  // The service's own files need the token, also on another day; on any other host it has no business.
  const isKept = job.isKept && !output.startsWith(`${ORIGIN}/`);
  const admit = withKey({ engine: ENGINE, apiKey: token }, ORIGIN, admitPicture);
  return { dataURL: await fetchResult(output, { ...job, isKept }, words, admit), predictionId };
}

/** Waits for the end of a prediction. */
async function endOf(created: ServiceRecord, { signal, tell }: Job, token: string): Promise<ServiceRecord> {
  const predictionId = firstText(created, 'id');
  // The address named by the prediction comes first, then a path built from the id. With neither,
  // the empty text leads to the error below.
  const path = pathOf(created, 'get') || (predictionId && `/v1/predictions/${encodeURIComponent(predictionId)}`);
  if (!path) throw new Error('Replicate 未返回任务编号');
  const tellState = (prediction: ServiceRecord) =>
    tell('running', firstText(prediction, 'status') || 'processing', { predictionId });
  tellState(created);
  const read = () => replicateRequest(token, path, { headers: JSON_TYPE, limit: 30_000, signal });
  // A prediction that still runs yields undefined, which makes poll ask again; if poll itself
  // comes back with nothing, the two minutes are over.
  const done = await poll({ every: 900, limit: 2 * 60_000, signal }, read, (prediction) => {
    if (isOver(prediction)) return prediction;
    tellState(prediction);
  });
  if (!done) throw new NoAnswer('time-out', 'Replicate LaMa 修复超过 2 分钟');
  return done;
}

/** Where the result lies, or the result itself. */
function outputOf(prediction: ServiceRecord): string {
  const state = stateOf(prediction);
  // Failed, canceled and aborted predictions end here. Without an error text the state itself is
  // the reason, such as "canceled".
  if (state !== 'succeeded') {
    const reason = firstText(prediction, 'error') || state;
    throw new Error(`Replicate LaMa 修复失败：${reason.slice(0, DIALECT.most)}`);
  }
  // The output may be one address or a list: 'a' becomes ['a'], ['a', 'b'] stays as it is, and the
  // first entry is taken. Null, an absent output and an empty list all fail the next test.
  const [output] = [prediction.output].flat();
  if (typeof output !== 'string' || !output) throw new Error('Replicate LaMa 没有返回图片');
  return output;
}

const stateOf = (prediction: ServiceRecord) => firstText(prediction, 'status').toLowerCase();
const isOver = (prediction: ServiceRecord) =>
  ['succeeded', 'failed', 'canceled', 'aborted'].includes(stateOf(prediction));

/** The path of an address that a prediction names; whatever host stands in it, the service itself is asked. */
function pathOf(prediction: ServiceRecord, name: 'get' | 'cancel'): string {
  // The query is dropped along with the host. An absent or unreadable address gives an empty path,
  // which both callers test for.
  const address = firstText(asRecord(prediction.urls), name);
  return URL.canParse(address) ? new URL(address).pathname : '';
}

async function replicateRequest(apiKey: string, path: string, request: Omit<KeyedExchange, keyof KeyOwner | 'url'>) {
  return readRecord(await exchangeWithKey({ engine: ENGINE, apiKey, url: ORIGIN + path, ...request }), DIALECT);
}

/** The bare token, for those who paste it with the word that goes before it. */
function normalizeReplicateToken(apiKey?: string): string {
  // "Bearer abc" becomes "abc", and "bearer" alone becomes empty, so it is reported as no token at
  // all. "bearerabc" stays untouched.
  return keyFor({ engine: ENGINE, apiKey }).replace(/^bearer\s+|^bearer$/i, '');
}
