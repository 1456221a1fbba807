import { TextDecoder } from 'node:util';
import { askServer, type Coming } from '../../shell/main/network/ask-server';
import { isNearby } from '../../shell/main/network/nearby';
import { outwardRoad } from '../../shell/main/network/outward-road';

/** Some shops have pages for browsers only. */
const BROWSER = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/122 Safari/537.36';

interface Visit {
  url: string;
  headers?: Record<string, string>;
  /** In so many milliseconds all of it must have come. */
  limit: number;
  /** Looks at each address to which the shop leads, and refuses it by failing. */
  admit?: (address: URL) => void;
  signal?: AbortSignal;
}

interface ShopAnswer extends Omit<Coming, 'parts'> {
  body: Buffer;
}

/** What a shop answers, up to so many bytes: whoever wants no more ends the connection there. Nothing nearby is asked. */
export async function askShop({ limit, signal, admit, ...visit }: Visit, most: number): Promise<ShopAnswer> {
  const ending = new AbortController();
  const leave = () => ending.abort(signal?.reason);
  signal?.addEventListener('abort', leave);
  const late = new Error(`网页在 ${Math.round(limit / 1000)} 秒内没有读完`);
  const timer = setTimeout(() => ending.abort(late), limit);
  const question = {
    ...visit,
    headers: { 'User-Agent': BROWSER, ...visit.headers },
    limit,
    signal: ending.signal,
    road: outwardRoad,
    redirects: 10,
    async admit(address: URL) {
      if (await isNearby(address)) throw new Error('该地址指向本机或内部网络，已拒绝访问');
      admit?.(address);
      return undefined;
    },
  };
  try {
    signal?.throwIfAborted();
    return await askServer(question, async ({ parts, ...head }) => {
      const all: Buffer[] = [];
      let size = 0;
      for await (const part of parts) {
        all.push(part);
        size += part.length;
        if (size < most) continue;
        ending.abort();
        break;
      }
      return { ...head, body: Buffer.concat(all).subarray(0, most) };
    });
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', leave);
  }
}

/** The text of a page, written as its server says, or as it says itself. */
export function pageText({ body, charset }: Pick<ShopAnswer, 'body' | 'charset'>): string {
  const head = body.toString('latin1', 0, 4096);
  const [, own = 'utf-8'] = /<meta[^>]*\bcharset\s*=\s*["']?([\w:-]+)/i.exec(head) ?? [];
  return decoderFor(charset || own).decode(body);
}

function decoderFor(charset: string): TextDecoder {
  try {
    return new TextDecoder(charset);
  } catch {
    // Nobody has heard of it.
    return new TextDecoder();
  }
}
