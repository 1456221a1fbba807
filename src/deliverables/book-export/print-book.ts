import { request } from '../../desktop/seam';

interface PrintedBook {
  /** A picture of each page, best as a JPEG. They can be drawn as they are asked for. */
  pages: Iterable<Blob> | AsyncIterable<Blob>;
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
    for await (const page of pages) await send(book, page);
  } catch (failure) {
    await request('export:dropPDF');
    throw failure;
  }
  return request('export:pdf', { book, ...paper });
}

/** As a text in a request, each page would hold the window up. */
async function send(book: string, page: Blob): Promise<void> {
  const answer = await fetch(`book-pages/${book}`, { method: 'POST', body: page });
  if (!answer.ok) throw new Error('方案页写入失败');
}
