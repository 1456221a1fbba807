import type { ThumbTier } from '../../../contract/canvas-state';
import { request } from '../../../desktop/seam';
import { projectScope } from '../project-scope';
import { loadReduced } from './decoding/decode-aside';
import { isStoredPicture, pictureAddress, type Size } from './pictures';

const SMALLEST: ThumbTier = 32;

/** How large a stored picture is. Thumbnails that come along with a project do not say it: few nodes ask. */
export async function readFullSize(name: string): Promise<Size> {
  const projectPath = projectScope()?.project.path ?? '';
  if (isStoredPicture(name)) {
    const answer = await request('thumb:read', { projectPath, name, edge: SMALLEST });
    if (answer.ok && answer.width && answer.height) return { width: answer.width, height: answer.height };
  }
  return (await loadReduced(pictureAddress(projectPath, name), SMALLEST)).full;
}
