import { randomUUID } from 'node:crypto';
import { rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserWindow, session } from 'electron';
import type { Outcome } from '../../contract/outcome';
import { failureText } from '../../contract/plain';
import type { ProductMeta } from '../../contract/products';
import settings from '../../contract/service-settings.json';
import { hostOf, isNearHost } from '../../shell/main/network/nearby';
import { openSideWindow } from '../../shell/main/side-window';
import { taobaoProductFromWindow } from './open-product';
import { offerPicture } from './picture-search';

/** Keeps the login from one search to the next, and across runs. */
export const TAOBAO_PARTITION = 'persist:virda-taobao-search';
/** How long the application waits for the login to be written before it ends. */
export const TAOBAO_QUIT_FLUSH_TIMEOUT_MS = 1500;

interface Search {
  /** What is looked for, as a data URL. */
  dataURL: string;
  keyword?: string;
}

interface Waiting {
  /** Closes the window. */
  signal: AbortSignal;
  /** The window is open. */
  report(news: 'opened'): void;
}

/** Has the user look for a picture's product on the marketplace, in a window of its own; answers the one that they open there. */
export async function searchMarketplace(
  { dataURL, keyword = '' }: Search,
  waiting: Waiting,
): Promise<Outcome<{ product: ProductMeta }>> {
  const [head, type] = /^data:image\/(png|jpe?g|webp);base64,(?=.)/i.exec(dataURL) ?? [];
  if (!head || !type) return { ok: false, msg: '缺少可上传的软装裁图' };
  const extension = type.toLowerCase().replace('jpeg', 'jpg');
  const picture = join(tmpdir(), `virda-taobao-${randomUUID()}.${extension}`);
  try {
    // It shows a client's room: nobody else on this computer reads it.
    await writeFile(picture, Buffer.from(dataURL.slice(head.length), 'base64'), { flag: 'wx', mode: 0o600 });
  } catch (failure) {
    return { ok: false, msg: `无法准备上传图片：${failureText(failure)}` };
  }
  try {
    const product = await chosenProduct(picture, keyword, waiting);
    return product ? { ok: true, product } : { ok: false, msg: '已关闭淘宝搜索窗口' };
  } finally {
    await rm(picture, { force: true }).catch(() => {});
  }
}

/** Whether an address is that of a product on the marketplace. */
function isTaobaoProductUrl(url: string): boolean {
  const [, host = ''] = /^https?:\/\/([^/]*)\//i.exec(url) ?? [];
  return settings.marketplace.items.includes(host.toLowerCase());
}

/** Settles when the marketplace's login is on the disk, or has had its time. */
export async function flushTaobaoLogin(): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, TAOBAO_QUIT_FLUSH_TIMEOUT_MS);
  });
  const written = async () => session.fromPartition(TAOBAO_PARTITION).cookies.flushStore();
  await Promise.race([written().catch(() => {}), late]);
  clearTimeout(timer);
}

/** Null when the window is closed without one. */
function chosenProduct(picture: string, keyword: string, { signal, report }: Waiting): Promise<ProductMeta | null> {
  return new Promise((resolve) => {
    let isChosen = false;
    const choose = async (address: string, window: BrowserWindow) => {
      if (isChosen || !isTaobaoProductUrl(address)) return;
      isChosen = true;
      resolve(await taobaoProductFromWindow(window, address));
      if (!search.isDestroyed()) search.close();
    };
    const search = openSideWindow({
      title: '淘宝以图搜图 · 选中商品后自动回填',
      width: 1280,
      height: 900,
      partition: TAOBAO_PARTITION,
      arrived: choose,
      mayGo: leadsOut,
      mayOpen(address, from) {
        // Whoever closes the window early ends the loading.
        if (isTaobaoProductUrl(address)) from.loadURL(address).catch(() => {});
        return !isTaobaoProductUrl(address) && leadsOut(address);
      },
    });
    const close = () => search.close();
    signal.addEventListener('abort', close);
    search.once('closed', () => {
      signal.removeEventListener('abort', close);
      flushTaobaoLogin();
      if (!isChosen) resolve(null);
    });
    offerPicture(search, picture);
    // Without an answer the window stays, and says why.
    search.loadURL(`${settings.marketplace.search}?q=${encodeURIComponent(keyword)}`).catch(() => {});
    report('opened');
    if (signal.aborted) close();
  });
}

/** Pages of shops have nothing to open on this computer, nor in its network. */
function leadsOut(address: string): boolean {
  if (address === 'about:blank') return true;
  return /^https?:/i.test(address) && URL.canParse(address) && !isNearHost(hostOf(new URL(address)));
}
