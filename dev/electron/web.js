/** @typedef {import('undici').Dispatcher} Dispatcher */

/** Chromium gives a server all the time it wants. */
const PATIENT = { headersTimeout: 0, bodyTimeout: 0 };

/** Failures by the names that Node.js has for them, and by Chromium's. */
const FAILURES = {
  EAI_AGAIN: 'NAME_NOT_RESOLVED',
  ECONNREFUSED: 'CONNECTION_REFUSED',
  ECONNRESET: 'CONNECTION_RESET',
  EHOSTUNREACH: 'ADDRESS_UNREACHABLE',
  ENETUNREACH: 'ADDRESS_UNREACHABLE',
  ENOTFOUND: 'NAME_NOT_RESOLVED',
  ETIMEDOUT: 'CONNECTION_TIMED_OUT',
  DEPTH_ZERO_SELF_SIGNED_CERT: 'CERT_AUTHORITY_INVALID',
  SELF_SIGNED_CERT_IN_CHAIN: 'CERT_AUTHORITY_INVALID',
  ERR_SSL_WRONG_VERSION_NUMBER: 'SSL_PROTOCOL_ERROR',
  // The proxy has refused the tunnel.
  UND_ERR_ABORTED: 'TUNNEL_CONNECTION_FAILED',
  UND_ERR_CONNECT_TIMEOUT: 'CONNECTION_TIMED_OUT',
  UND_ERR_SOCKET: 'CONNECTION_CLOSED',
};

/** @type {Dispatcher | undefined} */
let road;

let throughProxy = false;

/** Whether names are found elsewhere, not on this machine. */
export const usesProxy = () => throughProxy || Boolean(process.env.STAND_IN_WEB);

/** From now on requests go through this proxy, or directly. @param {string} [address] @param {string} [direct] */
export async function useProxy(address, direct = '') {
  const { Agent } = await import('undici');
  throughProxy = Boolean(address);
  road = address ? await roadThrough(address, direct) : new Agent(PATIENT);
}

/** The way through a proxy, past which go the names in the list, and this machine's own unless that says no. */
/** @param {string} address @param {string} direct @returns {Promise<Dispatcher>} */
export async function roadThrough(address, direct) {
  const { EnvHttpProxyAgent } = await import('undici');
  const noProxy = direct === '<-loopback>' ? '' : `${direct},localhost,127.0.0.1,[::1]`;
  return new EnvHttpProxyAgent({ ...PATIENT, httpProxy: address, httpsProxy: address, noProxy, proxyTunnel: false });
}

/**
 * Sends a request as Chromium would, and fails with its words. Where `STAND_IN_WEB` names a server of this machine, that
 * one answers for all others: it is asked for `/https://service.example/path`.
 * @param {string | Request} target @param {RequestInit} [options] @param {Dispatcher} [dispatcher] a way of its own
 * @returns {Promise<Response>}
 */
export async function ask(target, options, dispatcher) {
  if (!road) await useProxy();
  const { fetch } = await import('undici');
  const address = typeof target === 'string' ? standInFor(target) : target;
  try {
    return /** @type {any} */ (
      await fetch(/** @type {any} */ (address), /** @type {any} */ ({ ...options, dispatcher: dispatcher ?? road }))
    );
  } catch (failure) {
    throw inWordsOfChromium(failure);
  }
}

/** @param {unknown} failure @returns {unknown} */
export function inWordsOfChromium(failure) {
  if (!(failure instanceof TypeError)) return failure;
  return new Error(`net::ERR_${nameOf(failure) ?? 'FAILED'}`, { cause: failure });
}

/** The first reason with a name. @param {unknown} failure @returns {string | undefined} */
function nameOf(failure) {
  if (!(failure instanceof Error)) return undefined;
  const { code } = /** @type {{ code?: unknown }} */ (failure);
  return FAILURES[/** @type {keyof typeof FAILURES} */ (code)] ?? nameOf(failure.cause);
}

/** @param {string} address */
function standInFor(address) {
  return hasStandIn(address) ? `${process.env.STAND_IN_WEB}/${address}` : address;
}

/** Whether a server of this machine answers for that one. @param {string} address */
export function hasStandIn(address) {
  const { protocol, hostname } = new URL(address);
  const isHere = /(?:^|\.)localhost$|^127\.0\.0\.1$|^\[::1\]$/.test(hostname);
  return Boolean(process.env.STAND_IN_WEB) && !isHere && /^https?:$/.test(protocol);
}
