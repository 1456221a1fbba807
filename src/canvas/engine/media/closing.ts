import type { Picture } from './pictures';

/** Pictures are swapped in great numbers, and one look at all that is shown serves for all of them. */
const SWEEP_DELAY = 2000;

/** Pictures that a node has let go of, and that nobody has asked for since. */
const letGo = new Set<ImageBitmap>();

/** Pictures that a cache holds for the next who asks. */
const cached = new WeakSet<Picture>();

let shownPictures: () => ReadonlySet<unknown> = () => new Set(letGo);
let timer: number | undefined;

/** `read` answers all pictures that are shown, or may be shown again without being loaded. */
export function registerShownPictures(read: () => ReadonlySet<unknown>): void {
  shownPictures = read;
}

/**
 * The browser frees the memory of a picture only when it next looks for garbage, and hundreds of megabytes pile up by
 * then. So one that a node shows no more is closed, once no other shows it and no cache holds it. What is never let go
 * of is left to the browser.
 */
export function letGoOfPicture(picture: Picture | undefined): void {
  if (!(picture instanceof ImageBitmap)) return;
  letGo.add(picture);
  sweepSoon();
}

/** A cache hands the picture out: it may be shown at any time from now on. */
export function keepPicture(picture: Picture): void {
  cached.add(picture);
  if (picture instanceof ImageBitmap) letGo.delete(picture);
}

/** A cache holds the picture no more. */
export function dropPicture(picture: Picture): void {
  cached.delete(picture);
  if (picture instanceof ImageBitmap && letGo.has(picture)) sweepSoon();
}

function sweepSoon(): void {
  if (timer !== undefined) return;
  timer = window.setTimeout(() => {
    timer = undefined;
    closeUnshown();
  }, SWEEP_DELAY);
}

function closeUnshown(): void {
  const unheld = [...letGo].filter((picture) => !cached.has(picture));
  if (unheld.length === 0) return;
  const shown = shownPictures();
  for (const picture of unheld) {
    letGo.delete(picture);
    if (!shown.has(picture)) picture.close();
  }
}
