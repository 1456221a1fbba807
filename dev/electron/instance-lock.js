import { createHash } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { text } from 'node:stream/consumers';

/**
 * Takes the lock of a user-data folder. It goes with its holder however that ends: on Windows and Linux it is a name in the
 * system's memory. When another instance holds it, that one is told; the answer is then the promise that it has been.
 * @param {string} folder
 * @param {(notice: { argv: string[], folder: string }) => void} receive takes the notices of later instances
 * @returns {'held' | Promise<void>}
 */
export function takeInstanceLock(folder, receive) {
  const name = `stand-in-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`;
  const address = addressOf(name);
  const server = createServer(async (socket) => receive(JSON.parse(await text(socket))));
  server.on('error', () => {});
  // The name is taken, or found taken, before this call returns.
  server.listen(address).unref();
  if (server.listening) {
    if (!hasNames()) writeFileSync(holderOf(address), `${process.pid}`);
    return 'held';
  }
  return new Promise((resolve) => {
    const notice = JSON.stringify({ argv: process.argv, folder: process.cwd() });
    connect(address)
      .on('error', () => resolve())
      .on('close', () => resolve())
      .end(notice);
  });
}

/** Whether the system keeps such names in its memory. */
const hasNames = () => process.platform === 'win32' || process.platform === 'linux';

/** @param {string} address */
const holderOf = (address) => `${address}.pid`;

/** @param {string} name */
function addressOf(name) {
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  if (hasNames()) return `\0${name}`;
  // A longer path than this can be too long for a socket.
  const address = `/tmp/${name}`;
  if (!isHeld(address)) rmSync(address, { force: true });
  return address;
}

/** Whether whoever has left the file is still running. @param {string} address */
function isHeld(address) {
  try {
    return process.kill(Number(readFileSync(holderOf(address), 'utf8')), 0);
  } catch {
    return false;
  }
}
