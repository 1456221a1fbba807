import Konva from 'konva';
import type { MediaTransform, Size } from '../media/pictures';
import type { Box } from '../view/boxes';

/**
 * Leads from a picture as it is stored, 1 wide and 1 high, to where it lies turned and mirrored in the middle of a box. One
 * unit of `size`, its shape as it is stored, is `scale` units of the box.
 */
export function laidDown(
  { x, y, width, height }: Box,
  size: Size,
  { rotation, flipX, flipY }: MediaTransform,
  scale: number,
): Konva.Transform {
  const transform = new Konva.Transform();
  transform.translate(x + width / 2, y + height / 2);
  transform.rotate((rotation * Math.PI) / 180);
  transform.scale(scale * size.width * (flipX ? -1 : 1), scale * size.height * (flipY ? -1 : 1));
  transform.translate(-0.5, -0.5);
  return transform;
}
