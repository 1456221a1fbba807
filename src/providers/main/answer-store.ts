import { createHash, randomUUID } from 'node:crypto';
import { type FileHandle, mkdir, open, readdir, readFile, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { failureText, isRecord, parseJSON } from '../../contract/plain';
import type { Delivery, DeliveryId } from '../../contract/services';
import { isMissing, patiently } from '../../desktop/main/disk-troubles';
import { flushFolder, putInPlace, writeParts } from '../../desktop/main/durable-files';
import { userDataPath } from '../../desktop/main/files';
import { uninterrupted } from '../../shell/main/uninterrupted';
import type { Answer } from './exchange';
import { endsWhole } from './received-pictures';

/** The first line of a kept answer; its body follows. */
interface Head {
  id: DeliveryId;
  at: number;
  status: number;
  type: string;
}

/** Longer than any first line. */
const HEAD_BYTES = 4096;

const UNFINISHED = '.tmp';
/** What the window has noted of an answer lies beside it, and is there before it. */
const NOTE = '.note';
/** And, until a service is asked, a file that says so. It goes also on a full disk. */
const UNSENT = '.unsent';
/** So does a job that a service has taken on, until its answer is there. */
const JOB = '.job';
/** And each of the pictures that an answer names, behind a name made of its address. */
const PICTURE = '.picture-';

/** What is needed to follow a job on after a crash. */
export interface OrderedJob {
  /** The request that has begun it. */
  kind:
    | 'runninghub:generate'
    | 'runninghub:upscale'
    | 'runninghub:panorama-repair'
    | 'topaz302:upscale'
    | 'bailian:panorama-repair'
    | 'replicate:lama-repair';
  taskId: string;
  baseURL?: string;
  /** The address of the picture that was sent: the service may name it beside the result. */
  sent?: string;
}

const underWay = new Map<DeliveryId, { at: number; over: Promise<unknown> }>();

/** Gets an answer, and keeps it until the window says that it is stored. A job that has failed is forgotten, unless it `goesOn`. */
export async function keepAnswer(
  id: DeliveryId | undefined,
  get: () => Promise<Answer>,
  goesOn = (_failure: unknown) => false,
): Promise<Answer> {
  if (!id) return get();
  const answering = uninterrupted(get().then((answer) => keep(id, answer))).then(
    async (answer) => {
      await dropJob(id);
      return answer;
    },
    async (failure) => {
      if (!goesOn(failure)) await dropJob(id);
      throw failure;
    },
  );
  const entry = { at: Date.now(), over: answering.catch(() => {}) };
  underWay.set(id, entry);
  try {
    return await answering;
  } finally {
    if (underWay.get(id) === entry) underWay.delete(id);
  }
}

/**
 * One of several pictures that an answer names. It is kept beside the answer, and comes from there when it is asked for
 * again: services delete what they have made, some after a day.
 */
export async function deliverNamed(id: DeliveryId, url: string, get: () => Promise<Answer>): Promise<Answer> {
  const path = pathOf(id) + PICTURE + hashOf(url);
  const kept = await readAnswer(path).catch(() => null);
  return kept ?? uninterrupted(get().then((answer) => keep(id, answer, path)));
}

/** Fails when the note cannot be written. */
export async function noteDelivery({
  id,
  note,
  isUnsent,
}: Pick<Delivery, 'id' | 'note'> & { isUnsent?: boolean | undefined }): Promise<undefined> {
  await write(pathOf(id) + NOTE, [Buffer.from(JSON.stringify({ id, at: Date.now(), note }))]);
  if (isUnsent) await write(pathOf(id) + UNSENT, []);
}

/** A service is about to be asked: from now on, something may be paid for. */
export async function noteSent(id: DeliveryId): Promise<void> {
  try {
    await patiently(() => rm(pathOf(id) + UNSENT));
    await flushFolder(folder());
  } catch (failure) {
    if (!isMissing(failure)) console.warn('[deliveries] an order still counts as unsent', failureText(failure));
  }
}

export async function listDeliveries(): Promise<Delivery[]> {
  const names = (await readdir(folder()).catch(() => [])).filter((name) => !name.endsWith(UNFINISHED));
  const notes = names.filter((name) => name.endsWith(NOTE));
  const answers = names.filter(
    (name) => ![NOTE, UNSENT, JOB].some((end) => name.endsWith(end)) && !name.includes(PICTURE),
  );
  const known = new Map<DeliveryId, Delivery>();
  const add = (found: Pick<Delivery, 'id' | 'at'> & Partial<Delivery>) =>
    known.set(found.id, {
      note: '',
      isUnderWay: false,
      isKept: false,
      isAtService: names.includes(basename(pathOf(found.id)) + JOB),
      isUnsent: names.includes(basename(pathOf(found.id)) + UNSENT),
      ...known.get(found.id),
      ...found,
    });
  for (const note of await Promise.all(notes.map(readNote))) if (note) add(note);
  for (const head of await Promise.all(answers.map(readHead)))
    if (head) add({ id: head.id, at: head.at, isKept: true });
  for (const [id, { at }] of underWay) add({ id, at, isUnderWay: true });
  return [...known.values()].sort((one, other) => one.at - other.at);
}

/** What is kept under the id; null when there is nothing. Fails when it cannot be read now: it is still worth its price. */
export async function readDelivery(id: DeliveryId): Promise<Answer | null> {
  await underWay.get(id)?.over;
  return readAnswer(pathOf(id));
}

async function readAnswer(path: string): Promise<Answer | null> {
  const content = await readIfThere(path);
  const end = content?.indexOf('\n') ?? -1;
  const head = content && parsed<Head>(content.toString('utf8', 0, end));
  return head ? { status: head.status, type: head.type, body: content.subarray(end + 1) } : null;
}

/** Notes a job that is paid for from now on. */
export async function keepJob(id: DeliveryId, job: OrderedJob): Promise<void> {
  await write(pathOf(id) + JOB, [Buffer.from(JSON.stringify(job))]).catch((failure) =>
    console.warn('[deliveries] a job is not kept', failureText(failure)),
  );
}

/** The job that was under way under the id when the application ended; null when there was none. Fails as an answer does. */
export async function keptJob(id: DeliveryId): Promise<OrderedJob | null> {
  const content = await readIfThere(pathOf(id) + JOB);
  return content && (parseJSON(content.toString()) as OrderedJob | null);
}

/** What a job has made counts, whatever the disk does then. */
async function dropJob(id: DeliveryId): Promise<void> {
  await patiently(() => rm(pathOf(id) + JOB, { force: true })).catch((failure) =>
    console.warn('[deliveries] a job that is over is still on the disk', failureText(failure)),
  );
}

export async function dropDelivery(id: DeliveryId): Promise<undefined> {
  const name = basename(pathOf(id));
  await keeping;
  for (const path of unkept.keys()) if (path.startsWith(pathOf(id))) unkept.delete(path);
  const names = await readdir(folder()).catch((failure) => {
    if (isMissing(failure)) return [];
    throw failure;
  });
  for (const each of names) {
    if (each.startsWith(name)) await patiently(() => rm(join(folder(), each), { force: true }));
  }
}

/** Forgets an answer that had nothing in it, so that nobody takes it for that of the next request under its id. */
export async function forgetAnswer(id: DeliveryId): Promise<void> {
  await keeping;
  unkept.delete(pathOf(id));
  await patiently(() => rm(pathOf(id), { force: true })).catch((failure) =>
    console.warn('[deliveries] an empty answer is still on the disk', failureText(failure)),
  );
}

/**
 * A refusal is worth nothing, and half a picture less than the address at which the whole may lie later. What cannot be kept
 * still reaches the window.
 */
async function keep(id: DeliveryId, answer: Answer, path = pathOf(id)): Promise<Answer> {
  const { status, type, body } = answer;
  if (status >= 300 || !endsWhole(body)) return answer;
  const head: Head = { id, at: Date.now(), status, type };
  const content = [Buffer.from(`${JSON.stringify(head)}\n`), body];
  await keeping;
  unkept.delete(path);
  try {
    await write(path, content);
  } catch (failure) {
    console.warn('[deliveries] an answer is not kept', failureText(failure));
    // Whoever reads a large answer takes its memory away.
    unkept.set(
      path,
      content.map((part) => Buffer.from(part)),
    );
    keepLater();
  }
  return answer;
}

/** Answers for which the disk has had no room, by their files. There may be some before their project has any. */
const unkept = new Map<string, Buffer[]>();
const BETWEEN_TRIES = 10_000;
let willTry = false;
/** Whoever writes or removes an answer waits for it. */
let keeping = Promise.resolve();

function keepLater(): void {
  if (willTry) return;
  willTry = true;
  setTimeout(() => {
    willTry = false;
    keeping = keepAll();
  }, BETWEEN_TRIES).unref();
}

async function keepAll(): Promise<void> {
  for (const [path, content] of unkept) {
    await write(path, content).then(
      () => unkept.delete(path),
      () => {},
    );
  }
  if (unkept.size > 0) keepLater();
}

/** A job takes minutes, in which the power can fail as well. */
async function write(path: string, content: Buffer[]): Promise<void> {
  await mkdir(folder(), { recursive: true });
  // The same picture can be asked for twice at once.
  const by = randomUUID();
  const writeAll = async (file: FileHandle) => {
    for (const part of content) await file.writeFile(part);
  };
  await putInPlace(path, (unfinished) => writeParts(unfinished, writeAll), { by });
}

async function readNote(name: string): Promise<Pick<Delivery, 'id' | 'at' | 'note'> | null> {
  const text = await patiently(() => readFile(join(folder(), name), 'utf8')).catch(() => '');
  return parsed<Pick<Delivery, 'id' | 'at' | 'note'>>(text);
}

async function readHead(name: string): Promise<Head | null> {
  const file = await open(join(folder(), name)).catch(() => null);
  try {
    const { buffer, bytesRead } = (await file?.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES)) ?? {};
    const [line = ''] = buffer?.toString('utf8', 0, bytesRead).split('\n', 1) ?? [];
    return parsed<Head>(line);
  } finally {
    await file?.close();
  }
}

async function readIfThere(path: string): Promise<Buffer | null> {
  try {
    return await patiently(() => readFile(path));
  } catch (failure) {
    if (isMissing(failure)) return null;
    throw failure;
  }
}

/** Null for what is damaged. */
function parsed<Found extends { id: DeliveryId }>(text: string): Found | null {
  const found = parseJSON(text);
  return isRecord(found) && typeof found.id === 'string' ? (found as unknown as Found) : null;
}

function folder(): string {
  return userDataPath('deliveries');
}

/** An id can be any text, a file's name cannot. */
function pathOf(id: DeliveryId): string {
  return join(folder(), hashOf(id));
}

function hashOf(text: string): string {
  return createHash('sha256').update(text).digest('hex').slice(0, 32);
}
