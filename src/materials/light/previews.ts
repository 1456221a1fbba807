import { thumbDataURLFromElement } from '../../canvas/stage/media/previews';
import { getSourcePreviewImage } from '../../canvas/stage/media/runtimes';

/** The longer side of a preview, in pixels: panels are looked at from nearby, too. */
const EDGE = 1024;

/** By source, which never changes what it shows: a panel that is drawn anew keeps its picture. */
const previews = new Map<string, Promise<string>>();

/** A view out of the windows as a small picture; empty for one that cannot be read now. */
export function windowPicturePreview(src: string): Promise<string> {
  const preview = previews.get(src) ?? read(src);
  previews.set(src, preview);
  return preview;
}

async function read(src: string): Promise<string> {
  try {
    const picture = await getSourcePreviewImage(src, EDGE);
    if (picture) return thumbDataURLFromElement(picture, EDGE);
  } catch (failure) {
    console.warn('[light] 外景预览读取失败', failure);
  }
  previews.delete(src);
  return '';
}
