import { randomUUID } from 'node:crypto';
import { LONG_ANSWERS } from '../../contract/services';
import type { PageRoute } from '../../desktop/main/page-protocol';

const KEPT_FOR_MS = 60_000;

interface LongAnswer {
  type: string;
  body: Buffer;
}

/** What the page has been told to fetch, and has not fetched yet. */
const waiting = new Map<string, LongAnswer>();

/** Lays out what is too long for a message; answers where the page fetches it. */
export function layOut(answer: LongAnswer): string {
  const id = randomUUID();
  waiting.set(id, answer);
  setTimeout(() => waiting.delete(id), KEPT_FOR_MS).unref();
  return `${LONG_ANSWERS}/${id}`;
}

/** Serves the long answers to the page, each once: `<id>`. */
export const answerRoute: PageRoute = async ([id = '']) => {
  const answer = waiting.get(id);
  waiting.delete(id);
  if (!answer) return new Response(null, { status: 404 });
  // Whatever a server calls it, in the page's own origin nothing of it may be opened as a page.
  const type = /^image\/(?!svg)/.test(answer.type) ? answer.type : 'application/octet-stream';
  const headers = { 'content-type': type, 'x-content-type-options': 'nosniff' };
  return new Response(new Uint8Array(answer.body), { headers });
};
