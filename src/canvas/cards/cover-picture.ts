import Konva from 'konva';
import type { CanvasNode } from '../stage/canvas-node';
import { type Picture, pictureSize, placeholderPicture } from '../stage/media/pictures';
import type { Box } from '../stage/view/boxes';
import type { Card } from './card';

/** The pictures that stand on cards, each with what it shows. */
const onCards = new WeakMap<CanvasNode, { image: Konva.Image; shown: Picture }>();

/** Puts a picture on a card that fills its box, whatever its own shape: what stands over on two sides is not seen. */
export function coverPicture(card: Card, { cornerRadius, ...box }: Box & { cornerRadius: number }): void {
  const image = new Konva.Image({ ...box, cornerRadius, image: undefined, listening: false });
  card.add(image);
  onCards.set(card, { image, shown: placeholderPicture() });
  card.vdLodQuality = 'placeholder';
}

export function pictureOn(card: CanvasNode): Picture | undefined {
  return onCards.get(card)?.shown;
}

/** A placeholder is not shown: the card has its own ground there. */
export function showPictureOn(card: CanvasNode, picture: Picture): void {
  const on = onCards.get(card);
  if (!on) return;
  on.shown = picture;
  on.image.image(picture === placeholderPicture() ? undefined : picture);
  on.image.crop(coveringPart(pictureSize(picture), on.image.size()));
}

/** The middle part of a picture that has the shape of a box. */
function coveringPart(picture: { width: number; height: number }, box: { width: number; height: number }): Box {
  const scale = Math.max(box.width / picture.width, box.height / picture.height) || 1;
  const [width, height] = [box.width / scale, box.height / scale];
  return { x: (picture.width - width) / 2, y: (picture.height - height) / 2, width, height };
}
