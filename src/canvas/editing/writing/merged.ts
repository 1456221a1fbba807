import { asRecord, isRecord } from '../../../contract/plain';

/** `clash` is called where both have changed the same thing, each in another way. */
export type Merge<Content> = (before: Content, mine: Content, theirs: Content, clash?: () => void) => Content;

/**
 * What a thing has become when two have gone on with it, each on a copy. What only one of them has changed is as that one has
 * it, down to single fields, and to single items of its lists; what both have changed is as in `mine`. All is plain data.
 */
export function merged<Content>(before: Content, mine: Content, theirs: Content, clash?: () => void): Content {
  return either(before, mine, theirs, clash) as Content;
}

function either(before: unknown, mine: unknown, theirs: unknown, clash?: () => void): unknown {
  if (isSame(mine, before)) return theirs;
  if (isSame(theirs, before) || isSame(mine, theirs)) return mine;
  if (isRecord(mine) && isRecord(theirs)) {
    const was = asRecord(before);
    const names = Object.keys({ ...theirs, ...mine });
    return Object.fromEntries(names.map((name) => [name, either(was[name], mine[name], theirs[name], clash)]));
  }
  if (areItems(mine) && areItems(theirs)) return mergedItems(areItems(before) ? before : [], mine, theirs, clash);
  clash?.();
  return mine;
}

/** Whether two plain values say the same, in whatever order their fields stand. */
export function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((item, place) => isSame(item, other[place]));
  }
  if (!isRecord(one) || !isRecord(other)) return false;
  return Object.keys({ ...one, ...other }).every((name) => isSame(one[name], other[name]));
}

/** Numbers say something by their places: such a list is one value. */
function areItems(value: unknown): value is (string | Record<string, unknown>)[] {
  return Array.isArray(value) && value.every((item) => typeof item === 'string' || isRecord(item));
}

type Items = readonly unknown[];

/** The order is that of whoever has changed it. */
function mergedItems(before: Items, mine: Items, theirs: Items, clash?: () => void): unknown[] {
  const [was, own, other] = [byName(before), byName(mine), byName(theirs)];
  const isMyOrder = !isSame(
    [...own.keys()].filter((name) => was.has(name)),
    [...was.keys()].filter((name) => own.has(name)),
  );
  const names = isMyOrder ? woven(own, other) : woven(other, own);
  return names.flatMap((name) => {
    const [item, owned, others] = [was.get(name), own.get(name), other.get(name)];
    if (owned !== undefined && others !== undefined) return [either(item, owned, others, clash)];
    // One has taken it out; what I have changed since stays all the same.
    if (item !== undefined && (owned === undefined || isSame(owned, item))) return [];
    return [owned ?? others];
  });
}

function byName(items: Items): Map<string, unknown> {
  return new Map(items.map((item) => [nameOf(item), item]));
}

/** What has no id is known by all that it says. */
function nameOf(item: unknown): string {
  const { id } = asRecord(item);
  return typeof id === 'string' && id ? id : JSON.stringify(item);
}

/** The names of one list, and behind its neighbour each that only the other has. */
function woven(list: ReadonlyMap<string, unknown>, more: ReadonlyMap<string, unknown>): string[] {
  const names = [...list.keys()];
  let last = -1;
  for (const name of more.keys()) {
    const place = names.indexOf(name);
    last = place < 0 ? last + 1 : place;
    if (place < 0) names.splice(last, 0, name);
  }
  return names;
}
