import { readFile } from 'node:fs/promises';
import { extname, join, normalize, sep } from 'node:path';
import { protocol } from 'electron';
import { failureText } from '../../contract/plain';
import { isMissing, patiently } from './disk-troubles';

/** The page and everything it shows come from this one origin. */
export const PAGE_ORIGIN = 'virda://studio';
const SCHEME = 'virda';

/** The page may load from its own origin only; pictures may also stand in the page's memory. */
const CONTENT_POLICY = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "font-src 'self'",
  "media-src 'self'",
  "connect-src 'self'",
  "worker-src 'self'",
  "img-src 'self' data: blob:",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

/** A worker goes by the policy that its own script comes with. Other scripts go by the page's, whatever theirs says. */
const WORKER_POLICY = "default-src 'none'; script-src 'self'; font-src 'self'; connect-src 'self' data: blob:";

const POLICIES: Record<string, string> = { '.html': CONTENT_POLICY, '.js': WORKER_POLICY };

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.avif': 'image/avif',
  '.woff2': 'font/woff2',
  '.wav': 'audio/wav',
};

/** Answers the requests below one first folder, given the decoded parts of the address after it. */
export type PageRoute = (parts: string[], request: Request) => Promise<Response>;

/** Must run before the platform is ready. */
export function registerPageScheme(): void {
  protocol.registerSchemesAsPrivileged([
    { scheme: SCHEME, privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true } },
  ]);
}

/** Serves the built page from `folder`, and what the routes answer beside it. `tellMissing` hears what the folder lacks. */
export function servePage(
  folder: string,
  routes: Record<string, PageRoute>,
  tellMissing: (path: string) => void = () => {},
): void {
  protocol.handle(SCHEME, async (request) => {
    const { pathname } = new URL(request.url);
    try {
      const parts = pathname.split('/').slice(1).map(decodeURIComponent);
      const route = Object.hasOwn(routes, parts[0] ?? '') ? routes[parts[0] ?? ''] : undefined;
      if (route) return await route(parts.slice(1), request);
      const path = normalize(join(folder, parts.join('/') || 'index.html'));
      if (!path.startsWith(folder + sep)) return notFound();
      const file = await fileResponse(path).catch((failure) => {
        if (isMissing(failure)) tellMissing(pathname);
        throw failure;
      });
      return await partOf(file, request.headers.get('range'));
    } catch (failure) {
      if (!isMissing(failure)) console.warn(`[page] ${pathname}: ${failureText(failure)}`);
      return notFound();
    }
  });
}

/** A file as an answer; fails when it cannot be read. */
async function fileResponse(path: string, headers: Record<string, string> = {}): Promise<Response> {
  const extension = extname(path).toLowerCase();
  const policy = POLICIES[extension];
  return new Response(await patiently(() => readFile(path)), {
    headers: {
      'content-type': TYPES[extension] ?? 'application/octet-stream',
      'x-content-type-options': 'nosniff',
      ...(policy && { 'content-security-policy': policy }),
      ...headers,
    },
  });
}

/** The browser asks for a sound by its parts, and plays it from nothing else. */
async function partOf(file: Response, range: string | null): Promise<Response> {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? [];
  if (first === undefined) return file;
  const bytes = await file.arrayBuffer();
  const [start, end] = [Number(first), Math.min(Number(last || Infinity), bytes.byteLength - 1)];
  const headers = new Headers(file.headers);
  headers.set('content-range', `bytes ${start > end ? '*' : `${start}-${end}`}/${bytes.byteLength}`);
  if (start > end) return new Response(null, { status: 416, headers });
  return new Response(bytes.slice(start, end + 1), { status: 206, headers });
}

function notFound(): Response {
  return new Response(null, { status: 404 });
}
