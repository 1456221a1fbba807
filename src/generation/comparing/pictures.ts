import { mediaOutputCacheKey, mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import { loadImageElement, type Picture, pictureSize } from '../../canvas/stage/media/pictures';
import { getSourcePreviewImage } from '../../canvas/stage/media/runtimes';
import { mediaNodeSource, mediaNodeTransform } from '../../canvas/stage/media/sources';
import { nodeById } from '../../canvas/stage/node-list';
import { redrawNodes } from '../../canvas/stage/scene/redrawing-nodes';
import { reasonOf } from '../../canvas/stage/textures/failures';
import type { Box } from '../../canvas/stage/view/boxes';
import type { CompareNode } from './compare-node';

const SHARPEST = 1024;

export type ComparedSide = 'ref' | 'gen';

interface Held {
  /** What the picture was read from: another one is read when its node shows another. */
  from: string;
  picture?: Picture;
  /** Why there is none. */
  missing?: string;
}

/** A drive can be back soon: so many milliseconds later, a picture that could not be read is asked for again. */
const AGAIN = 5000;

const held = new WeakMap<CompareNode, Record<ComparedSide, Held>>();

/** The picture of one side as its node shows it now. One that is not there yet is read, and the card drawn anew with it. */
export function comparedPicture(card: CompareNode, side: ComparedSide): Pick<Held, 'picture' | 'missing'> {
  const sides = held.get(card) ?? { ref: { from: '' }, gen: { from: '' } };
  held.set(card, sides);
  const src = side === 'ref' ? card.vdCompare.refSrc : card.vdCompare.genSrc;
  const node = nodeById(side === 'ref' ? card.vdCompare.refId : card.vdCompare.genId);
  const shownSrc = mediaNodeSource(node) || src;
  const from = (node && mediaOutputCacheKey(node, SHARPEST)) || src;
  const before = sides[side];
  if (before.from === from) return before;
  const reading: Held = { ...before, from };
  sides[side] = reading;
  const take = (picture?: Picture, missing?: string) => {
    if (sides[side] !== reading) return;
    const isNews = picture || reading.missing !== missing;
    Object.assign(reading, { picture, missing });
    if (isNews && card.getStage()) redrawNodes([card]);
  };
  void read().then(take, (failure) => {
    console.warn('[compare] a picture could not be read', failure);
    take(undefined, reasonOf(failure));
    setTimeout(() => Object.assign(reading, { from: '' }), AGAIN);
  });
  return reading;

  async function read(): Promise<Picture> {
    const { rotation, flipX, flipY } = mediaNodeTransform(node);
    // What the canvas shows of it already is there at once.
    const isTurned = rotation !== 0 || flipX || flipY;
    const output = node && isTurned ? await mediaOutputDataURL(node, SHARPEST) : '';
    const shown = output ? await loadImageElement(output) : await getSourcePreviewImage(shownSrc, SHARPEST);
    if (!shown) throw new Error('there is none');
    return shown;
  }
}

/** Draws the middle part of a picture that has the shape of its box. */
export function drawCovering(pen: CanvasRenderingContext2D, picture: Picture, box: Box): void {
  const size = pictureSize(picture);
  const scale = Math.max(box.width / size.width, box.height / size.height) || 1;
  const [width, height] = [box.width / scale, box.height / scale];
  const [x, y] = [(size.width - width) / 2, (size.height - height) / 2];
  pen.drawImage(picture, x, y, width, height, box.x, box.y, box.width, box.height);
}
