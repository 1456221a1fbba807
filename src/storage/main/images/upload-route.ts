import type { PageRoute } from '../../../desktop/main/page-protocol';
import { isProjectFolder } from '../projects/known-folders';
import { inHand, writeImageFile } from './new-images';

/**
 * Takes a picture file that the user has dropped or pasted and stores it in a project: `<folder>`. As a text in a
 * request, a photograph would hold the page up for a moment, and forty of them for seconds.
 */
export const uploadRoute: PageRoute = async ([projectPath = '', ...more], request) => {
  if (request.method !== 'POST' || more.length > 0 || !(await isProjectFolder(projectPath))) {
    return new Response(null, { status: 404 });
  }
  const size = Number(request.headers.get('x-file-size'));
  return inHand(size, async () => Response.json(await writeImageFile(projectPath, await contentOf(request))));
};

/** Part by part: `arrayBuffer()` takes as long for a photograph as all the rest. */
export async function contentOf({ body }: Request): Promise<Buffer> {
  const parts: Uint8Array[] = [];
  for await (const part of body ?? []) parts.push(part);
  return Buffer.concat(parts);
}
