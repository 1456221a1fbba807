/*
 * Checks how entries from several places are sorted into sections and set beside one another. Each
 * case lists the entries and the names expected for `add` and `view`, in that order.
 */
import { expect, test } from 'vitest';
import { inSections, type Placed } from './list-sections';

type Entry = Placed<'add' | 'view'>;

// In the last case, `c` names an entry of the other section and so stands free. `a` and `b` only
// name each other and are left for the end: placing `a` first places `b`, which wants to be before
// it, hence `b`, `a`.
test.each<[what: string, entries: Entry[], shown: string[][]]>([
  [
    'sections have their order, and entries that in which they came',
    [
      { section: 'view', id: 'fit' },
      { section: 'add', id: 'import' },
      { section: 'view', command: 'arrange' },
    ],
    [['import'], ['fit', 'arrange']],
  ],
  [
    'several beside the same one stand as they came, whether it came before or after them',
    [
      { section: 'add', id: 'light', after: 'note' },
      { section: 'add', id: 'soft', after: 'light' },
      { section: 'add', command: 'note' },
      { section: 'add', id: 'import', before: 'note' },
      { section: 'add', id: 'paste', before: 'note' },
      { section: 'add', id: 'plan', after: 'note' },
    ],
    [['import', 'paste', 'note', 'light', 'soft', 'plan'], []],
  ],
  [
    'none is lost: beside one that is elsewhere or nowhere, with the name of another, or in a circle',
    [
      { section: 'add', id: 'a', before: 'b' },
      { section: 'add', id: 'b', before: 'a' },
      { section: 'add', id: 'c', after: 'fit' },
      { section: 'add', id: 'd', before: 'nobody' },
      { section: 'add', id: 'd', after: 'd' },
      { section: 'add' },
      { section: 'view', id: 'fit' },
    ],
    [['c', 'd', 'd', '', 'b', 'a'], ['fit']],
  ],
])('%s', (_, entries, shown) => {
  // An entry with neither name shows as an empty string, so its loss would still be noticed.
  const names = inSections(['add', 'view'], entries).map((section) =>
    section.map(({ id, command }) => id ?? command ?? ''),
  );
  expect(names).toEqual(shown);
});
