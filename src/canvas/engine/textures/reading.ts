import { request } from '../../../desktop/seam';
import { loadReduced } from '../media/decoding/aside';
import { isStoredPicture, type Picture, pictureAddress, pictureSize, type Size } from '../media/pictures';
import { getDisplayImage, getImageEl } from '../media/runtimes';
import { type CanvasNode, type LodQuality, shownPicture } from '../node-kinds';
import { projectScope } from '../project-scope';
import { isSized, LARGEST, SMALLEST } from './qualities';

/** A node's picture in a quality. One that is to settle the node's size knows how large its original is. */
export async function readPicture(node: CanvasNode, quality: LodQuality): Promise<Picture> {
  const source = shownPicture(node);
  if (quality === 'full' && isStoredPicture(source)) {
    const picture = await getImageEl(source);
    return picture._vdNaturalWidth ? picture : withFullSize(picture, pictureSize(picture));
  }
  const picture = await readReduced(source, quality === 'full' ? Number.POSITIVE_INFINITY : quality);
  return isSized(node) || picture._vdNaturalWidth ? picture : withFullSize(picture, await fullSizeOf(source));
}

/** Only what is to be sharper than any thumbnail is made from the original, which is let go at once. */
export async function readReduced(source: string, pixels: number): Promise<Picture> {
  if (!isStoredPicture(source)) return (await loadReduced(source, pixels)).picture;
  if (pixels <= LARGEST) return getDisplayImage(source, pixels);
  return (await loadReduced(pictureAddress(projectScope()?.project.path ?? '', source), pixels)).picture;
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
