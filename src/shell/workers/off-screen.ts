interface Size {
  width: number;
  height: number;
}

/** The size that a picture has with at most `edge` pixels on its longer side; it is never enlarged. */
export function fittedSize({ width, height }: Size, edge: number): Size {
  const ratio = Math.min(1, edge / Math.max(width, height));
  return { width: Math.max(1, Math.round(width * ratio)), height: Math.max(1, Math.round(height * ratio)) };
}

export function emptyCanvas({ width, height }: Size): {
  canvas: OffscreenCanvas;
  context: OffscreenCanvasRenderingContext2D;
} {
  const canvas = new OffscreenCanvas(width, height);
  // Read back at once: in the memory of the graphics card, thousands of small pictures would be slow to get at.
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('图片解码失败');
  context.imageSmoothingQuality = 'high';
  return { canvas, context };
}

/** A picture in this size, for what is drawn or read next. */
export function drawn(source: CanvasImageSource, size: Size): OffscreenCanvas {
  const { canvas, context } = emptyCanvas(size);
  context.drawImage(source, 0, 0, size.width, size.height);
  return canvas;
}

export function asDataURL(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

/** The file at an address. Fails when there is none. */
export async function fileAt(address: string): Promise<Blob> {
  const [head, type] = /^data:([\w/+.-]+);base64,/.exec(address) ?? [];
  // To fetch a data URL takes ten times as long: more than a second for a photograph.
  if (head) return new Blob([bytesOf(address.slice(head.length))], { type });
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${answer.status} ${address}`);
  return answer.blob();
}

function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  const letters = atob(base64);
  const bytes = new Uint8Array(letters.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = letters.charCodeAt(at);
  return bytes;
}
