/** @typedef {(request: Request) => Response | Promise<Response>} Handler */

/** @type {Map<string, Handler>} */
const handlers = new Map();

/** @satisfies {Partial<Electron.Protocol>} */
export const protocol = {
  registerSchemesAsPrivileged() {},
  /** @param {string} scheme @param {Handler} answer */
  handle(scheme, answer) {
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
  return handlers.get(address.slice(0, address.indexOf(':')));
}
