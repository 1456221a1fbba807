import { net } from 'electron';

// Far beyond any honest picture: only a server that never ends meets them.
const TIME_LIMIT_MS = 10 * 60_000;
const SIZE_LIMIT = 512 * 1024 * 1024;

/** A web address answered with an error status. */
export class RefusedDownload extends Error {
  constructor(readonly status: number) {
    super(`HTTP ${status}`);
  }
}

/** Fetches a file from the web, through the proxy that the user has set. */
export async function download(address: string): Promise<Buffer> {
  const { protocol } = new URL(address);
  if (protocol !== 'https:' && protocol !== 'http:') throw new Error('仅支持网页地址');
  const limit = AbortSignal.timeout(TIME_LIMIT_MS);
  try {
    const response = await net.fetch(address, { signal: limit });
    if (!response.ok) throw new RefusedDownload(response.status);
    return await readAll(response);
  } catch (failure) {
    if (limit.aborted) throw new Error('下载超时');
    throw failure;
  }
}

async function readAll(response: Response): Promise<Buffer> {
  const parts: Uint8Array[] = [];
  let size = 0;
  // Leaving the loop early also ends the download.
  for await (const part of response.body ?? []) {
    size += part.length;
    if (size > SIZE_LIMIT) throw new Error('下载的文件过大');
    parts.push(part);
  }
  return Buffer.concat(parts);
}
