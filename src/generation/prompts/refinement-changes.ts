import type { GeneratorParams } from '../recipes/generator-params';

type Params = Partial<GeneratorParams>;

/** What decides on how a plan or a free view is drawn. */
const DRAWN = [
  'designMode',
  'conceptView',
  'styleId',
  'planProjection',
  'planStyleId',
  'planPaletteId',
  'planFollowProject',
  'planWallHeight',
  'planCameraAngle',
] as const satisfies readonly (keyof GeneratorParams)[];

/** Whether a plan or a free view is drawn as the one was that it refines. */
export function isDrawnAlike(before: Params, now: Params): boolean {
  return DRAWN.every((name) => before[name] === now[name]);
}
