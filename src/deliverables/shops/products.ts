import { answered } from '../../contract/outcome';
import type { ProductMeta, SavedProductPicture } from '../../contract/products';
import { request } from '../../desktop/seam';

/** Of a product's name, or its brand: a page can say as much as it likes. */
const MOST_LETTERS = 200;

/** Reads a product's page in whatever shop; fails with a sentence for the user. */
export async function readProduct(url: string): Promise<ProductMeta> {
  return inShort(answered(await request('product:read', { url })));
}

/** Makes a product's picture one of a project's; fails with a sentence for the user. */
export async function saveProductPicture(projectPath: string, url: string): Promise<SavedProductPicture> {
  const { name, thumb, width, height } = answered(await request('product:saveImage', { projectPath, url }));
  return { name, thumb, width, height };
}

interface Search {
  /** Told when the marketplace's window has opened, where the user goes on. */
  opened?(): void;
  /** Closes that window. */
  signal?: AbortSignal;
}

/**
 * Looks for a product on the marketplace by its picture, and answers the one that the user opens there, however late. Fails
 * with a sentence for the user when they close the window without one.
 */
export async function findProduct(
  dataURL: string,
  keyword = '',
  { opened, signal }: Search = {},
): Promise<ProductMeta> {
  const waiting = { signal, progress: () => opened?.() };
  return inShort(answered(await request('product:search', { dataURL, keyword }, waiting)).product);
}

function inShort({ link, title, brand, image, price }: ProductMeta): ProductMeta {
  const short = (text: string) => text.replace(/\s+/g, ' ').slice(0, MOST_LETTERS);
  return { link, title: short(title), brand: short(brand), image, price };
}
