import { app } from './app.js';

/** @typedef {(request: Request) => Response | Promise<Response>} Handler */

/** @type {Map<string, Handler>} */
const handlers = new Map();

/** The schemes from which scripts may fetch. @type {string[]} */
let fetched = [];

/** @satisfies {Partial<Electron.Protocol>} */
export const protocol = {
  /** @param {Electron.CustomScheme[]} schemes */
  registerSchemesAsPrivileged(schemes) {
    if (app.isReady()) throw new Error('registerSchemesAsPrivileged should be called before app is ready');
    fetched = schemes.flatMap(({ scheme, privileges }) => (privileges?.supportFetchAPI ? scheme : []));
  },
  /** @param {string} scheme @param {Handler} answer */
  handle(scheme, answer) {
    app.refuseBeforeReady('protocol.handle');
    if (handlers.has(scheme)) throw new Error(`Failed to register protocol: ${scheme}`);
    handlers.set(scheme, answer);
  },
  /** @param {string} scheme */
  unhandle(scheme) {
    handlers.delete(scheme);
  },
  /** @param {string} scheme */
  isProtocolHandled: (scheme) => handlers.has(scheme),
};

/**
 * Chromium knows nothing of the application's own schemes, so `scheme://host/path` stands in it as
 * `http://host.scheme.localhost/path`: one origin for ever, which counts as secure.
 * @param {string} address
 */
export function inBrowser(address) {
  const [, scheme, host, rest] = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/i.exec(address) ?? [];
  return scheme && handlers.has(scheme) ? `http://${host}.${scheme}.localhost${rest || '/'}` : address;
}

/** @param {string} address */
export function inApplication(address) {
  return address.replace(/^http:\/\/([^/]*)\.([^./]+)\.localhost(?=[/?#]|$)/, '$2://$1');
}

/** The handler for an address of the application. @param {string} address */
export function handlerOf(address) {
  return handlers.get(schemeOf(address));
}

/** Whether scripts of a page may fetch what lies there. @param {string} address */
export function mayBeFetched(address) {
  return fetched.includes(schemeOf(address));
}

/** @param {string} address */
function schemeOf(address) {
  return address.slice(0, address.indexOf(':'));
}
