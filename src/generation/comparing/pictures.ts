import { mediaOutputCacheKey, mediaOutputDataURL } from '../../canvas/engine/media/outputs';
import { loadImageElement, type Picture, pictureSize } from '../../canvas/engine/media/pictures';
import { getDisplayImage } from '../../canvas/engine/media/runtimes';
import { nodeIndex } from '../../canvas/engine/node-list';
import { redrawNodes } from '../../canvas/engine/scene/redrawing-nodes';
import type { Box } from '../../canvas/engine/view/boxes';
import type { CompareNode } from './compare-node';

const SHARPEST = 1024;

export type Side = 'ref' | 'gen';

interface Held {
  /** What the picture was read from: another one is read when its node shows another. */
  from: string;
  picture?: Picture;
}

const held = new WeakMap<CompareNode, Record<Side, Held>>();

/** The picture of one side as its node shows it now. One that is not there yet is read, and the card drawn anew with it. */
export function comparedPicture(card: CompareNode, side: Side): Picture | undefined {
  const sides = held.get(card) ?? { ref: { from: '' }, gen: { from: '' } };
  held.set(card, sides);
  const src = side === 'ref' ? card.vdCompare.refSrc : card.vdCompare.genSrc;
  const node = nodeIndex.get(side === 'ref' ? card.vdCompare.refId : card.vdCompare.genId)?.sceneNode;
  const from = (node && mediaOutputCacheKey(node, SHARPEST)) || src;
  const before = sides[side];
  if (before.from === from) return before.picture;
  const reading: Held = { from, picture: before.picture };
  sides[side] = reading;
  void read().then(
    (picture) => {
      if (sides[side] !== reading) return;
      reading.picture = picture;
      if (card.getStage()) redrawNodes([card]);
    },
    (failure) => console.warn('[compare] a picture could not be read', failure),
  );
  return reading.picture;

  async function read(): Promise<Picture> {
    const output = node && (await mediaOutputDataURL(node, SHARPEST));
    return output ? loadImageElement(output) : getDisplayImage(src, SHARPEST);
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
