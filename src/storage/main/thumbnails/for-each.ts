/** Enough to keep a disk busy. More would keep a save waiting on a slow one. */
const AT_ONCE = 32;

/** Runs for every item, some of them at a time. */
export async function forEach<Item>(items: Iterable<Item>, run: (item: Item) => Promise<void>): Promise<void> {
  // All take their items from one iterator, so each item is taken once.
  const left = [...items].values();
  await Promise.all(
    Array.from({ length: AT_ONCE }, async () => {
      for (const item of left) await run(item);
    }),
  );
}
