import { startFurnishing } from './furnishing/start-furnishing';

/** Lets the user hand something to the client: books of pictures, and lists of furnishing. */
export function startDeliverables(): void {
  startFurnishing();
}
