import { once } from 'node:events';
import { createServer } from 'node:http';
import { compatibleRoutes } from './compatible.js';
import { dashscopeRoutes } from './dashscope.js';
import { refusedBy } from './documents.js';
import { Tasks } from './jobs.js';
import { MODELS } from './models.js';
import { drawRoom, redrawPhotograph } from './pictures.js';
import { replicateRoutes } from './replicate.js';
import { readRequest } from './request.js';
import { runninghubRoutes } from './runninghub.js';
import { shopAnswer } from './shops.js';
import { topazRoutes } from './topaz.js';
import { json, send } from './troubles.js';

export * from './troubles.js';

/** @typedef {import('./request.js').SeenRequest} SeenRequest */
/** @typedef {import('./troubles.js').Answer} Answer */
/** @typedef {(request: SeenRequest, services: Services) => Answer | Promise<Answer>} Run */
/** @typedef {[method: string, path: RegExp, run: Run]} Route */

/** @type {Route[]} */
const ROUTES = [...compatibleRoutes, ...runninghubRoutes, ...topazRoutes, ...dashscopeRoutes, ...replicateRoutes];

/**
 * The AI services on this machine: they speak as the real ones do, refuse what those refuse, answer real pictures, take any
 * key, and remember what they were asked.
 */
export class Services {
  /** What they were asked, the last one at the end. @type {SeenRequest[]} */
  requests = [];
  models = MODELS;
  /** What they say in a conversation. */
  words = 'OK';
  tasks = new Tasks();
  /** Whether the marketplace shows nothing to strangers. */
  asksWhoIsThere = false;
  /** How they answer what nothing else was said for. @type {import('./troubles.js').Trouble} */
  usual = send;
  /** @type {Array<{ path: RegExp, trouble: import('./troubles.js').Trouble }>} */
  #troubles = [];
  /** @type {Map<string, Buffer>} */
  #pictures = new Map();
  #drawn = 0;
  #server = createServer((incoming, response) => {
    this.#answer(incoming, response).catch((failure) => {
      console.error('[services]', failure);
      response.destroy();
    });
  });

  /** @param {number} [port] */
  async start(port = 0) {
    this.#server.listen(port, '127.0.0.1');
    await once(this.#server, 'listening');
    return this;
  }

  /** Answers for itself, and for every other server that is asked by `<address>/https://service.example/path`. */
  get address() {
    return `http://127.0.0.1:${/** @type {import('node:net').AddressInfo} */ (this.#server.address()).port}`;
  }

  /** The next request, or the next one below a path, gets this in place of a sound answer. */
  /** @param {import('./troubles.js').Trouble} trouble @param {RegExp} [path] */
  next(trouble, path = /^/) {
    this.#troubles.push({ path, trouble });
  }

  /** A picture that nobody has had before: the photograph in another light, or a room. */
  /** @param {{ width: number, height: number } | null} size @param {Buffer | null} [photograph] @returns {Promise<Buffer>} */
  draw(size, photograph) {
    const number = this.#drawn++;
    return photograph
      ? redrawPhotograph(number, photograph, size)
      : drawRoom(number, size ?? { width: 1024, height: 1024 });
  }

  /** Puts a picture on the web; answers its address, for whoever has asked this service. */
  /** @param {Buffer} picture @param {string} host */
  publish(picture, host) {
    const path = `/pictures/${this.#pictures.size + 1}.png`;
    this.#pictures.set(path, picture);
    return `${host === this.address ? host : host.replace('://', '://pictures.')}${path}`;
  }

  async stop() {
    this.#server.closeAllConnections();
    this.#server.close();
    await once(this.#server, 'close');
  }

  /** @param {import('node:http').IncomingMessage} incoming @param {import('node:http').ServerResponse} response */
  async #answer(incoming, response) {
    const request = await readRequest(incoming);
    this.requests.push(request);
    const place = this.#troubles.findIndex(({ path }) => path.test(request.path));
    const [{ trouble } = { trouble: this.usual }] = place < 0 ? [] : this.#troubles.splice(place, 1);
    await trouble({ request, response, answer: async () => this.#soundAnswer(request) });
  }

  /** @param {SeenRequest} request @returns {Promise<Answer>} */
  async #soundAnswer(request) {
    const picture = this.#pictures.get(request.path);
    if (picture) return { status: 200, type: 'image/png', body: picture };
    const page = await shopAnswer(request, this);
    if (page) return page;
    const [, , run] = ROUTES.find(([method, path]) => method === request.method && path.test(request.path)) ?? [];
    if (!run) return json({ error: { message: 'Not found' } }, 404);
    if (!request.key) return json({ error: { message: 'No key' } }, 401);
    return (await refusedBy(request)) ?? run(request, this);
  }
}

/** @param {number} [port] */
export const startServices = (port) => new Services().start(port);
