import { asDataURL } from '../../shell/workers/off-screen';

type PictureType = 'image/png' | 'image/jpeg';

/** What a canvas shows as a data URL. The browser writes it beside the page's own work. */
export async function canvasDataURL(canvas: HTMLCanvasElement, type: PictureType): Promise<string> {
  return asDataURL(await canvasFile(canvas, type));
}

export async function canvasFile(canvas: HTMLCanvasElement, type: PictureType): Promise<Blob> {
  const file = await new Promise<Blob | null>((answer) => canvas.toBlob(answer, type, 0.92));
  if (!file) throw new Error('图片过大，无法生成');
  return file;
}
