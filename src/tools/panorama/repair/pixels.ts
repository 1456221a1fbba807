/** Any canvas whose pixels can be read. */
export type PixelCanvas = OffscreenCanvas | HTMLCanvasElement;

/**
 * Throws where no 2D context comes, so callers need no check for null.
 */
export function penOf(canvas: PixelCanvas): OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D {
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (context instanceof OffscreenCanvasRenderingContext2D) return context;
  if (!context || !('drawImage' in context)) throw new Error('图片解码失败');
  return context;
}

/**
 * A copy of the whole canvas: changes to it show only once they are put back with `putImageData`.
 */
export function pixelsOf(canvas: PixelCanvas): ImageData {
  return penOf(canvas).getImageData(0, 0, canvas.width, canvas.height);
}
