import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { countDiskWork } from '../../../desktop/main/disk-work';
import { type FileSteps, takeStep } from './file-steps';
import type { FileMessage, FileReply } from './file-thread';
import program from './file-thread?modulePath';

/** A single step that takes more milliseconds is long. */
const LATE = 1000;

const rested: Worker[] = [];

/** So that the first project need not wait for a thread. */
export function prepareFileThread(): void {
  rested.push(startThread());
}

/**
 * Takes a step in a thread that has nothing else to do. A drive that does not answer keeps its thread, and the next
 * project gets another one: whatever else waits for files, it never keeps a project from being saved.
 */
export async function inFileThread<Name extends keyof FileSteps>(
  name: Name,
  ...values: Parameters<FileSteps[Name]>
): Promise<ReturnType<FileSteps[Name]>> {
  const reply = await ask({ name, values }).catch((failure) => {
    console.warn('[files] there is no thread; the application waits for the disk', failure);
    return { answer: takeStep(name, values) };
  });
  if ('failure' in reply) throw Object.assign(new Error(reply.failure.message), reply.failure);
  return reply.answer as ReturnType<FileSteps[Name]>;
}

async function ask(message: FileMessage): Promise<FileReply> {
  const thread = rested.pop() ?? startThread();
  // Should this drive not answer, the next thread is ready before it is needed: its start reads files, too.
  const spare = setTimeout(() => rested.length === 0 && rested.push(startThread()), LATE);
  // It holds the process only while it works.
  thread.ref();
  thread.postMessage(message);
  const [reply] = await countDiskWork(once(thread, 'message')).finally(() => clearTimeout(spare));
  thread.unref();
  // It waits for the next step: on Windows, the application ends with a thread that is terminated.
  rested.push(thread);
  return reply;
}

function startThread(): Worker {
  const thread = new Worker(program);
  thread.unref();
  thread.on('error', () => {
    if (rested.includes(thread)) rested.splice(rested.indexOf(thread), 1);
  });
  return thread;
}
