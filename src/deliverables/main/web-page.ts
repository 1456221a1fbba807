import { type FileHandle, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PageRoute } from '../../desktop/main/page-protocol';
import { chooseFile, fileNameFor, writeChosenFiles } from '../../storage/main/export/chosen-file';
import { newTemporaryFolder, removeTemporaryFolder } from '../../storage/main/export/temporary-folder';
import { contentOf } from '../../storage/main/images/upload-route';

/** Shorter than this, a page holds nothing. */
const SHORTEST_PAGE = 200;

interface WebPage {
  /** Stands in the text, with a number behind it, where something is to be that has come before. */
  parts: string;
  html: string;
  title?: string;
}

/** The page whose parts came last. One that was begun before will not be finished. */
let coming: { parts: string; folder: string } | undefined;

/** Takes a part of a web page that is too large to be sent within its text: `<parts>/<number>`. */
export const webPartRoute: PageRoute = async ([parts = '', number = ''], request) => {
  if (request.method !== 'POST' || !parts || !/^\d+$/.test(number)) return new Response(null, { status: 404 });
  await takePart(parts, Number(number), await contentOf(request));
  return new Response(null, { status: 204 });
};

export async function takePart(parts: string, number: number, content: Buffer): Promise<void> {
  if (coming?.parts !== parts) {
    await dropWebPage();
    coming = { parts, folder: await newTemporaryFolder() };
  }
  await writeFile(join(coming.folder, `${number}`), content);
}

/** No more parts will come, and the page is not wanted. */
export async function dropWebPage(): Promise<undefined> {
  const dropped = coming;
  coming = undefined;
  if (dropped) await removeTemporaryFolder(dropped.folder);
}

/** Saves a page where the user wants it, with its parts in their places. They are read one after the other. */
export async function exportWebPage({ parts, html, title }: WebPage): Promise<string | null> {
  try {
    if (html.length < SHORTEST_PAGE) throw new Error('没有可导出的网页内容');
    const name = `${fileNameFor(title, '室内设计方案')}-网页版`;
    const path = await chooseFile('导出网页版方案', name, { type: '网页', extension: 'html' });
    if (path) await writeChosenFiles(path, [(file) => writePage(file, html, parts)]);
    return path;
  } finally {
    await dropWebPage();
  }
}

async function writePage(file: FileHandle, html: string, parts: string): Promise<void> {
  const [beginning = '', ...rest] = html.split(`${parts}/`);
  await file.writeFile(beginning);
  for (const piece of rest) {
    const [number = ''] = /^\d+/.exec(piece) ?? [];
    if (coming?.parts !== parts) throw new Error('网页的图片不完整，请重新导出');
    await file.writeFile(await readFile(join(coming.folder, number)));
    await file.writeFile(piece.slice(number.length));
  }
}
