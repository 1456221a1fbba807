import { createHash } from 'node:crypto';
import { mkdir, open, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { failureText, isRecord } from '../../contract/plain';
import type { Delivery, DeliveryId } from '../../contract/services';
import { patiently } from '../../desktop/main/disk-troubles';
import { userDataPath } from '../../desktop/main/files';
import type { Answer } from './exchange';

/** The first line of a kept answer; its body follows. */
interface Note {
  id: DeliveryId;
  at: number;
  status: number;
  type: string;
}

/** Longer than any first line. */
const NOTE_BYTES = 4096;

const UNFINISHED = '.tmp';

const underWay = new Map<DeliveryId, { at: number; over: Promise<unknown> }>();

/** Gets an answer, and keeps it until the window says that it is stored. */
export async function deliver(id: DeliveryId | undefined, get: () => Promise<Answer>): Promise<Answer> {
  if (!id) return get();
  const answering = get().then((answer) => keep(id, answer));
  const entry = { at: Date.now(), over: answering.catch(() => {}) };
  underWay.set(id, entry);
  try {
    return await answering;
  } finally {
    if (underWay.get(id) === entry) underWay.delete(id);
  }
}

export async function listDeliveries(): Promise<Delivery[]> {
  const waiting = [...underWay].map(([id, { at }]) => ({ id, at, isUnderWay: true }));
  const names = await readdir(folder()).catch(() => []);
  const notes = await Promise.all(names.filter((name) => !name.endsWith(UNFINISHED)).map(readNote));
  const kept = notes.flatMap((note) =>
    note && !underWay.has(note.id) ? { id: note.id, at: note.at, isUnderWay: false } : [],
  );
  return [...kept, ...waiting].sort((one, other) => one.at - other.at);
}

/** What is kept under the id; null when there is nothing. */
export async function readDelivery(id: DeliveryId): Promise<Answer | null> {
  await underWay.get(id)?.over;
  try {
    const content = await readFile(pathOf(id));
    const end = content.indexOf('\n');
    const { status, type }: Note = JSON.parse(content.toString('utf8', 0, end));
    return { status, type, body: content.subarray(end + 1) };
  } catch {
    return null;
  }
}

export async function dropDelivery(id: DeliveryId): Promise<undefined> {
  await patiently(() => rm(pathOf(id), { force: true }));
}

/** A refusal is worth nothing. What cannot be kept still reaches the window. */
async function keep(id: DeliveryId, answer: Answer): Promise<Answer> {
  const { status, type, body } = answer;
  if (status >= 300) return answer;
  try {
    const path = pathOf(id);
    const note: Note = { id, at: Date.now(), status, type };
    await mkdir(folder(), { recursive: true });
    // It has to outlive this process, not the whole computer: nothing waits for the disk itself.
    await writeFile(path + UNFINISHED, Buffer.concat([Buffer.from(`${JSON.stringify(note)}\n`), body]));
    await patiently(() => rename(path + UNFINISHED, path));
  } catch (failure) {
    console.warn('[deliveries] an answer is not kept', failureText(failure));
  }
  return answer;
}

async function readNote(name: string): Promise<Note | null> {
  const file = await open(join(folder(), name)).catch(() => null);
  try {
    const { buffer, bytesRead } = (await file?.read(Buffer.alloc(NOTE_BYTES), 0, NOTE_BYTES)) ?? {};
    const [line = ''] = buffer?.toString('utf8', 0, bytesRead).split('\n', 1) ?? [];
    const note: unknown = JSON.parse(line);
    return isRecord(note) && typeof note.id === 'string' ? (note as unknown as Note) : null;
  } catch {
    return null;
  } finally {
    await file?.close();
  }
}

function folder(): string {
  return userDataPath('deliveries');
}

/** An id can be any text, a file's name cannot. */
function pathOf(id: DeliveryId): string {
  return join(folder(), createHash('sha256').update(id).digest('hex').slice(0, 32));
}
