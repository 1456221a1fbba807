/**
 * The places of records that stand elsewhere than a difference alone would leave them. Each list is one stretch: the
 * first id is the record that the others follow, in their order; it is empty where they come first of all.
 */
export type OrderChange = string[][];

/**
 * What brings records into the `wanted` order, once the new ones have been added behind the `saved` ones; undefined
 * when they stand in it already. As few as possible are named. Where an id is not `isSure`, nobody knows whether and
 * where it is saved, so its place is always named.
 */
export function orderChange(
  saved: ReadonlyMap<string, unknown>,
  wanted: ReadonlyMap<string, unknown>,
  isSure: (id: string) => boolean,
): OrderChange | undefined {
  if (isInOrder(saved, wanted, isSure)) return undefined;
  const places = new Map([...saved.keys()].map((id, place) => [id, place]));
  // New ones follow in the order in which they are sent, which is the wanted one.
  const ids = [...wanted.keys()];
  const staying = longestRise(ids, (id, at) => (isSure(id) ? (places.get(id) ?? saved.size + at) : undefined));

  const change: OrderChange = [];
  let stretch: string[] | undefined;
  let before = '';
  for (const id of ids) {
    if (staying.has(id)) {
      stretch = undefined;
    } else if (stretch) {
      stretch.push(id);
    } else {
      stretch = [before, id];
      change.push(stretch);
    }
    before = id;
  }
  return change;
}

/** The records with those that are named in their places. Nothing is lost when a record to follow is not there. */
export function inOrder<Item>(records: ReadonlyMap<string, Item>, change: OrderChange): Map<string, Item> {
  const stretches = new Map(change.map(([before = '', ...ids]) => [before, ids]));
  const moved = new Set([...stretches.values()].flat());
  const ordered = new Map<string, Item>();
  const add = (ids: Iterable<string> = []) => {
    for (const id of ids) {
      const record = records.get(id);
      if (record !== undefined) ordered.set(id, record);
    }
  };
  add(stretches.get(''));
  for (const id of records.keys()) {
    if (moved.has(id)) continue;
    add([id]);
    add(stretches.get(id));
  }
  add(moved);
  return ordered;
}

/** Most saves change no order; this finds out without making anything. */
function isInOrder(
  saved: ReadonlyMap<string, unknown>,
  wanted: ReadonlyMap<string, unknown>,
  isSure: (id: string) => boolean,
): boolean {
  const left = saved.keys();
  for (const id of wanted.keys()) {
    if (!isSure(id)) return false;
    let next = left.next();
    while (!next.done && next.value !== id) next = left.next();
    // Past the last saved one, everything has to be new.
    if (next.done && saved.has(id)) return false;
  }
  return true;
}

/** The most ids whose places rise from one to the next. Those without a place are not among them. */
function longestRise(ids: string[], placeOf: (id: string, at: number) => number | undefined): Set<string> {
  interface Link {
    id: string;
    place: number;
    previous: Link | undefined;
  }
  /** For each length, the rise of that length that ends lowest. */
  const rises: Link[] = [];
  ids.forEach((id, at) => {
    const place = placeOf(id, at);
    if (place === undefined) return;
    let [from, to] = [0, rises.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if ((rises[middle]?.place ?? 0) < place) from = middle + 1;
      else to = middle;
    }
    rises[from] = { id, place, previous: rises[from - 1] };
  });
  const found = new Set<string>();
  for (let link = rises.at(-1); link; link = link.previous) found.add(link.id);
  return found;
}
