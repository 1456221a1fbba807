import type { Recipe } from './recipe';

/**
 * The parameters of one generator, kept on its node and stored with it. A recipe with what only generators know; further
 * keys that came with a stored recipe or a plan of the assistant stay.
 */
export interface GeneratorParams extends Recipe {
  /** Requests under way at once: 1, 2 or 4; 4 without it. */
  concurrency?: number;
  spaceStyleId?: string;
  spaceStyleName?: string;
  /** The aspect of pictures of rooms, kept while the mode is the visual one. */
  spaceAspect?: string;
  visualStyleId?: string;
  visualStyleName?: string;
  planProjection?: string;
  planStyleId?: string;
  planPaletteId?: string;
  /** The plan takes over the project's own style, colours and light. */
  planFollowProject?: boolean;
  /** In millimetres. */
  planWallHeight?: number;
  /** How steeply a bird's eye view looks down, in degrees. */
  planCameraAngle?: number;
  planConstraint?: string;
  conceptView?: string;
  conceptNote?: string;
}
