/**
 * Work that a service has taken on and hands out later.
 * @typedef {object} Task
 * @property {string} id
 * @property {number} questions how often somebody has to ask until it is done
 * @property {() => Promise<string>} make makes the picture; answers its address
 */

/** The tasks of all services, and the files that were brought for them. */
export class Tasks {
  /** How often the asker of a new task hears that it still runs. */
  patience = 1;
  /** @type {Map<string, Task>} */
  #tasks = new Map();
  /** @type {Map<string, Buffer>} */
  #files = new Map();

  /** @param {() => Promise<string>} make */
  begin(make) {
    const id = `task-${this.#tasks.size + 1}`;
    this.#tasks.set(id, { id, questions: this.patience, make });
    return id;
  }

  /** The result's address; null for a task that still runs, nothing for one that never was. @param {string} id */
  async ask(id) {
    const task = this.#tasks.get(id);
    if (!task) return undefined;
    return task.questions-- > 0 ? null : task.make();
  }

  /** @param {Buffer} bytes @param {string} [extension] */
  keep(bytes, extension = 'png') {
    const name = `file-${this.#files.size + 1}.${extension}`;
    this.#files.set(name, bytes);
    return name;
  }

  /** @param {string} name */
  file(name) {
    return this.#files.get(name.slice(name.lastIndexOf('/') + 1)) ?? null;
  }
}

/** @param {string} dataURL */
export const bytesOf = (dataURL) => Buffer.from(dataURL.slice(dataURL.indexOf(',') + 1), 'base64');
