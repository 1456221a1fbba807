/** A list in its order, cut into portions of so many; the last may have fewer. */
export function portionsOf<Item>(items: readonly Item[], most: number): Item[][] {
  return Array.from({ length: Math.ceil(items.length / most) }, (_, portion) =>
    items.slice(portion * most, (portion + 1) * most),
  );
}
