import { lookup } from 'node:dns/promises';
import { app } from './app.js';
import { useProxy, usesProxy } from './web.js';

const defaultSession = {
  setPermissionRequestHandler() {},
  setPermissionCheckHandler() {},
  flushStorageData() {},

  resolveProxy: async () => (usesProxy() ? 'PROXY' : 'DIRECT'),
  /** @param {string} host */
  resolveHost: async (host) => ({ endpoints: await lookup(host, { all: true }) }),

  /** Only the first of several proxies is used. @param {Electron.ProxyConfig} config */
  async setProxy({ mode = 'fixed_servers', proxyRules = '', proxyBypassRules = '' }) {
    const [first = ''] = proxyRules.replace(/^\w+=/, '').split(/[,;]/);
    if (mode !== 'fixed_servers' || first === '' || first === 'direct://') await useProxy();
    else
      await useProxy(
        (first.includes('://') ? first : `http://${first}`).replace(/^socks4?:/, 'socks5:'),
        proxyBypassRules,
      );
  },
};

export const session = {
  get defaultSession() {
    app.refuseBeforeReady('session.defaultSession');
    return defaultSession;
  },
};
