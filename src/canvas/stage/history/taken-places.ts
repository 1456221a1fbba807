/** An item that was taken out of a list, with the number of staying items that it stood behind. */
export interface Taken<Item> {
  item: Item;
  place: number;
}

/** The items that are to leave a list, in their order there. */
export function taken<Item>(list: Iterable<Item>, isLeaving: (item: Item) => boolean): Taken<Item>[] {
  const leaving: Taken<Item>[] = [];
  let place = 0;
  for (const item of list) {
    if (isLeaving(item)) leaving.push({ item, place });
    else place += 1;
  }
  return leaving;
}

/** What has stayed of a list, with these items back in their places; some of those that left may be missing. */
export function withTaken<Item>(staying: readonly Item[], back: readonly Taken<Item>[]): Item[] {
  const whole: Item[] = [];
  let next = 0;
  for (const { item, place } of back) {
    for (const stayed of staying.slice(next, place)) whole.push(stayed);
    whole.push(item);
    next = Math.max(next, place);
  }
  return whole.concat(staying.slice(next));
}
