import { request } from '../../../desktop/seam';
import { loadReduced } from '../media/decoding/aside';
import { isStoredPicture, type Picture, pictureAddress, pictureSize, type Size } from '../media/pictures';
import { getDisplayImage, getImageEl } from '../media/runtimes';
import { type CanvasNode, type LodQuality, shownPicture } from '../node-kinds';
import { projectScope } from '../project-scope';
import { isSized, SMALLEST } from './qualities';

/** A node's picture in a quality. One that is to settle the node's size knows how large its original is. */
export async function readPicture(node: CanvasNode, quality: LodQuality): Promise<Picture> {
  const source = shownPicture(node);
  if (!isStoredPicture(source)) {
    const { picture, full } = await loadReduced(source, quality === 'full' ? Number.POSITIVE_INFINITY : quality);
    return withFullSize(picture, full);
  }
  const isWhole = quality === 'full';
  const picture = isWhole ? await getImageEl(source) : await getDisplayImage(source, quality);
  if (isSized(node) || picture._vdNaturalWidth) return picture;
  return withFullSize(picture, isWhole ? pictureSize(picture) : await fullSizeOf(source));
}

/** Stored thumbnails come without the size of their original: few nodes ask for it. */
async function fullSizeOf(name: string): Promise<Size> {
  const projectPath = projectScope()?.project.path ?? '';
  const answer = await request('thumb:read', { projectPath, name, edge: SMALLEST });
  if (answer.ok && answer.width && answer.height) return answer;
  return (await loadReduced(pictureAddress(projectPath, name), SMALLEST)).full;
}

function withFullSize(picture: Picture, { width, height }: Size): Picture {
  return Object.assign(picture, { _vdNaturalWidth: width, _vdNaturalHeight: height });
}
