/** `process.parentPort` in a utility process: its channel to the main process. */
import { EventEmitter } from 'node:events';

const port = Object.assign(new EventEmitter(), {
  /** @param {any} message */
  postMessage: (message) => process.send?.(structuredClone(message)),
});
// What comes earlier waits.
port.once('newListener', () => process.on('message', (data) => port.emit('message', { data, ports: [] })));
Object.assign(process, { parentPort: port });
