/*
 * Tells how much room a panel needs in each design mode, so that a place can be chosen before its
 * node exists; an unknown mode counts as a space render.
 */
import type { Size } from '../../canvas/stage/media/pictures';
import { type DesignMode, normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';

const ROOM: Size = { width: 430, height: 490 };

const SIZES: Record<DesignMode, Size> = {
  space: ROOM,
  visual: ROOM,
  plan: { width: 390, height: 770 },
  concept: { width: 390, height: 732 },
};

/** How much room a new generator takes on the canvas. */
export function generatorSize({ designMode }: Partial<GeneratorParams>): Size {
  return SIZES[normalizeDesignMode(designMode)];
}
