import { type Merge, merged } from '../../canvas/editing/writing/merged';
import { mergeSoftItems } from './extraction/merging';
import type { SoftConfig, SoftItem } from './items';

/**
 * What has become of a list of which two have edited a copy. What was found in the renderings meanwhile can be a piece that the
 * user has just written down: it is listed once.
 */
export const mergedList: Merge<SoftConfig> = (before, mine, theirs, clash) => {
  const known = idsOf([...before.items, ...mine.items]);
  const isFound = ({ id }: SoftItem) => !known.has(id);
  const list = merged(before, mine, { ...theirs, items: theirs.items.filter((item) => !isFound(item)) }, clash);
  const listed = idsOf(theirs.items);
  const own = list.items.filter(({ id }) => !listed.has(id));
  const { items } = mergeSoftItems(own, theirs.items.filter(isFound));
  const now = new Map(items.map((item) => [item.id, item]));
  const rows = list.items.map((item) => now.get(item.id) ?? item);
  return { ...list, items: [...rows, ...items.slice(own.length)] };
};

function idsOf(items: readonly SoftItem[]): Set<string> {
  return new Set(items.map(({ id }) => id));
}
