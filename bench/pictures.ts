import type { CanvasState } from '../src/contract/canvas-state';

/** A canvas of pictures in rows, as it is stored. All show the same file unless `nameOf` names one for each place. */
export function pictures(count: number, nameOf = (_place: number) => 'content-bench.jpg'): CanvasState {
  const nodes = Array.from({ length: count }, (_, place) => ({
    id: `n${place}`,
    type: 'image',
    src: nameOf(place),
    label: `参考图 ${place + 1}`,
    room: '客厅',
    x: (place % 40) * 660,
    y: Math.floor(place / 40) * 460,
    w: 612,
    h: 408,
    ow: 6000,
    oh: 4000,
  }));
  return { version: 3, rooms: {}, materials: {}, stage: { x: 0, y: 0, scale: 0.05 }, edges: [], nodes };
}
