import type { LayoutItem } from '../books/config/layout-config';
import { paintPage } from '../books/pages/paint-on-screen';
import type { Book } from '../books/plan/book';

/** In pixels of the page, each of which has so many of the picture. */
const SIZE = { width: 60, height: 40 };
const SCALE = 3;

/** Small pictures of a book, for a list. Each is drawn once, one after the other. */
export function bookThumbs() {
  const drawn = new Map<string, HTMLCanvasElement>();
  let last: Promise<unknown> = Promise.resolve();

  return (item: LayoutItem, place: number, { pictures, layout, projectPath }: Book): HTMLCanvasElement => {
    const current = layout.items[place];
    const picture = (current && pictures.get(current)) ?? { src: item.src, name: item.label };
    const key = JSON.stringify([item.sourceNodeId, picture.src, picture.turned]);
    const known = drawn.get(key);
    if (known) return known;
    const canvas = document.createElement('canvas');
    canvas.width = SIZE.width * SCALE;
    canvas.height = SIZE.height * SCALE;
    const pen = canvas.getContext('2d');
    const piece = { x: 0, y: 0, ...SIZE, picture, fit: 'cover' } as const;
    if (pen) last = last.then(() => paintPage(pen, [piece], { projectPath, scale: SCALE }));
    drawn.set(key, canvas);
    return canvas;
  };
}
