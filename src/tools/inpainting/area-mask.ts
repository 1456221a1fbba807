import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { readMediaNodeSize } from '../../canvas/stage/media/outputs';
import { REF_UPLOAD_MAX_SIDE } from '../../providers/requests/small-pictures';
import { fittedSize } from '../../shell/workers/off-screen';
import { layArea } from '../drawing/paint-ops';
import { type DrawOp, ontoCopies } from '../drawing/shapes';

/** What is drawn on a picture as a mask: transparent there, and opaque where everything stays as it is. */
export async function areaMaskDataURL(source: CanvasNode, areas: readonly DrawOp[]): Promise<string> {
  const onto = ontoCopies(source);
  const { w, h } = await readMediaNodeSize(source);
  if (!w || !h) throw new Error('这张图没有可用于重绘的图像数据');
  // As fine as what is sent.
  const size = fittedSize({ width: w, height: h }, REF_UPLOAD_MAX_SIDE);
  const mask = Object.assign(document.createElement('canvas'), size);
  const pen = mask.getContext('2d');
  if (!pen) throw new Error('图片解码失败');
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, size.width, size.height);
  pen.globalCompositeOperation = 'destination-out';
  for (const area of areas) {
    layArea(pen, area, onto(size));
    pen.fill();
  }
  return mask.toDataURL();
}
