import { asDataURL } from '../../../shell/workers/off-screen';

/** For tests: a photograph of a scene that shows which side is up: red above, blue below, a green corner at the top left. */
export async function photographFile(
  width: number,
  height: number,
  { type = 'image/jpeg', orientation = 1 } = {},
): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no canvas');
  for (const [color, x, y, w, h] of [
    ['#c00000', 0, 0, 1, 0.5],
    ['#0000c0', 0, 0.5, 1, 0.5],
    ['#00c000', 0, 0, 0.25, 0.25],
  ] as const) {
    context.fillStyle = color;
    context.fillRect(x * width, y * height, w * width, h * height);
  }
  const file = await canvas.convertToBlob({ type, quality: 0.9 });
  if (orientation === 1) return file;
  // The camera's note of how it was held: one entry of the kind 0x0112, before all other segments.
  const note = [0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0];
  const exif = [0xff, 0xe1, 0, note.length + 8, 0x45, 0x78, 0x69, 0x66, 0, 0, ...note];
  return new Blob([file.slice(0, 2), new Uint8Array(exif), file.slice(2)], { type });
}

/** For tests: the colour of a picture at a place, both from 0 to 1, as `r`, `g`, `b`, `white` or `none`. */
export function colorAt(picture: CanvasImageSource & { width: number; height: number }, x: number, y: number): string {
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  context?.drawImage(picture, -x * picture.width, -y * picture.height);
  const [red = 0, green = 0, blue = 0, alpha = 0] = context?.getImageData(0, 0, 1, 1).data ?? [];
  if (alpha < 128) return 'none';
  if (Math.min(red, green, blue) > 200) return 'white';
  return red > 128 ? 'r' : green > 128 ? 'g' : blue > 128 ? 'b' : `${red},${green},${blue}`;
}

export async function dataURLOf(file: Blob | undefined): Promise<string> {
  return asDataURL(file ?? new Blob());
}
