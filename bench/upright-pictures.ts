import { join } from 'node:path';
import type { NodeRecord } from '../src/contract/canvas-state';
import { photograph } from '../tests/driver/photograph';
import { pictures } from './pictures';

const PHOTOGRAPHS = 24;
/** How many stand in a row. */
export const COLUMNS = 58;

/**
 * So many upright pictures in rows, as they are stored, `step` from one to the next. Their photographs, of
 * which there are only a few, come into the project.
 */
export async function uprightPictures(project: string, count: number, step: number): Promise<NodeRecord[]> {
  const names = Array.from({ length: PHOTOGRAPHS }, (_, place) => `content-${place}.jpg`);
  for (const [place, file] of names.entries()) {
    const color = `hsl(${place * 15}, 35%, 55%)`;
    await photograph(join(project, 'Content'), file, { width: 800, height: 1200, color });
  }
  return pictures(count).nodes.map((node, place) => ({
    ...node,
    src: names[place % PHOTOGRAPHS],
    x: (place % COLUMNS) * step,
    y: Math.floor(place / COLUMNS) * 426,
    w: 272,
    ow: 800,
    oh: 1200,
  }));
}
