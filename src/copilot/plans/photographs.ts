import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { grouped } from '../../contract/grouped';
import { originOf } from '../../generation/results/origin';

/** Who makes of a picture only the same once more: larger, in parts, or with marks on it. */
const COPYING = ['upscale', 'upscale-local', 'removebg', 'mark', 'layers'];

/**
 * The photographs among these pictures, each once: no finished pictures, and no copies beside their originals. One that was
 * repainted is a photograph of its own: it can be the version that is wanted.
 */
export function photographsAmong(pictures: readonly CanvasNode[]): CanvasNode[] {
  const unmade = pictures.flatMap((picture) => {
    const { way, photograph, made } = originOf(picture);
    const original = way.find(({ vdToolKind = '' }) => !COPYING.includes(vdToolKind)) ?? photograph;
    // In two rooms, the same photograph is meant for both.
    const name = `${original.vdRoom ?? ''} ${mediaNodeSource(original) || original.vdId}`;
    return made ? [] : [[name, { picture, isOriginal: picture === original }] as const];
  });
  // Where the original is merged into a card, one of its copies stands for it.
  return [...grouped(unmade).values()].flatMap(
    (same) => (same.find(({ isOriginal }) => isOriginal) ?? same[0])?.picture ?? [],
  );
}
