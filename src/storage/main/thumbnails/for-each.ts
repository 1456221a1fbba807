import { inBackground } from '../../../desktop/main/background';

/** One waits while another works. A longer queue would keep the canvas waiting for the pictures that it shows. */
const AT_ONCE = 4;

/** Runs for every item in the background, each time with one file of this folder. */
export async function forEach<Item>(
  folder: string,
  items: Iterable<Item>,
  run: (item: Item) => Promise<void>,
): Promise<void> {
  // All take their items from one iterator, so each item is taken once.
  const left = [...items].values();
  await Promise.all(
    Array.from({ length: AT_ONCE }, async () => {
      for (const item of left) await inBackground(folder, () => run(item));
    }),
  );
}
