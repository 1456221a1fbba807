import { inBackground } from '../../../desktop/main/background';
import { readUnlinked } from '../../../desktop/main/links';
import type { PageRoute } from '../../../desktop/main/page-protocol';
import { FOR_GOOD, imageType } from '../file-names';
import { isProjectFolder } from '../projects/known-folders';
import { readThumbMeta } from './thumb-meta';
import { thumbsPath } from './thumbnail-files';
import { buildThumbIndex } from './thumbnail-index';
import { fitsTier, wouldBlur } from './thumbnail-picture';

/** The picture of a thumbnail; its metadata is not for the page. */
const PICTURE = /^[0-9a-f]{20}-(32|256|512|768|1024)\.(png|jpe?g|webp|gif|avif)$/;

/**
 * Serves the thumbnails of project folders to the page: `<folder>/<file>`, and nothing else of the disk. The file
 * `index.json` is the list of them.
 */
export const thumbnailRoute: PageRoute = async ([projectPath = '', file = '', ...more]) => {
  const notFound = new Response(null, { status: 404 });
  if (more.length > 0 || !(await isProjectFolder(projectPath))) return notFound;
  if (file === 'index.json') return Response.json(await buildThumbIndex(projectPath));
  const tier = PICTURE.exec(file)?.[1];
  if (!tier) return notFound;
  const bytes = await inBackground(projectPath, async () => {
    const bytes = await readUnlinked(await thumbsPath(projectPath, file));
    if (!fitsTier(bytes, Number(tier))) return null;
    return tier === '1024' && (await isSpoilt(projectPath, file, bytes)) ? null : bytes;
  });
  if (!bytes) return notFound;
  // The name says which picture it was made from, in which state.
  const headers = { 'content-type': imageType(file), 'x-content-type-options': 'nosniff', 'cache-control': FOR_GOOD };
  return new Response(bytes, { headers });
};

/** Earlier versions stored smaller thumbnails under the largest tier. Refused, they are made anew. */
async function isSpoilt(projectPath: string, file: string, bytes: Buffer): Promise<boolean> {
  if (!wouldBlur(bytes, { width: 0, height: 0 })) return false;
  const meta = await readThumbMeta(await thumbsPath(projectPath, file.replace(/\.\w+$/, '.meta.json')));
  return !meta || wouldBlur(bytes, meta);
}
