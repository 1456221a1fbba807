import { KEPT_KEY } from '../../contract/engines';
import { engineConfig } from '../../shell/main/engine-settings';
import { rememberSecrets } from '../../shell/main/redaction';
import { isOwnServer, isSameServer } from './addresses';
import { type Admission, type Answer, type Exchange, exchange } from './exchange';

/** Whose key a request uses. */
export interface KeyOwner {
  engine: string;
  /** One that is not stored. */
  apiKey?: string;
}

export type KeyedExchange = KeyOwner & Omit<Exchange, 'admit'>;

/** The key for an engine's service: the one that the window names, or the stored one. Empty when there is none. */
export function keyFor({ engine, apiKey }: KeyOwner): string {
  return (isNamed(apiKey) ? apiKey : (engineConfig(engine).apiKey ?? '')).trim();
}

/**
 * The key for all requests of a job, which all go to one server: the user may change the engine's settings meanwhile.
 * Fails where the stored key may not go.
 */
export function keyForJob(owner: KeyOwner, home: string): string {
  const address = new URL(home);
  if (!isNamed(owner.apiKey) && !isOwnServer(owner.engine, address)) refuse(address);
  return keyFor(owner);
}

/** A request with the user's key. */
export async function exchangeWithKey(request: KeyedExchange): Promise<Answer> {
  return exchange({ ...request, admit: withKey(request, request.url) });
}

/**
 * The key goes to the engine's own servers only; one that is not stored, only to the server that was named with it. Any
 * other server is refused, or gets the request without the key if `elsewhere` admits it.
 */
export function withKey(owner: KeyOwner, home: string, elsewhere: Admission = refuse): Admission {
  const apiKey = keyFor(owner);
  rememberSecrets({ apiKey });
  // The network's own refusal would quote it.
  if (!/^[\x20-\x7e]+$/.test(apiKey)) throw new Error('API Key 中有无法发送的字符，请重新粘贴');
  const isHome = isNamed(owner.apiKey)
    ? (address: URL) => isSameServer(new URL(home), address)
    : (address: URL) => isOwnServer(owner.engine, address);
  return (address) => (isHome(address) ? { authorization: `Bearer ${apiKey}` } : elsewhere(address));
}

function refuse({ host }: URL): never {
  throw new Error(`${host} 不是这个引擎的接口地址，密钥没有发送。请在「设置 → 引擎」检查接口地址`);
}

function isNamed(apiKey?: string): apiKey is string {
  return apiKey !== undefined && apiKey !== KEPT_KEY;
}
