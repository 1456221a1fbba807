import { parentPort } from 'node:worker_threads';
import { type FileSteps, takeStep } from './file-steps';

/** One step as it is sent. */
export interface FileMessage {
  name: keyof FileSteps;
  values: unknown[];
}

/** What has become of it. A failure comes as a record: an error would lose its code on the way. */
export type FileReply = { answer: unknown } | { failure: { message: string; code?: string } };

parentPort?.on('message', (message: FileMessage) => parentPort?.postMessage(reply(message)));

function reply({ name, values }: FileMessage): FileReply {
  try {
    return { answer: takeStep(name, values) };
  } catch (failure) {
    const { message, code } = failure as NodeJS.ErrnoException;
    return { failure: { message, code } };
  }
}
