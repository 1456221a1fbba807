import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { BrowserWindow } from 'electron';
import { failureText } from '../../../contract/plain';
import { chooseFile, fileNameFor, writeChosenFile } from './chosen-file';

/** The paper that a book is printed on, in millimetres, by its format. Any other format is 16:9. */
const PAPERS: Record<string, Paper> = {
  A4: { width: 210, height: 297 },
  '1:1': { width: 254, height: 254 },
};
const WIDE_PAPER: Paper = { width: 338.667, height: 190.5 };
const MM_PER_INCH = 25.4;

interface Paper {
  width: number;
  height: number;
}

interface Book {
  /** What its pages were sent for. */
  book: string;
  aspect: string;
  title?: string;
}

/** The pages of the book that came last. One that was begun before will not be finished. */
let coming: { book: string; pictures: PdfPicture[] } = { book: '', pictures: [] };

/** Takes the next page of a book: its picture, as a data URL. */
export function takePage({ book, page }: { book: string; page: string }): undefined {
  if (coming.book !== book) coming = { book, pictures: [] };
  coming.pictures.push(...pagePicture(page));
}

/** Saves a book as PDF where the user wants it, one page for each picture, which fills it. */
export async function exportPDF({ book, aspect, title }: Book): Promise<string | null> {
  const pictures = coming.book === book ? coming.pictures : [];
  coming = { book: '', pictures: [] };
  if (pictures.length === 0) throw new Error('没有可导出的方案页');
  const name = fileNameFor(title, '室内设计方案');
  const path = await chooseFile('导出方案册 PDF', name, { type: 'PDF', extension: 'pdf' });
  if (path) await writeChosenFile(path, await printPictures(pictures, PAPERS[aspect] ?? WIDE_PAPER, name));
  return path;
}

interface PdfPicture {
  type: string;
  bytes: Buffer;
}

function pagePicture(page: string): PdfPicture[] {
  const [start = '', type = ''] = /^data:image\/(png|jpeg);base64,/i.exec(page) ?? [];
  return type ? [{ type, bytes: Buffer.from(page.slice(start.length), 'base64') }] : [];
}

/** The browser's own printing, from a document that lies on the disk only meanwhile: it is too long for an address. */
async function printPictures(pictures: PdfPicture[], paper: Paper, title: string): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'virda-pdf-'));
  try {
    const names = pictures.map(({ type }, place) => `${place + 1}.${type}`);
    await Promise.all(pictures.map(({ bytes }, place) => writeFile(join(folder, names[place] ?? ''), bytes)));
    const document = join(folder, 'book.html');
    await writeFile(document, bookPage(names, paper, title));
    return await printPage(pathToFileURL(document).href, paper);
  } finally {
    // A virus scanner may hold it, which takes nothing from the book.
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch((failure) =>
      console.warn(`[export] ${folder} stays: ${failureText(failure)}`),
    );
  }
}

async function printPage(address: string, { width, height }: Paper): Promise<Buffer> {
  const window = new BrowserWindow({
    show: false,
    webPreferences: { offscreen: true, sandbox: true, contextIsolation: true, nodeIntegration: false },
  });
  try {
    await window.loadURL(address);
    await window.webContents.executeJavaScript(
      'Promise.allSettled(Array.from(document.images, (image) => image.decode())).then(() => true)',
    );
    return await window.webContents.printToPDF({
      printBackground: true,
      preferCSSPageSize: true,
      pageSize: { width: width / MM_PER_INCH, height: height / MM_PER_INCH },
      margins: { top: 0, bottom: 0, left: 0, right: 0 },
    });
  } finally {
    window.destroy();
  }
}

function bookPage(pictures: string[], { width, height }: Paper, title: string): string {
  return `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>${title}</title>
<style>
  @page { size: ${width}mm ${height}mm; margin: 0 }
  html, body { margin: 0; background: #fff }
  div { width: ${width}mm; height: ${height}mm; overflow: hidden; break-after: page }
  div:last-child { break-after: auto }
  img { display: block; width: 100%; height: 100%; object-fit: fill }
</style>
${pictures.map((name) => `<div><img src="${name}" alt=""></div>`).join('\n')}
</html>
`;
}
