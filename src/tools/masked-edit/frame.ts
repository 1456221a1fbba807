import type { Size } from '../../canvas/stage/media/pictures';
import type { Box } from '../../canvas/stage/view/box';

/** What an engine is sent: a picture, and around it as much as the shape of the answer needs. In pixels. */
export interface Frame extends Size {
  /** Where the picture itself lies. */
  picture: Box;
}

/** Puts a picture into the middle of another shape. No side has more pixels than `most`, and nothing is enlarged. */
export function frameAround({ width, height }: Size, ratio: number, most: number): Frame {
  const whole = { width: Math.max(width, height * ratio), height: Math.max(height, width / ratio) };
  const scale = Math.min(1, most / Math.max(whole.width, whole.height));
  const frame = { width: pixels(whole.width * scale), height: pixels(whole.height * scale) };
  const picture = { width: pixels(width * scale), height: pixels(height * scale) };
  const x = Math.floor((frame.width - picture.width) / 2);
  const y = Math.floor((frame.height - picture.height) / 2);
  return { ...frame, picture: { x, y, ...picture } };
}

function pixels(length: number): number {
  return Math.max(1, Math.round(length));
}

/** Which part of an answer shows the picture, whatever its size. */
export function pictureWithin(answer: Size, { width, height, picture }: Frame): Box {
  const [across, down] = [answer.width / width, answer.height / height];
  return {
    x: picture.x * across,
    y: picture.y * down,
    width: picture.width * across,
    height: picture.height * down,
  };
}
