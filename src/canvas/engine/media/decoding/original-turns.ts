/** So many photographs are decoded at a time: straight to a smaller size, each needs little memory. */
export const PHOTOGRAPHS_AT_ONCE = 3;

let underWay = 0;
let previous: Promise<unknown> = Promise.resolve();
let leave = () => {};

/** Waits for the turn to decode an original, which takes the place of so many photographs; the answer ends it. */
export function originalsTurn(places: number): Promise<() => void> {
  const turn = previous.then(async () => {
    while (underWay + places > PHOTOGRAPHS_AT_ONCE) {
      await new Promise<void>((resolve) => {
        leave = resolve;
      });
    }
    underWay += places;
    return () => {
      underWay -= places;
      leave();
    };
  });
  previous = turn;
  return turn;
}

/** Runs by itself what decodes a whole original: one of 24 megapixels takes 100 MB. */
export async function oneOriginalAtATime<Result>(run: () => Promise<Result>): Promise<Result> {
  const end = await originalsTurn(PHOTOGRAPHS_AT_ONCE);
  return run().finally(end);
}
