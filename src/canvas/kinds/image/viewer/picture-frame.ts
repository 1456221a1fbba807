import { cutToShape, turnedSize } from '../../../stage/media/decoding/baking';
import { canvasOf, naturalSize, pictureSize } from '../../../stage/media/pictures';
import { heldPicture, type LightboxItem, originalAddress, thumbAddress, turnedStyle } from './gallery';

/** How long a picture is looked at before its original is read: whoever leafs through many needs none of them. */
const LEAFING = 120;

/** A place for one picture, which is shown as large as it fits and as the canvas turns it. */
interface PictureFrame {
  /**
   * At once as the canvas knows it, then sharper, and then the original in its place. `shape`, width for height, is that of
   * a picture that it is compared with: it is cut to that.
   */
  show(item: LightboxItem, shape?: number): Promise<void>;
  /** An original that has been read already. */
  put(item: LightboxItem, original: HTMLImageElement): void;
  clear(): void;
}

export function createPictureFrame(place: HTMLElement): PictureFrame {
  /** Counts what was asked for: whatever comes late for an earlier wish is dropped. */
  let wish = 0;

  return {
    async show(item, shape) {
      wish += 1;
      const mine = wish;
      const put = (picture: HTMLImageElement | HTMLCanvasElement | null) => {
        if (wish === mine && picture) place.replaceChildren(fitted(picture, item, shape));
      };
      const held = heldPicture(item);
      place.replaceChildren();
      put(held ? canvasOf(held) : null);
      put(await read(thumbAddress(item, 1024)));
      await new Promise((resolve) => setTimeout(resolve, LEAFING));
      if (wish === mine) put(await readItemOriginal(item));
      if (wish === mine && !place.firstChild) place.textContent = '这张图片没有可读取的原图';
    },
    put(item, original) {
      wish += 1;
      place.replaceChildren(fitted(original, item));
    },
    clear() {
      wish += 1;
      place.replaceChildren();
    },
  };
}

/** The item knows its size from then on. Null when there is no original. */
export async function readItemOriginal(item: LightboxItem): Promise<HTMLImageElement | null> {
  const original = await read(originalAddress(item));
  if (original) item.size ??= pictureSize(original);
  return original;
}

/** How wide a picture is for its height, as it is seen; undefined when it cannot be read. */
export async function shapeOfItem(item: LightboxItem): Promise<number | undefined> {
  if (!item.size) await readItemOriginal(item);
  const seen = item.size && turnedSize(item.size, item.turned.rotation);
  return seen && seen.width / seen.height;
}

/** Reads and decodes a picture beside the page's own work. */
async function read(address: string | undefined): Promise<HTMLImageElement | null> {
  if (!address) return null;
  const picture = new Image();
  picture.src = address;
  return picture.decode().then(
    () => picture,
    () => null,
  );
}

/** The styles make it fit: they know the room that it has, also when that changes. */
function fitted<Shown extends HTMLImageElement | HTMLCanvasElement>(
  picture: Shown,
  { label, size, turned }: LightboxItem,
  shape?: number,
): Shown {
  const full = size ?? naturalSize(picture);
  const whole = turnedSize(full, turned.rotation);
  // One that lies askew has no edges to cut.
  const seen = turned.rotation % 90 === 0 ? cutToShape(whole, shape) : whole;
  const [beside, above] = [1 - seen.width / whole.width, 1 - seen.height / whole.height].map((cut) => `${50 * cut}%`);
  const isUpright = turned.rotation % 180 === 0;
  if (shape) picture.style.clipPath = `inset(${isUpright ? above : beside} ${isUpright ? beside : above})`;
  const sizes = { ...full, 'seen-width': seen.width, 'seen-height': seen.height };
  for (const [name, pixels] of Object.entries(sizes)) picture.style.setProperty(`--${name}`, String(pixels));
  picture.style.transform = turnedStyle(turned);
  picture.role = 'img';
  picture.ariaLabel = label;
  return picture;
}
