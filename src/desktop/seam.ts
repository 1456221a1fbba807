import type { Events, Messages, Requests, SyncRequests } from '../contract/requests';
import type { DesktopBridge, Reply } from './bridge';

declare global {
  interface Window {
    desktop: DesktopBridge;
  }
}

/** The arguments after a name: none where the payload is `undefined`. */
type With<Payload> = [Payload] extends [undefined] ? [] : [payload: Payload];

/** Asks the main process; fails with the message of whatever failed there. */
export async function request<Name extends keyof Requests>(
  name: Name,
  ...[payload]: With<Requests[Name]['payload']>
): Promise<Requests[Name]['answer']> {
  return answerOf(await window.desktop.request(name, payload));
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
  const { answer, failure } = reply as Partial<Record<keyof Reply, unknown>> & { answer?: Answer; failure?: string };
  if (failure !== undefined) throw new Error(failure);
  return answer as Answer;
}
