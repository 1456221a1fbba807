import { lookup } from 'node:dns/promises';
import { EventEmitter } from 'node:events';
import { isIP } from 'node:net';
import { join } from 'node:path';
import { app } from './app.js';
import { Browser } from './browser.js';
import { roadThrough, useProxy, usesProxy } from './web.js';

/** Their names lead nowhere, by agreement. A name server can take seconds to say so. */
const RESERVED = /\.(?:example|invalid|test)$/;

/** What the windows of a session share: what their pages keep, and their way to the network. */
class Session extends EventEmitter {
  /** @param {Browser} browser */
  constructor(browser) {
    super();
    this.browser = browser;
  }

  cookies = {
    /** Chromium writes them every half minute and as it ends: this waits for an end that is under way. */
    flushStore: () => this.browser.written(),
  };

  setPermissionRequestHandler() {}
  /** @param {((page: null, permission: string) => boolean) | null} check */
  setPermissionCheckHandler(check) {
    this.browser.mayHave = (permission) => check?.(null, permission) ?? true;
  }
  flushStorageData() {}
}

/** The session of the application's own pages and of the main process's requests. */
class DefaultSession extends Session {
  constructor() {
    const folder = () => join(app.getPath('userData'), 'Chromium');
    super(new Browser({ folder, isOwn: true, switches: () => app.commandLine.switches }));
  }

  resolveProxy = async () => (usesProxy() ? 'PROXY' : 'DIRECT');
  /** @param {string} host */
  resolveHost = async (host) => {
    const isElsewhere = usesProxy() && isIP(host) === 0;
    if (isElsewhere || RESERVED.test(host)) throw new Error('net::ERR_NAME_NOT_RESOLVED');
    return { endpoints: await lookup(host, { all: true }) };
  };

  /** Only the first of several proxies is used. @param {Electron.ProxyConfig} config */
  async setProxy({ mode = 'fixed_servers', proxyRules = '', proxyBypassRules = '' }) {
    const [first = ''] = proxyRules.replace(/^\w+=/, '').split(/[,;]/);
    if (mode !== 'fixed_servers' || first === '' || first === 'direct://') await useProxy();
    else
      await useProxy(
        (first.includes('://') ? first : `http://${first}`).replace(/^socks4?:/, 'socks5:'),
        proxyBypassRules,
      );
  }
}

/** Pages from elsewhere, which share nothing with the application's own. */
class Partition extends Session {
  /** @type {string[]} */
  #proxy = [];
  /** For requests of the main process. @type {import('undici').Dispatcher | undefined} */
  road;

  /** @param {string} name */
  constructor(name) {
    const [, kept] = /^persist:(.+)$/s.exec(name) ?? [];
    const folder = kept && (() => join(app.getPath('userData'), 'Partitions', encodeURIComponent(kept)));
    super(new Browser({ folder: folder || undefined, switches: () => [...sharedSwitches(), ...this.#proxy] }));
  }

  /** @param {Electron.ProxyConfig} config */
  async setProxy({ mode = 'fixed_servers', proxyRules = '', proxyBypassRules = '' }) {
    if (this.browser.isRunning) throw new Error('The stand-in gives a partition its proxy before it has a window');
    this.road = mode === 'fixed_servers' ? await roadThrough(proxyRules, proxyBypassRules) : undefined;
    if (mode === 'direct') this.#proxy = ['--no-proxy-server'];
    else if (mode === 'system') this.#proxy = [];
    else if (mode === 'fixed_servers')
      this.#proxy = [`--proxy-server=${proxyRules}`, `--proxy-bypass-list=${proxyBypassRules}`];
    else throw new Error(`The stand-in has no proxies by '${mode}'`);
  }
}

/** Each Chromium needs a port of its own for whoever debugs its pages. */
function sharedSwitches() {
  return app.commandLine.switches.map((each) => each.replace(/^(--remote-debugging-port)=.*/, '$1=0'));
}

const defaultSession = new DefaultSession();
/** @type {Map<string, Partition>} */
const partitions = new Map();

export const session = {
  get defaultSession() {
    app.refuseBeforeReady('session.defaultSession');
    return defaultSession;
  },

  /** @param {string} name */
  fromPartition(name) {
    app.refuseBeforeReady('session.fromPartition');
    if (name === '') return defaultSession;
    const partition = partitions.get(name) ?? new Partition(name);
    partitions.set(name, partition);
    return partition;
  },
};
