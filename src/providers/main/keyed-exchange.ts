import { rememberSecrets, withoutKnownKeys } from '../../shell/main/redaction';
import { type Answer, type Exchange, exchange } from './exchange';

/** A request with the user's key. In what comes back, no key of this run is left, however the server has put it there. */
export async function exchangeWithKey(apiKey: string, request: Exchange): Promise<Answer> {
  rememberSecrets({ apiKey });
  // The network's own refusal would quote it.
  if (!/^[\x20-\x7e]+$/.test(apiKey)) throw new Error('API Key 中有无法发送的字符，请重新粘贴');
  const answer = await exchange({ ...request, headers: { ...request.headers, authorization: `Bearer ${apiKey}` } });
  return { ...answer, body: withoutKnownKeys(answer.body) };
}
