import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';
import { text } from 'node:stream/consumers';

/**
 * Takes the lock of a user-data folder. It is a name in the system's memory, so it goes with its holder however that
 * ends. When another instance holds it, that one is told; the answer is then the promise that it has been.
 * @param {string} folder
 * @param {(notice: { argv: string[], folder: string }) => void} receive takes the notices of later instances
 * @returns {'held' | Promise<void>}
 */
export function takeInstanceLock(folder, receive) {
  const name = `stand-in-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`;
  const address = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : `\0${name}`;
  const server = createServer(async (socket) => receive(JSON.parse(await text(socket))));
  server.on('error', () => {});
  // The name is taken, or found taken, before this call returns.
  server.listen(address).unref();
  if (server.listening) return 'held';
  return new Promise((resolve) => {
    const notice = JSON.stringify({ argv: process.argv, folder: process.cwd() });
    connect(address)
      .on('error', () => resolve())
      .on('close', () => resolve())
      .end(notice);
  });
}
