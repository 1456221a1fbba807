import { parentPort } from 'node:worker_threads';
import { readAnswer } from './read-answer';

parentPort?.on('message', (body: Uint8Array) => {
  const answer = readAnswer(Buffer.from(body.buffer, body.byteOffset, body.byteLength));
  // Large ones have memory of their own, which goes along without being copied.
  const own = answer.pictures.filter(({ bytes }) => bytes.byteLength === bytes.buffer.byteLength);
  parentPort?.postMessage(
    answer,
    own.map(({ bytes }) => bytes.buffer as ArrayBuffer),
  );
});
parentPort?.postMessage('ready');
