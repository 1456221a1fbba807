import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, type WebContents } from 'electron';
import { type ZodSafeParseResult, type ZodType, z } from 'zod';
import { asRecord, failureText } from '../../contract/plain';
import type { Events, Messages, Requests, SyncRequests } from '../../contract/requests';
import type { Reply } from '../bridge';
import { fileFailureText } from './disk-troubles';
import { PAGE_ORIGIN } from './page-protocol';

type Awaitable<Value> = Value | Promise<Value>;

/** The schema of a request without a payload. */
export const nothing = z.undefined();

/** A project's folder that the page may name, as `projectFolder` has found it to be. */
export type AllowedFolder = string & { readonly folderOf: 'a project' };

type FolderName<Payload> = Extract<keyof Payload, 'projectPath' | `${string}ProjectPath`>;

/** What a schema has to make sure of beside the payload's type: each project's folder in it is allowed, or none is named. */
type Allowed<Payload> = 'folderOf' extends keyof Payload
  ? AllowedFolder | ''
  : [FolderName<Payload>] extends [never]
    ? unknown
    : { [Name in FolderName<Payload>]?: AllowedFolder | '' };

/** What a request that takes long is given beside its payload. */
export interface Work<Progress> {
  /** Aborted when the window no longer wants the answer. */
  signal: AbortSignal;
  /** Tells the window how far the work is. Nobody hears it when the window did not ask for it. */
  report(news: Progress): void;
}

/** The requests under way that can be cancelled, by their call's id. */
const underWay = new Map<string, AbortController>();

/**
 * Answers one request of the window. A request from any other frame, or whose payload does not fit
 * the schema, is refused before `run` sees it.
 */
export function handle<Name extends keyof Requests>(
  name: Name,
  schema: ZodType<Requests[Name]['payload'] & Allowed<Requests[Name]['payload']>>,
  run: (
    payload: Requests[Name]['payload'],
    work: Work<Requests[Name]['progress']>,
  ) => Awaitable<Requests[Name]['answer']>,
): void {
  ipcMain.handle(name, async (event, payload, call?: unknown): Promise<Reply> => {
    const controller = new AbortController();
    const id = typeof call === 'string' ? call : undefined;
    const report = (progress: unknown) => {
      if (id) send(event.sender, 'request:progress', { call: id, progress });
    };
    try {
      if (id) underWay.set(id, controller);
      refuseStrangers(name, event);
      const accepted = dataOf(name, await schema.safeParseAsync(payload));
      return { answer: await run(accepted, { signal: controller.signal, report }) };
    } catch (failure) {
      return { failure: fileFailureText(failure), about: asRecord(failure).about };
    } finally {
      if (id) underWay.delete(id);
    }
  });
}

/** Lets the window cancel what it has asked for. */
export function receiveCancels(): void {
  receive('request:cancel', z.string(), (call) => underWay.get(call)?.abort());
}

/** Answers one request for which the page's script waits. */
export function handleSync<Name extends keyof SyncRequests>(
  name: Name,
  schema: ZodType<SyncRequests[Name]['payload']>,
  run: (payload: SyncRequests[Name]['payload']) => Awaitable<SyncRequests[Name]['answer']>,
): void {
  ipcMain.on(name, async (event, payload) => {
    let reply: Reply;
    try {
      reply = { answer: await run(accept(name, event, schema, payload)) };
    } catch (failure) {
      reply = { failure: fileFailureText(failure) };
    }
    event.returnValue = reply;
  });
}

/** Receives a one-way message of the window; a refused or failing one is dropped with a word in the console. */
export function receive<Name extends keyof Messages>(
  name: Name,
  schema: ZodType<Messages[Name]>,
  run: (payload: Messages[Name]) => Awaitable<void>,
): void {
  ipcMain.on(name, async (event, payload) => {
    try {
      await run(accept(name, event, schema, payload));
    } catch (failure) {
      console.warn(`[desktop] ${failureText(failure)}`);
    }
  });
}

/** Sends an event to the window's page. */
export function send<Name extends keyof Events>(
  page: WebContents,
  name: Name,
  ...[payload]: [Events[Name]] extends [undefined] ? [] : [payload: Events[Name]]
): void {
  if (!page.isDestroyed()) page.send(name, payload);
}

function accept<Payload>(name: string, event: IpcMainEvent, schema: ZodType<Payload>, payload: unknown): Payload {
  refuseStrangers(name, event);
  return dataOf(name, schema.safeParse(payload));
}

/** Only the application's own page is answered. */
function refuseStrangers(name: string, { senderFrame: frame }: IpcMainEvent | IpcMainInvokeEvent): void {
  if (!frame || frame.parent || !frame.url.startsWith(`${PAGE_ORIGIN}/`)) {
    throw new Error(`请求 ${name} 不是来自应用窗口`);
  }
}

function dataOf<Payload>(name: string, checked: ZodSafeParseResult<Payload>): Payload {
  if (!checked.success) throw new Error(`请求 ${name} 的参数无效`);
  return checked.data;
}
