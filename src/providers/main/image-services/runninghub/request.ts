import type { EngineAccess } from '../../../../contract/image-services';
import { asRecord, isRecord } from '../../../../contract/plain';
import { NoAnswer } from '../../../../shell/main/network/no-answer';
import { exchangeWithKey, type KeyedExchange, type KeyOwner, keyFor } from '../../keyed-exchange';
import { formContent } from '../../request-content';
import { fileField, isPictureOfType } from '../service-pictures';
import { firstText, Refusal, readRecord, recordIn, type ServiceRecord } from '../service-record';
import { jobRoot } from './hosts';

/** How one of the service's jobs speaks to it. */
export interface JobDialect {
  /** What the user is told when the key does not open the job. */
  refusal: (status: number) => string;
  /** The most letters of the service's own words that are shown. */
  most: number;
}

export type Ask = (
  path: string,
  request: Pick<KeyedExchange, 'content' | 'limit' | 'signal' | 'heard'>,
) => Promise<ServiceRecord>;

/** A job goes on with the key that it began with, whatever the user changes in the meantime. */
export function requireKey(named?: string): KeyOwner {
  const engine = 'runninghub';
  const apiKey = keyFor({ engine, apiKey: named });
  if (!apiKey) throw new Error('请先在引擎设置中填写 RunningHub API Key');
  return { engine, apiKey };
}

/** Sends the requests of a job; whatever goes wrong fails with a sentence for the user. */
export function requestsOf({ baseURL, apiKey }: EngineAccess, dialect: JobDialect): Ask {
  const owner = requireKey(apiKey);
  const root = jobRoot(baseURL);
  const { refusal, most } = dialect;
  const codes = { name: 'RunningHub 错误代码 ', fine: ['0', '200'] };
  return async (path, request) => {
    const answer = await exchangeWithKey({ ...owner, url: root + path, ...request });
    if (answer.status === 401 || answer.status === 403) {
      const said = firstText((await recordIn(answer.body)) ?? {}, 'message', 'msg').slice(0, most);
      throw new Refusal(answer.status, refusal(answer.status) + (said && `服务商说：${said}`));
    }
    const record = await readRecord(answer, { name: 'RunningHub', details: ['message', 'msg'], most, codes });
    return isRecord(record.data) ? record.data : record;
  };
}

/** Many lines send much more slowly than they receive. */
const UPLOAD_LIMIT = 120_000;

/** Brings a picture to the service; `what` it is names its file. */
export async function uploadToRunningHub(
  ask: Ask,
  dataURL: string,
  what: string,
  { signal, unfit }: { signal?: AbortSignal; unfit: string },
): Promise<ServiceRecord> {
  if (!isPictureOfType(dataURL, ['png', 'jpg', 'jpeg', 'webp']))
    throw new Error(`${unfit}格式不支持，请使用 PNG、JPG 或 WEBP`);
  const content = await formContent([fileField(dataURL, what)]);
  return ask('/openapi/v2/media/upload/binary', { content, limit: UPLOAD_LIMIT, signal });
}

/** The task that the service has taken on. Fails with its reason when there is none. */
export function taskIdIn(submitted: ServiceRecord): string {
  const taskId = firstText(submitted, 'taskId');
  if (taskId) return taskId;
  const reason = firstText(submitted, 'errorMessage', 'errorCode').slice(0, 180);
  if (!reason) throw new NoAnswer('broken', 'RunningHub 未返回任务编号');
  // A full queue has its name in the place of the message.
  throw new Refusal(200, `RunningHub 未返回任务编号：${reason}`, firstText(submitted, 'errorCode', 'errorMessage'));
}

/** The states of a task that has come to nothing, in the words of all versions of the service. */
export const FAILED = ['FAILED', 'FAILURE', 'ERROR', 'CANCEL', 'CANCELLED', 'CANCELED', 'TIMEOUT'];

/** Why a workflow has failed; empty for one that has not. */
export function workflowFailure(task: ServiceRecord): string {
  const state = firstText(task, 'status').toUpperCase();
  if (!FAILED.includes(state)) return '';
  return firstText(asRecord(task.failedReason), 'exception_message') || firstText(task, 'errorMessage') || state;
}

/** What the service calls an uploaded file. */
export function fileNameIn(uploaded: ServiceRecord): string {
  return firstText(uploaded, 'fileName', 'file_name');
}

/** Workflows also answer notes, films and archives. */
const OTHER_FILE = /^(txt|text|json|csv|md|log|zip|mp4|mov|webm|gif|mp3|wav|glb|obj)$/i;

/** What a finished task has made, without the files that are no pictures: whoever wants a picture takes the first one. */
export function resultsOf(task: ServiceRecord): unknown {
  const results = task.results ?? task.outputs ?? task;
  return Array.isArray(results) ? results.filter((result) => !isOtherFile(result)) : results;
}

function isOtherFile(result: unknown): boolean {
  const url = typeof result === 'string' ? result : firstText(asRecord(result), 'url', 'fileUrl', 'imageUrl');
  const type =
    firstText(asRecord(result), 'outputType', 'fileType') || (URL.parse(url)?.pathname.split('.').at(-1) ?? '');
  return OTHER_FILE.test(type);
}
