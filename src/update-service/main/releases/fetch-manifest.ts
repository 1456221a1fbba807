import { failureText, parseJSON } from '../../../contract/plain';
import type { UpdateManifest } from '../../../contract/updates';
import { askServer } from '../../../shell/main/network/ask-server';
import { validateImageUrl, validateManifest } from './manifest';
import { wholeBody } from './whole-body';

const MANIFEST_TIMEOUT_MS = 30_000;
const MOST_BYTES = 2 ** 20;

interface Client {
  /** The running version. */
  version: string;
  /** By which the server counts installations; empty when there is none. */
  cid: string;
  /** Servers of this computer may be asked, too. */
  allowInsecure: boolean;
}

/**
 * What the first source says of the latest version. The others are asked at the same time; only where the first one fails,
 * the quickest of them is heard.
 */
export async function fetchManifest(sources: string[], client: Client): Promise<UpdateManifest> {
  if (sources.length === 0) throw new Error('尚未配置更新源（update-config.json 的 manifestUrl 为空）');
  const leaving = new AbortController();
  const nameOf = (source: string) => (sources.length > 1 ? `${source} -> ` : '更新清单请求失败：');
  const [first, ...others] = sources.map((source) => ask(source, nameOf(source), client, leaving.signal));
  const quickest = Promise.any(others);
  // Nobody waits for it when the first one answers.
  quickest.catch(() => {});
  try {
    return await (first as Promise<UpdateManifest>);
  } catch (failure) {
    const reason = failureText(failure, '');
    return await quickest.catch(() => {
      throw new Error(reason ? `更新清单获取失败：${reason}` : '更新清单获取失败');
    });
  } finally {
    leaving.abort();
  }
}

async function ask(source: string, name: string, client: Client, leaving: AbortSignal): Promise<UpdateManifest> {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(new Error('请求超时')), MANIFEST_TIMEOUT_MS);
  const question = {
    url: withClient(source, client),
    headers: { 'cache-control': 'no-cache' },
    limit: MANIFEST_TIMEOUT_MS,
    signal: AbortSignal.any([leaving, late.signal]),
    // What is installed is known by the digest that stands there: nobody on the way may change it.
    admit({ href }: URL) {
      if (!validateImageUrl(href, client.allowInsecure)) throw new Error('更新源的地址必须是 https');
      return undefined;
    },
  };
  try {
    const body = await askServer(question, ({ status, parts }) => {
      if (status < 200 || status > 299) throw new Error(`${name}HTTP ${status}`);
      return wholeBody(parts, MOST_BYTES);
    });
    const read = validateManifest(parseJSON(new TextDecoder().decode(body)), client);
    if (!read.ok) throw new Error(read.error);
    return read.manifest;
  } finally {
    clearTimeout(timer);
  }
}

/** The time keeps everybody on the way from answering with an old manifest. */
function withClient(source: string, { version, cid }: Client): string {
  const query = [`t=${Date.now()}`, `v=${encodeURIComponent(version)}`, ...(cid ? [`cid=${cid}`] : [])];
  return `${source}${source.includes('?') ? '&' : '?'}${query.join('&')}`;
}
