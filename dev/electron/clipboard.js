import { randomUUID } from 'node:crypto';
import { BrowserWindow } from './browser-window.js';
import { ANSWERS, answerSync } from './page-server.js';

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

/** @type {Promise<unknown> | undefined} */
let clearing;

/** The system's clipboard, which the browser reaches from its page. */
export const clipboard = {
  async read() {
    await clearing;
    /** @type {string[][]} */
    const items = (await shownPage()?.executeJavaScript(`(${typesInPage})()`)) ?? [];
    return items.map((types, place) => ({
      types,
      /** @param {string} type */
      async getType(type) {
        const bytes = await shownPage()?.executeJavaScript(`(${readInPage})(${place}, ${JSON.stringify(type)})`);
        return new Blob([Buffer.from(bytes ?? '', 'base64')], { type });
      },
    }));
  },

  /** The browser names no form that only the system knows. @param {string} type */
  async has(type) {
    return (await clipboard.read()).some(({ types }) => types.includes(type));
  },

  clear() {
    clearing = shownPage()
      ?.executeJavaScript("navigator.clipboard.writeText('')")
      .catch(() => {});
  },

  /** @param {ClipboardItem[]} items */
  async write(items) {
    const page = shownPage();
    for (const item of items) {
      const forms = await Promise.all(item.types.map(async (type) => inPage(type, await item.getType(type))));
      await page?.executeJavaScript(`(async () => navigator.clipboard.write([new ClipboardItem({ ${forms} })]))()`);
    }
  },
};

function shownPage() {
  return BrowserWindow.getAllWindows().find((window) => window.isVisible())?.webContents;
}

/** Runs in the page, from its source text. */
async function typesInPage() {
  return (await navigator.clipboard.read()).map(({ types }) => types);
}

/** Runs in the page, from its source text. @param {number} place @param {string} type */
async function readInPage(place, type) {
  const form = await (await navigator.clipboard.read())[place]?.getType(type);
  return new Uint8Array((await form?.arrayBuffer()) ?? []).toBase64();
}

/** One form as the page's own script says it: its bytes are fetched there. @param {string} type @param {Blob} blob */
async function inPage(type, blob) {
  const id = randomUUID();
  answerSync(id, Buffer.from(await blob.arrayBuffer()));
  return `'${type}': new Blob([await (await fetch('${ANSWERS}${id}')).arrayBuffer()], { type: '${type}' })`;
}
