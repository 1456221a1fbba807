import { ref } from 'lit-html/directives/ref.js';
import { materialPictureURL } from '../pictures/tinting';
import type { ImageRef, MaterialEntry } from '../store/entries';

type Make = () => Promise<string>;

/** What an `img` is to show, while something is being made for it. */
const wanted = new WeakMap<HTMLImageElement, Make>();

/**
 * Has an `img` show a material. The last picture stays until the next one is there, and while a slider is moved, only what
 * it has come to by then is made.
 */
export function showsMaterial(picture: ImageRef, entry: MaterialEntry | undefined, edge: number) {
  return ref((image) => {
    if (image instanceof HTMLImageElement) void show(image, () => materialPictureURL(picture, entry, edge));
  });
}

async function show(image: HTMLImageElement, make: Make): Promise<void> {
  const isBusy = wanted.has(image);
  wanted.set(image, make);
  if (isBusy) return;
  let made: Make | undefined;
  while (made !== wanted.get(image)) {
    made = wanted.get(image);
    const url = await made?.();
    if (url && image.src !== url) image.src = url;
  }
  wanted.delete(image);
}
