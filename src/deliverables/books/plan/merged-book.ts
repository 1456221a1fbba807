import { type Merge, merged } from '../../../canvas/editing/writing/merged';
import type { LayoutConfig } from '../config/layout-config';
import { keyOf } from './page-copy';

/** What has become of a book of which two have edited a copy: what was written for a page belongs to its picture. */
export const mergedBook: Merge<LayoutConfig> = (before, mine, theirs, clash) => {
  const { pictures, ...book } = merged(withPictures(before), withPictures(mine), withPictures(theirs), clash);
  return {
    ...book,
    items: pictures.map(({ item }) => item),
    pageCopy: pictures.flatMap(({ words }, start) => (words ? { ...words, start } : [])),
  };
};

function withPictures({ items, pageCopy, ...book }: LayoutConfig) {
  const pictures = items.map((item, place) => {
    const copy = pageCopy.find(({ start }) => start === place);
    return { id: keyOf(item), item, words: copy && { ...copy, start: 0 } };
  });
  return { ...book, pictures };
}
