import type { Events, Messages, Requests, SyncRequests } from '../contract/requests';
import type { DesktopBridge } from './bridge';

declare global {
  interface Window {
    desktop: DesktopBridge;
  }
}

/** The arguments after a name: none where the payload is `undefined`. */
type With<Payload> = [Payload] extends [undefined] ? [] : [payload: Payload];

/** For a request that takes long. */
export interface Waiting<Progress> {
  /**
   * Ends the work, and with it the request, which fails with the signal's reason. An answer that was ready before still
   * arrives: what has been paid for is not dropped on the way.
   */
  signal?: AbortSignal;
  progress?(news: Progress): void;
}

type Asked<Name extends keyof Requests> = [Requests[Name]['payload']] extends [undefined]
  ? [payload?: undefined, waiting?: Waiting<Requests[Name]['progress']>]
  : [payload: Requests[Name]['payload'], waiting?: Waiting<Requests[Name]['progress']>];

/** Asks the main process; fails with the message of whatever failed there, and with what that names as `about`. */
export async function request<Name extends keyof Requests>(
  name: Name,
  ...[payload, waiting]: Asked<Name>
): Promise<Requests[Name]['answer']> {
  if (!waiting) return answerOf(await window.desktop.request(name, payload));
  const { signal, progress } = waiting;
  signal?.throwIfAborted();
  const call = crypto.randomUUID();
  const cancel = () => tell('request:cancel', call);
  signal?.addEventListener('abort', cancel);
  const deafen =
    progress && listen('request:progress', (news) => news.call === call && progress(news.progress as never));
  try {
    return answerOf(await window.desktop.request(name, payload, call));
  } catch (failure) {
    throw signal?.aborted ? signal.reason : failure;
  } finally {
    signal?.removeEventListener('abort', cancel);
    deafen?.();
  }
}

/** Asks the main process and holds the page's script until it answers. */
export function requestSync<Name extends keyof SyncRequests>(
  name: Name,
  ...[payload]: With<SyncRequests[Name]['payload']>
): SyncRequests[Name]['answer'] {
  return answerOf(window.desktop.requestSync(name, payload));
}

/** Sends a one-way message to the main process. */
export function tell<Name extends keyof Messages>(name: Name, ...[payload]: With<Messages[Name]>): void {
  window.desktop.tell(name, payload);
}

/** Listens to an event of the main process; answers the function that ends it. */
export function listen<Name extends keyof Events>(name: Name, listener: (payload: Events[Name]) => void): () => void {
  return window.desktop.listen(name, (payload) => listener(payload as Events[Name]));
}

// The one place where an untyped answer becomes a typed one: the table of requests binds both processes.
function answerOf<Answer>(reply: unknown): Answer {
  const { answer, failure, about } = reply as { answer?: Answer; failure?: string; about?: unknown };
  if (failure !== undefined) throw Object.assign(new Error(failure), { about });
  return answer as Answer;
}
