/**
 * Runs in the page before its own scripts: gives the preload script Electron's `contextBridge` and `ipcRenderer`.
 * The page runs this from its source text, so the function uses nothing from outside itself.
 *
 * A message leaves through the browser's own binding, which tells the main process for certain which frame sent it.
 * For a synchronous request the page then holds its script with a synchronous call to the server that answers it.
 *
 * @param {{ binding: string, answers: string, holdsClose: boolean }} names
 * @param {{ pack: (value: unknown) => string, unpack: (text: string) => unknown }} carrier
 * @param {(require: (name: string) => unknown, module: object, exports: object) => void} runPreload
 */
export function pageScript({ binding, answers, holdsClose }, { pack, unpack }, runPreload) {
  const page = /** @type {Record<string, any>} */ (/** @type {unknown} */ (window));
  const post = page[binding];
  // Only the application's own pages stand under such names; a foreign page gets no way to the main process.
  if (!/^http:\/\/[^/:]+\.localhost$/.test(self.origin) || !post) return;

  /** @type {Map<string, Function[]>} */
  const listeners = new Map();
  /** @type {Map<string, { resolve: (value: unknown) => void, reject: (failure: Error) => void }>} */
  const waiting = new Map();
  /**
   * Which parts of the page move the window, by its styles, when there were so many sheets of them.
   * @type {{ sheets: number, regions: { region: string, selector: string }[] }}
   */
  let known = { sheets: 0, regions: [] };

  const ipcRenderer = {
    /** @param {string} channel @param {unknown[]} values */
    send: (channel, ...values) => transmit('send', crypto.randomUUID(), channel, values),
    /** @param {string} channel @param {unknown[]} values */
    sendSync(channel, ...values) {
      const id = crypto.randomUUID();
      transmit('sendSync', id, channel, values);
      const call = new XMLHttpRequest();
      call.open('GET', answers + id, false);
      call.send();
      return unpack(call.responseText);
    },
    /** @param {string} channel @param {unknown[]} values */
    async invoke(channel, ...values) {
      const id = crypto.randomUUID();
      const answer = new Promise((resolve, reject) => waiting.set(id, { resolve, reject }));
      transmit('invoke', id, channel, values);
      return answer;
    },
    /** @param {string} channel @param {Function} listener */
    on(channel, listener) {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
      return ipcRenderer;
    },
    /** @param {string} channel @param {Function} listener */
    once(channel, listener) {
      const run = (/** @type {unknown[]} */ ...values) => {
        ipcRenderer.off(channel, run);
        listener(...values);
      };
      return ipcRenderer.on(channel, run);
    },
    /** @param {string} channel @param {Function} listener */
    off(channel, listener) {
      listeners.set(
        channel,
        (listeners.get(channel) ?? []).filter((other) => other !== listener),
      );
      return ipcRenderer;
    },
    /** @param {string} channel @param {Function} listener */
    removeListener: (channel, listener) => ipcRenderer.off(channel, listener),
    /** @param {string} [channel] */
    removeAllListeners(channel) {
      if (channel === undefined) listeners.clear();
      else listeners.delete(channel);
      return ipcRenderer;
    },
  };

  const contextBridge = {
    /** @param {string} key @param {unknown} api */
    exposeInMainWorld: (key, api) => Object.defineProperty(window, key, { value: frozenCopy(api), enumerable: true }),
  };

  const receivers = {
    /** @param {string} id @param {string} text */
    answer: (id, text) => take(id)?.resolve(unpack(text)),
    /** @param {string} id @param {string} message */
    failure: (id, message) => take(id)?.reject(new Error(message)),
    /** @param {string} channel @param {string} text */
    event(channel, text) {
      const values = /** @type {unknown[]} */ (unpack(text));
      for (const listener of listeners.get(channel) ?? []) listener({ sender: ipcRenderer }, ...values);
    },
  };
  Object.defineProperty(window, binding, { value: receivers, writable: false, configurable: false });

  if (window !== window.top) {
    // Electron gives a sub-frame no preload script. This lets a test see that the application refuses such a frame.
    Object.defineProperty(window, 'ipcRenderer', { value: ipcRenderer });
    return;
  }
  if (holdsClose) {
    // The window's own close button then leads to a question that the main process answers.
    addEventListener('beforeunload', (event) => event.preventDefault());
    // A reload by the browser's shortcut would look the same, and Electron has none.
    addEventListener('keydown', (event) => {
      if (event.key === 'F5' || (event.ctrlKey && event.key.toLowerCase() === 'r')) event.preventDefault();
    });
  }
  keepWindowMovesFromPage();
  addEventListener('resize', () => post('resize\n\n\n'));
  const module = { exports: {} };
  runPreload(
    (name) => {
      if (name === 'electron') return { contextBridge, ipcRenderer };
      throw new Error(`module not found: ${name}`);
    },
    module,
    module.exports,
  );

  /** Electron's window is moved by some parts of the page, which hears nothing of what is pressed there. */
  function keepWindowMovesFromPage() {
    let isMove = false;
    addEventListener('load', regionRules);
    addEventListener('pointerdown', (press) => (isMove = movesWindow(press)), { capture: true });
    for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click', 'dblclick', 'contextmenu']) {
      const keep = (/** @type {Event} */ event) => {
        if (!isMove) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      };
      addEventListener(type, keep, { capture: true });
    }
  }

  /** Of the parts that lie there, the last one in the document says it, whatever is seen before the others. */
  /** @param {PointerEvent} press */
  function movesWindow({ clientX: x, clientY: y }) {
    const rules = regionRules();
    const selectorsOf = (/** @type {string[]} */ ...regions) =>
      rules.flatMap(({ region, selector }) => (regions.includes(region) ? selector : []));
    const partsThere = (/** @type {string} */ selector) =>
      [...document.querySelectorAll(selector)].filter((part) => {
        const { left, top, right, bottom } = part.getBoundingClientRect();
        return x >= left && x < right && y >= top && y < bottom;
      });
    // Thousands of parts can say that they do not move it, and few that they do.
    if (!selectorsOf('drag').some((selector) => partsThere(selector).length)) return false;
    const last = partsThere(selectorsOf('drag', 'no-drag').join()).at(-1);
    return !!last && getComputedStyle(last).getPropertyValue('app-region') === 'drag';
  }

  /** A press would wait for thousands of rules to be read. */
  function regionRules() {
    const { length } = document.styleSheets;
    if (length !== known.sheets) {
      const rules = [...document.styleSheets].flatMap((sheet) => [...sheet.cssRules]);
      const regions = rules.flatMap((rule) => {
        const region = rule instanceof CSSStyleRule && rule.style.getPropertyValue('app-region');
        return region ? { region, selector: rule.selectorText } : [];
      });
      known = { sheets: length, regions };
    }
    return known.regions;
  }

  /** @param {string} kind @param {string} id @param {string} channel @param {unknown[]} values */
  function transmit(kind, id, channel, values) {
    post(`${kind}\n${id}\n${channel}\n${pack(values)}`);
  }

  /** @param {string} id */
  function take(id) {
    const caller = waiting.get(id);
    waiting.delete(id);
    return caller;
  }

  /** @param {unknown} value @returns {unknown} */
  function frozenCopy(value) {
    if (typeof value !== 'object' || value === null) return value;
    if (Array.isArray(value)) return Object.freeze(value.map(frozenCopy));
    return Object.freeze(Object.fromEntries(Object.entries(value).map(([key, part]) => [key, frozenCopy(part)])));
  }
}
