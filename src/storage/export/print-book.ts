import { request } from '../../desktop/seam';

interface PrintedBook {
  /** A picture of each page, best as a JPEG's data URL. They can be drawn as they are asked for. */
  pages: Iterable<string> | AsyncIterable<string>;
  aspect: string;
  title?: string;
}

/**
 * Saves a book as PDF where the user wants it; answers the file's path, or null when the user cancelled. Each page leaves
 * by itself: one message with all of them can be more than the platform takes.
 */
export async function printBook({ pages, ...paper }: PrintedBook): Promise<string | null> {
  const book = crypto.randomUUID();
  try {
    for await (const page of pages) await request('export:pdfPage', { book, page });
  } catch (failure) {
    await request('export:dropPDF');
    throw failure;
  }
  return request('export:pdf', { book, ...paper });
}
