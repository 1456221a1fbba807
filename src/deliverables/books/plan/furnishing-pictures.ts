import { isStoredPicture } from '../../../canvas/stage/media/pictures';
import { takeCrop } from '../../furnishing/crops';
import { type SoftItem, softItemPlacements } from '../../furnishing/items';
import type { BookPicture } from './book-picture';

/** The pictures of a piece of furnishing, as far as there are any. */
export interface FurnishingPictures {
  product?: BookPicture;
  /** How it looks in its rendering, with as much around it as fills a place of some shape, its width for its height. */
  crop?(shape: number): BookPicture;
}

/** The most pixels on the longer side of what is cut out of a rendering. */
const CROP_EDGE = 700;

export function furnishingPictures(item: SoftItem): FurnishingPictures {
  const { productImage, productThumb, cropThumb } = item;
  const name = item.name || '未命名软装';
  const product = [productImage, productThumb].find(isKept);
  const isSeen = cropThumb !== '' || softItemPlacements(item).length > 0;
  const cut = takeCrop(item, CROP_EDGE);
  return {
    ...(product && { product: { src: product, name: `${name}（商品图）` } }),
    ...(isSeen && {
      crop: (shape: number) => ({
        src: '',
        name: `${name}（效果图）`,
        make: () => cut(shape),
      }),
    }),
  };
}

/** Whether it is with the project: nothing is fetched from the web for a book. */
function isKept(src: string): boolean {
  return /^data:image\//i.test(src) || (src !== '' && isStoredPicture(src));
}
