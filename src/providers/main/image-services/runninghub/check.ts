/*
 * Asks RunningHub for the state of an account and turns the outcome into either that state or one
 * sentence for the user. Address, request and reading share one try block, so a bad address and a
 * broken connection become a refusal instead of an exception.
 */
import type { ImageServiceRequests } from '../../../../contract/image-services';
import { asRecord, failureText } from '../../../../contract/plain';
import { NoAnswer } from '../../../../shell/main/network/no-answer';
import type { Answer } from '../../exchange';
import { exchangeWithKey, keyFor } from '../../keyed-exchange';
import { jsonContent } from '../../request-content';
import { firstText, recordIn } from '../service-record';
import { webRoot } from './hosts';

type Check = ImageServiceRequests['runninghub:check'];

/** Tries the key; answers the state of its account. */
export async function checkRunningHub({ baseURL, apiKey }: Check['payload']): Promise<Check['answer']> {
  const owner = { engine: 'runninghub', apiKey };
  const key = keyFor(owner);
  if (!key) return { ok: false, message: '请先填写 RunningHub API Key' };
  try {
    const url = `${webRoot(baseURL)}/uc/openapi/accountStatus`;
    const content = jsonContent({ apikey: key });
    // With no redirects allowed, the key in the body is not carried on to another address.
    return await readAccount(await exchangeWithKey({ ...owner, url, content, limit: 15_000, redirects: 0 }));
  } catch (failure) {
    return { ok: false, message: connectionFailure(failure) };
  }
}

async function readAccount({ status, body }: Answer): Promise<Check['answer']> {
  const refuse = (message: string) => ({ ok: false as const, message });
  const record = await recordIn(body);
  // Read before the status is judged, so that an error answer can add the service's own words; a
  // body that is no record adds none.
  const said = firstText(record ?? {}, 'msg');
  if (status === 401) return refuse('API Key 无效或已过期（401）');
  if (status === 403) return refuse('此 API Key 没有调用账户接口的权限（403）');
  if (status >= 300) return refuse(`RunningHub 返回 HTTP ${status}${said && `：${said}`}`);
  if (!record) return refuse('已连到服务器，但服务器返回内容无法识别');
  const code = firstText(record, 'code');
  // A refusal can come with a good HTTP status: code 412 is one, while "0" or no code at all
  // passes.
  if (code && code !== '0') return refuse(said || `API Key 验证失败（代码 ${code}）`);
  return { ok: true, account: asRecord(record.data) };
}

function connectionFailure(failure: unknown): string {
  if (!(failure instanceof NoAnswer)) return failureText(failure, '网络连接失败');
  const reason = failure.failure === 'time-out' ? '连接超时，请检查网络或代理' : failure.message;
  return `无法连接 RunningHub：${reason}`;
}
