import { isAbsolute } from 'node:path';
import type { PageRoute } from '../../../desktop/main/page-protocol';
import { inHand, writeImageFile } from './new-images';

/**
 * Takes a picture file that the user has dropped or pasted and stores it in a project: `<folder>`. As a text in a
 * request, a photograph would hold the page up for a moment, and forty of them for seconds.
 */
export const uploadRoute: PageRoute = async ([projectPath = '', ...more], request) => {
  if (request.method !== 'POST' || more.length > 0 || !isAbsolute(projectPath)) {
    return new Response(null, { status: 404 });
  }
  const size = Number(request.headers.get('x-file-size'));
  return inHand(size, async () =>
    Response.json(await writeImageFile(projectPath, Buffer.from(await request.arrayBuffer()))),
  );
};
