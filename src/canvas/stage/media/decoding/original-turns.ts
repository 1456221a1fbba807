import { roomFor } from '../../../../contract/turns';

/** How many photographs are decoded at a time: straight to a smaller size, each needs little memory. */
export const PHOTOGRAPHS_AT_ONCE = 3;

/** Waits for the turn to decode an original, which takes the place of so many photographs; the answer ends it. */
export const originalsTurn = roomFor(PHOTOGRAPHS_AT_ONCE);

/** Runs by itself what decodes a whole original: one of 24 megapixels takes 100 MB. */
export async function oneOriginalAtATime<Result>(run: () => Promise<Result>): Promise<Result> {
  const end = await originalsTurn(PHOTOGRAPHS_AT_ONCE);
  return run().finally(end);
}
