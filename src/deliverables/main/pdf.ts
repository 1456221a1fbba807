import type { PageRoute } from '../../desktop/main/page-protocol';
import { jpegOf } from '../../storage/main/decoding/decoder';
import { chooseFile, copyToChosenFile, fileNameFor } from '../../storage/main/export/chosen-file';
import { contentOf } from '../../storage/main/images/upload-route';
import { beginPDF, type PDFFile } from './pdf-file';

/** The paper that a book is printed on, in millimetres, by its format. Any other format is 16:9. */
const PAPERS: Record<string, Paper> = {
  A4: { width: 210, height: 297 },
  '1:1': { width: 254, height: 254 },
};
const WIDE_PAPER: Paper = { width: 338.667, height: 190.5 };
const POINTS_PER_MM = 72 / 25.4;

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

/** The book that came last. One that was begun before will not be finished. */
let coming: { book: string; file: PDFFile } | undefined;

/** Takes the next page of a book: `<book>`. */
export const bookPageRoute: PageRoute = async ([book = ''], request) => {
  if (request.method !== 'POST' || !book) return new Response(null, { status: 404 });
  await takePage(book, request.headers.get('content-type'), await contentOf(request));
  return new Response(null, { status: 204 });
};

/** What is no picture of a page is left out. */
export async function takePage(book: string, type: string | null, picture: Buffer): Promise<void> {
  const jpeg = type === 'image/png' ? await jpegOf(picture) : type === 'image/jpeg' && picture;
  if (!jpeg) return;
  if (coming?.book !== book) {
    await dropBook();
    coming = { book, file: await beginPDF() };
  }
  await coming.file.add(jpeg);
}

/** No more pages will come, and the book is not wanted. */
export async function dropBook(): Promise<undefined> {
  const dropped = coming;
  coming = undefined;
  await dropped?.file.remove();
}

/** Saves a book as PDF where the user wants it, one page for each picture, which fills it. */
export async function exportPDF({ book, aspect, title }: Book): Promise<string | null> {
  if (coming?.book !== book) throw new Error('没有可导出的方案页');
  const { file } = coming;
  try {
    const name = fileNameFor(title, '室内设计方案');
    const path = await chooseFile('导出方案册 PDF', name, { type: 'PDF', extension: 'pdf' });
    if (!path) return null;
    const { width, height } = PAPERS[aspect] ?? WIDE_PAPER;
    await file.end({ width: width * POINTS_PER_MM, height: height * POINTS_PER_MM }, title?.trim() || name);
    await copyToChosenFile(path, file.path);
    return path;
  } finally {
    await dropBook();
  }
}
