import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { readMediaNodeSize } from '../../canvas/stage/media/outputs';
import type { Size } from '../../canvas/stage/media/pictures';
import { REF_UPLOAD_MAX_SIDE } from '../../providers/requests/small-pictures';
import { fittedSize } from '../../shell/workers/off-screen';
import { layArea } from '../drawing/paint-ops';
import { type DrawOp, type OntoCopy, ontoCopies } from '../drawing/shapes';

/**
 * Takes what is drawn on a picture, as that is seen now. The answer makes a mask of it: transparent there, and opaque where
 * everything stays as it is.
 */
export function takeAreas(source: CanvasNode, areas: readonly DrawOp[]): () => Promise<string> {
  const [onto, full] = [ontoCopies(source), readMediaNodeSize(source)];
  return async () => {
    const { w, h } = await full;
    if (!w || !h) throw new Error('这张图没有可用于重绘的图像数据');
    // As fine as what is sent.
    return areaMaskDataURL(areas, onto, fittedSize({ width: w, height: h }, REF_UPLOAD_MAX_SIDE));
  };
}

function areaMaskDataURL(areas: readonly DrawOp[], onto: OntoCopy, size: Size): string {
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
