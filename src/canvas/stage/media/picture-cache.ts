/*
 * Relies on a Map keeping its insertion order: a used picture is put in again at the end, so the
 * front is the one to evict. The byte total and the hold on a picture change together, so each
 * removal has to go through drop.
 */
import { type Picture, pictureSize } from './pictures';
import { holdPicture, releasePicture } from './unused-pictures';

/** Decoded pictures by name, within a budget of bytes. The one that was used longest ago goes first. */
export interface PictureCache {
  /** It counts as used now. */
  use(name: string): Picture | undefined;
  peek(name: string): Picture | undefined;
  put(name: string, picture: Picture): void;
  drop(name: string): void;
  clear(): void;
  count(): number;
  bytes(): number;
}

export function createPictureCache(budget: number): PictureCache {
  const held = new Map<string, Picture>();
  let total = 0;
  const drop = (name: string) => {
    const picture = held.get(name);
    if (!picture) return;
    held.delete(name);
    // Measured before the release, because a bitmap that has been closed has no size.
    total -= memoryOf(picture);
    releasePicture(picture);
  };
  return {
    use(name) {
      const picture = held.get(name);
      if (!picture) return undefined;
      held.delete(name);
      held.set(name, picture);
      return picture;
    },
    peek: (name) => held.get(name),
    put(name, picture) {
      drop(name);
      held.set(name, picture);
      total += memoryOf(picture);
      holdPicture(picture);
      // A picture larger than the whole budget goes too, after all the others, and leaves the
      // cache empty.
      for (const oldest of held.keys()) {
        if (total <= budget) break;
        drop(oldest);
      }
    },
    drop,
    clear: () => {
      for (const name of held.keys()) drop(name);
    },
    count: () => held.size,
    bytes: () => total,
  };
}

function memoryOf(picture: Picture): number {
  const { width, height } = pictureSize(picture);
  return Math.max(1, width * height * 4);
}
