/** Fetches through the proxy that is set. @type {typeof globalThis.fetch | null} */
let throughProxy = null;

export const session = {
  defaultSession: {
    setPermissionRequestHandler() {},
    setPermissionCheckHandler() {},

    /** Only the first of several proxies is used. @param {Electron.ProxyConfig} config */
    async setProxy({ mode = 'fixed_servers', proxyRules = '', proxyBypassRules = '' }) {
      const [first = ''] = proxyRules.replace(/^\w+=/, '').split(/[,;]/);
      if (mode !== 'fixed_servers' || first === '' || first === 'direct://') {
        throughProxy = null;
        return;
      }
      const { EnvHttpProxyAgent, fetch } = await import('undici');
      const address = (first.includes('://') ? first : `http://${first}`).replace(/^socks4?:/, 'socks5:');
      const noProxy = `${proxyBypassRules},localhost,127.0.0.1,[::1]`;
      const dispatcher = new EnvHttpProxyAgent({
        httpProxy: address,
        httpsProxy: address,
        noProxy,
        proxyTunnel: false,
      });
      throughProxy = /** @type {any} */ (
        (/** @type {any} */ target, /** @type {any} */ options) => fetch(target, { ...options, dispatcher })
      );
    },
  },
};

export const net = {
  /** @type {typeof globalThis.fetch} */
  fetch: (...request) => (throughProxy ?? globalThis.fetch)(...request),
};
