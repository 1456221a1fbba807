import { loadDataURLImage } from '../../canvas/engine/pictures';
import { canvasDataURL } from './picture-text';

/** The picture with a text across its middle and in its corner, as PNG. */
export async function addWatermark(dataURL: string, text: string): Promise<string> {
  const picture = await loadDataURLImage(dataURL);
  const canvas = document.createElement('canvas');
  canvas.width = picture.naturalWidth;
  canvas.height = picture.naturalHeight;
  const context = canvas.getContext('2d');
  if (!context) throw new Error('图片过大，无法生成');
  context.drawImage(picture, 0, 0);
  const { width, height } = canvas;
  const size = Math.round(width / 28);

  context.save();
  context.translate(width / 2, height / 2);
  context.rotate(-Math.PI / 9);
  context.font = `500 ${size}px "VIRDA Sans", sans-serif`;
  context.textAlign = 'center';
  context.fillStyle = 'rgba(128, 124, 118, 0.28)';
  context.fillText(text, 0, 0);
  context.restore();

  context.font = `400 ${Math.round(size * 0.55)}px "VIRDA Sans", sans-serif`;
  context.textAlign = 'right';
  context.fillStyle = 'rgba(128, 124, 118, 0.4)';
  context.fillText(text, width - 24, height - 20);
  return canvasDataURL(canvas, 'image/png');
}
