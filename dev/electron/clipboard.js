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
  /** @param {ClipboardItem[]} items */
  async write(items) {
    const page = BrowserWindow.getAllWindows().find((window) => window.isVisible())?.webContents;
    for (const item of items) {
      const forms = await Promise.all(item.types.map(async (type) => inPage(type, await item.getType(type))));
      await page?.executeJavaScript(`navigator.clipboard.write([new ClipboardItem({ ${forms} })])`);
    }
  },
};

/** One form as the page's own script says it. @param {string} type @param {Blob} blob */
async function inPage(type, blob) {
  const bytes = Buffer.from(await blob.arrayBuffer()).toString('base64');
  return `'${type}': new Blob([Uint8Array.from(atob('${bytes}'), (byte) => byte.charCodeAt(0))], { type: '${type}' })`;
}
