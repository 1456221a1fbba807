/*
 * Turns down a page under 200 characters, asks where to save it and writes it there; no chosen
 * path means no file, and a failed write is thrown.
 */
import { chooseFile, fileNameFor, writeChosenFile } from './chosen-file';

/** Shorter than this, a page holds nothing. */
const SHORTEST_PAGE = 200;

export async function exportWebPage({ html, title }: { html: string; title?: string }): Promise<string | null> {
  if (html.length < SHORTEST_PAGE) throw new Error('没有可导出的网页内容');
  const name = `${fileNameFor(title, '室内设计方案')}-网页版`;
  const path = await chooseFile('导出网页版方案', name, { type: '网页', extension: 'html' });
  if (path) await writeChosenFile(path, html);
  return path;
}
