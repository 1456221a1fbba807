import { loadImageElement } from '../../canvas/stage/media/pictures';
import type { ServiceCall, ServiceReply } from '../../contract/services';
import { asDataURL, emptyCanvas } from '../../shell/workers/off-screen';

type Colour = [red: number, green: number, blue: number, alpha: number];

/** A picture in which every place has a colour of its own: red grows to the right, green downwards. */
export async function chart(width: number, height: number, type = 'image/png', clearFrom = 1): Promise<string> {
  const { canvas, context } = emptyCanvas({ width, height });
  const pixels = context.createImageData(width, height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const isClear = x >= clearFrom * width;
      pixels.data.set(isClear ? [0, 0, 0, 0] : [(x / width) * 255, (y / height) * 255, 0, 255], 4 * (y * width + x));
    }
  }
  context.putImageData(pixels, 0, 0);
  return asDataURL(await canvas.convertToBlob({ type, quality: 1 }));
}

/** The colour of a picture at a place, both from 0 to 1. */
export async function pixelsOf(address: unknown): Promise<(x: number, y: number) => Colour> {
  const picture = await loadImageElement(String(address));
  const { context } = emptyCanvas(picture);
  context.drawImage(picture, 0, 0);
  const { data } = context.getImageData(0, 0, picture.width, picture.height);
  return (x, y) => {
    const at =
      4 *
      (Math.min(picture.height - 1, Math.floor(y * picture.height)) * picture.width + Math.floor(x * picture.width));
    return [...data.slice(at, at + 4)] as Colour;
  };
}

/** The pictures that a call brings along, in their order; masks apart. */
export function sentIn({ body, form = [] }: ServiceCall): { pictures: string[]; mask: string; words: string } {
  const files = form.flatMap((field) => ('dataURL' in field ? [field] : []));
  const pictures = files.filter(({ name }) => name !== 'mask').map(({ dataURL }) => dataURL);
  const inBody = JSON.stringify(body ?? {}).match(/data:image[^"]+/g) ?? [];
  const words =
    form.map((field) => ('value' in field ? field.value : '')).join('\n') +
    JSON.stringify(body ?? {}).replace(/data:image[^"]+/g, '');
  return { pictures: [...pictures, ...inBody], mask: files.find(({ name }) => name === 'mask')?.dataURL ?? '', words };
}

/** An engine that gives back what it was sent, in the size that it was asked for, and all of it bluish. */
export async function makeBlue(call: ServiceCall): Promise<{ ok: true; reply: ServiceReply }> {
  const { pictures, words } = sentIn(call);
  const [, width = 1024, height = 1024] = /(\d{3,4})x(\d{3,4})/.exec(words)?.map(Number) ?? [];
  const { canvas, context } = emptyCanvas({ width, height });
  context.drawImage(await loadImageElement(String(pictures[0])), 0, 0, width, height);
  context.globalCompositeOperation = 'lighter';
  context.fillStyle = '#0000ff';
  context.fillRect(0, 0, width, height);
  const address = await asDataURL(await canvas.convertToBlob());
  return {
    ok: true,
    reply: { status: 200, type: 'image/png', text: '', pictures: [{ address, size: { w: width, h: height } }] },
  };
}
