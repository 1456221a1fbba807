import type { CanvasNode, LodQuality } from '../canvas-node';
import { loadReduced } from '../media/decoding/decode-aside';
import { readFullSize } from '../media/full-size';
import { isStoredPicture, type Picture, pictureAddress, pictureSize, type Size } from '../media/pictures';
import { getDisplayImage, getImageEl } from '../media/runtimes';
import { mediaNodeSource } from '../media/sources';
import { picturesOf } from '../node-kinds';
import { projectScope } from '../project-scope';
import { LARGEST_THUMB, learnsSize } from './qualities';

/** A node's picture in a quality. Where the node asks for it, the picture knows how large its original is. */
export async function readInQuality(node: CanvasNode, quality: LodQuality): Promise<Picture> {
  const pixels = quality === 'full' ? Number.POSITIVE_INFINITY : quality;
  const source = mediaNodeSource(node);
  const own = picturesOf(node)?.read?.(node, pixels);
  if (own) return own;
  if (quality === 'full' && isStoredPicture(source)) {
    const picture = await getImageEl(source);
    return picture._vdNaturalWidth ? picture : withFullSize(picture, pictureSize(picture));
  }
  const picture = await readReduced(source, pixels);
  const isComplete = picture._vdNaturalWidth || !learnsSize(node, quality);
  return isComplete ? picture : withFullSize(picture, await readFullSize(source));
}

/** A node's picture with about so many pixels on its longer side. */
export async function readWithPixels(node: CanvasNode, pixels: number): Promise<Picture> {
  return picturesOf(node)?.read?.(node, pixels) ?? readReduced(mediaNodeSource(node), pixels);
}

/** Only what is to be sharper than any thumbnail is made from the original, which is let go at once. */
async function readReduced(source: string, pixels: number): Promise<Picture> {
  if (!isStoredPicture(source)) return (await loadReduced(source, pixels)).picture;
  if (pixels <= LARGEST_THUMB) return getDisplayImage(source, pixels);
  return (await loadReduced(pictureAddress(projectScope()?.project.path ?? '', source), pixels)).picture;
}

function withFullSize(picture: Picture, { width, height }: Size): Picture {
  return Object.assign(picture, { _vdNaturalWidth: width, _vdNaturalHeight: height });
}
