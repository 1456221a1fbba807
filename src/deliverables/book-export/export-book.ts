import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { request } from '../../desktop/seam';
import { askAppConfirm } from '../../shell/dialogs';
import { asDataURL } from '../../shell/workers/off-screen';
import { type ExportProgress, withProgress } from '../../storage/export/export-progress';
import { takeResults } from '../books/card/connected-items';
import { isLayoutNode } from '../books/card/layout-node';
import type { LayoutConfig } from '../books/config/layout-config';
import { layoutPageFile } from '../books/pages/draw-to-file';
import { type Book, takeBook } from '../books/plan/book';
import { type LayoutPage, layoutPageDimensions, layoutPagePlan } from '../books/plan/page-plan';
import { buildLayoutWebHTML } from './book-on-web';
import { printBook } from './print-book';
import { saveWebPage } from './save-web-page';

/** How many pixels are printed for each unit of a page: enough for the smallest letters. */
const SHARPNESS = 2;

/** How many more pages are drawn while one leaves. */
const AHEAD = 2;

/** How many pictures that cannot be read are named. */
const MOST_NAMED = 6;

/** The user has changed their mind. */
class Stopped extends Error {}

/**
 * Saves a book as PDF where the user wants it; answers the file's path, or null when they changed their mind. `layout` is the
 * book as an editor has it.
 */
export function exportLayoutPdf(node: CanvasNode | null, layout?: LayoutConfig): Promise<string | null> {
  return exportBook(node, layout, (book, progress) => {
    const { title, aspect } = book.layout;
    return printBook({ pages: drawnPages(book, progress), aspect, title: title.trim() || '室内设计方案' });
  });
}

/**
 * Saves a book where the user wants it as one page of the web, which opens in any browser; answers as `exportLayoutPdf`
 * does.
 */
export function exportLayoutWeb(node: CanvasNode | null, layout?: LayoutConfig): Promise<string | null> {
  return exportBook(node, layout, async (book, progress) => {
    const unread: string[] = [];
    const shown = [...book.furnishing.values()].flatMap(({ product, crop }) => [product, crop].filter(Boolean));
    const all = book.pictures.size + shown.length;
    let count = 0;
    const next = () => {
      count += 1;
      goOn(progress, `正在读取第 ${count}/${all} 张图片`);
    };
    return saveWebPage(book.layout.title.trim() || '室内设计方案', async (sendAhead) => {
      const html = await buildLayoutWebHTML(book, { unread, next, sendAhead });
      await askAboutUnread(unread);
      return html;
    });
  });
}

/** Saves the page of a book that its editor shows as a picture, in the same way. */
export async function exportLayoutPage(shown: Book, page: number): Promise<string | null> {
  const [book, plan] = [forClients(shown), layoutPagePlan(shown.layout, shown.softs)];
  const place = plan.filter(isPrinted).indexOf(plan[page] as LayoutPage);
  if (place < 0) throw new Error('这一页还没有内容，没有可导出的');
  return working(async (progress) => {
    const { file, unread } = await drawnPage(book, place, 'image/png');
    await askAboutUnread(unread);
    const picture = await asDataURL(file);
    goOn(progress, '正在保存图片');
    return request('export:png', picture);
  });
}

async function exportBook(
  node: CanvasNode | null,
  layout: LayoutConfig | undefined,
  run: (book: Book, progress: ExportProgress) => Promise<string | null>,
): Promise<string | null> {
  if (!isLayoutNode(node)) throw new Error('请先创建或选中一个版式输出节点');
  if (!layout) takeResults(node);
  const book = forClients(takeBook(node, layout));
  if (!layoutPagePlan(book.layout, book.softs).some(isPrinted)) throw new Error('请先连接效果图或软装清单');
  return working((progress) => run(book, progress));
}

/** What a list without pieces says is for the user. */
function forClients(book: Book): Book {
  return { ...book, softs: book.softs.filter(({ items }) => items.length > 0) };
}

function isPrinted({ items }: LayoutPage): boolean {
  return items.length > 0;
}

/** Shows that something is done, and lets the user stop it. */
async function working(run: (progress: ExportProgress) => Promise<string | null>): Promise<string | null> {
  try {
    return await withProgress(run);
  } catch (failure) {
    if (failure instanceof Stopped) return null;
    throw failure;
  }
}

/** One page after the other. While one leaves, the next are drawn, whatever becomes of them. */
async function* drawnPages(book: Book, progress: ExportProgress): AsyncGenerator<Blob> {
  const count = layoutPagePlan(book.layout, book.softs).length;
  const coming: ReturnType<typeof drawnPage>[] = [];
  const unread: string[] = [];
  for (let page = 0; page < count; page += 1) {
    goOn(progress, `正在绘制第 ${page + 1}/${count} 页`);
    const now = coming.shift() ?? drawnPage(book, page);
    while (coming.length < AHEAD && page + coming.length + 1 < count) {
      const next = drawnPage(book, page + coming.length + 1);
      next.catch(() => {});
      coming.push(next);
    }
    const drawn = await now;
    unread.push(...drawn.unread);
    yield drawn.file;
  }
  await askAboutUnread(unread);
}

/** A page as it is printed. */
function drawnPage(book: Book, page: number, type?: 'image/png') {
  const { w, h } = layoutPageDimensions(book.layout.aspect);
  return layoutPageFile(book, page, { width: w * SHARPNESS, height: h * SHARPNESS, type });
}

function goOn(progress: ExportProgress, words: string): void {
  if (progress.isCancelled()) throw new Stopped();
  progress.say(words);
}

/** A client is not to find holes that the user has not heard of. */
async function askAboutUnread(names: readonly string[]): Promise<void> {
  const all = [...new Set(names)];
  if (all.length === 0) return;
  const named = all.slice(0, MOST_NAMED).map((name) => `「${name}」`);
  const message = `${named.join('、')}${all.length > MOST_NAMED ? ' 等' : ''}无法读取，导出后这些位置是空的。`;
  const goesOn = await askAppConfirm({ title: `有 ${all.length} 张图片无法读取`, message, confirmLabel: '仍然导出' });
  if (!goesOn) throw new Stopped();
}
