import { startLight } from './light/start-light';

/** Lets the user say what rooms are made of, and how they are lit. */
export function startMaterials(): void {
  startLight();
}
