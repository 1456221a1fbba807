import { type Merge, merged } from '../../../canvas/editing/writing/merged';
import type { LayoutConfig } from '../config/layout-config';
import { keyOf, withKnownWords } from './page-copy';

/** What has become of a book of which two have edited a copy: what was written for a page belongs to its pictures. */
export const mergedBook: Merge<LayoutConfig> = (before, mine, theirs, clash) => {
  const { pictures, words, ...book } = merged(named(before), named(mine), named(theirs), clash);
  return withKnownWords({
    ...book,
    items: pictures.map(({ item }) => item),
    pageCopy: words.map(({ copy }) => ({ ...copy, start: 0 })),
  });
};

/** Pictures and texts by what they are known by: places change, and further pictures come under a text. */
function named(layout: LayoutConfig) {
  const { items, pageCopy, ...book } = withKnownWords(layout);
  return {
    ...book,
    pictures: items.map((item) => ({ id: keyOf(item), item })),
    words: pageCopy.map(({ start, ...copy }) => ({ id: copy.id, copy })),
  };
}
