import { startLight } from './light/start-light';
import { startSurfaces } from './start-surfaces';

/** Lets the user say what rooms are made of, and how they are lit. */
export function startMaterials(): void {
  startSurfaces();
  startLight();
}
