import type { NewPicture } from '../../stage/media/new-pictures';
import { pictureSize, type Size } from '../../stage/media/pictures';
import { fileRefusal } from './picture-files';

/** The beginning of nearly every picture that says how large it is. A multiple of four, as a data URL needs it. */
const HEAD = 2 ** 18;

/** How many pictures are looked at together. Hundreds at once would hold the page up for seconds. */
const AT_ONCE = 4;

/** How large new pictures will be, in no certain order and without those whose first bytes do not tell. */
export async function fullSizesOf(pictures: readonly NewPicture[]): Promise<Size[]> {
  const sizes: Size[] = [];
  const left = pictures.values();
  const measure = async () => {
    for (const picture of left) {
      const size = await fullSizeOf(picture);
      if (size) sizes.push(size);
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, measure));
  return sizes;
}

/** Upright. */
async function fullSizeOf(picture: NewPicture): Promise<Size | null> {
  if (typeof picture === 'string') return sizeAt(picture.slice(0, picture.indexOf(',') + 1 + HEAD));
  if (!(picture instanceof File)) return picture.size;
  if (await fileRefusal(picture)) return null;
  const address = URL.createObjectURL(picture.slice(0, HEAD));
  return sizeAt(address).finally(() => URL.revokeObjectURL(address));
}

/** The browser reads the head of a picture at once, and the picture itself only when it is drawn. */
function sizeAt(address: string): Promise<Size | null> {
  return new Promise((resolve) => {
    const image = new Image();
    image.onload = () => resolve(pictureSize(image));
    image.onerror = () => resolve(null);
    image.src = address;
  });
}
