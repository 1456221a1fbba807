import { BrowserWindow } from './browser-window.js';

/**
 * Something for the clipboard, in one or more forms.
 * @implements {Pick<Electron.ClipboardItem, 'types'>}
 */
export class ClipboardItem {
  #forms;

  /** @param {Record<string, Blob>} forms */
  constructor(forms) {
    this.#forms = forms;
    this.types = Object.keys(forms);
  }

  /** @param {string} type */
  async getType(type) {
    const form = this.#forms[type];
    if (!form) throw new Error(`The clipboard item has no ${type}`);
    return form;
  }
}

/** The system's clipboard, which the browser reaches from its page. */
export const clipboard = {
  async read() {
    /** @type {Record<string, string>[]} */
    const items = (await shownPage()?.executeJavaScript(`(${readInPage})()`)) ?? [];
    return items.map((forms) => {
      const blobs = Object.entries(forms).map(([type, bytes]) => [
        type,
        new Blob([Buffer.from(bytes, 'base64')], { type }),
      ]);
      return new ClipboardItem(Object.fromEntries(blobs));
    });
  },

  /** The browser names no form that only the system knows. @param {string} type */
  async has(type) {
    return (await clipboard.read()).some(({ types }) => types.includes(type));
  },

  clear() {
    void shownPage()?.executeJavaScript("navigator.clipboard.writeText('')");
  },

  /** @param {ClipboardItem[]} items */
  async write(items) {
    const page = shownPage();
    for (const item of items) {
      const forms = await Promise.all(item.types.map(async (type) => inPage(type, await item.getType(type))));
      await page?.executeJavaScript(`navigator.clipboard.write([new ClipboardItem({ ${forms} })])`);
    }
  },
};

function shownPage() {
  return BrowserWindow.getAllWindows().find((window) => window.isVisible())?.webContents;
}

/** Runs in the page, from its source text. */
async function readInPage() {
  const items = await navigator.clipboard.read();
  return Promise.all(
    items.map(async (item) => {
      const forms = item.types.map(async (type) => {
        const bytes = new Uint8Array(await (await item.getType(type)).arrayBuffer());
        return [type, btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))];
      });
      return Object.fromEntries(await Promise.all(forms));
    }),
  );
}

/** One form as the page's own script says it. @param {string} type @param {Blob} blob */
async function inPage(type, blob) {
  const bytes = Buffer.from(await blob.arrayBuffer()).toString('base64');
  return `'${type}': new Blob([Uint8Array.from(atob('${bytes}'), (byte) => byte.charCodeAt(0))], { type: '${type}' })`;
}
