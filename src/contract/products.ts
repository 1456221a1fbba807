import type { Call } from './call';
import type { Outcome } from './outcome';

/** What a shop's page says of its product. */
export interface ProductMeta {
  /** The page's whole address. */
  link: string;
  /** Empty where the page says nothing, as are the brand and the picture's address. */
  title: string;
  brand: string;
  image: string;
  /** In the page's currency; 0 where none is told. */
  price: number;
}

/** A product's picture that has become one of the project's. */
export interface SavedProductPicture {
  name: string;
  /** A data URL, 96 pixels wide; empty for a picture that only the page can decode, whose size is 0. */
  thumb: string;
  width: number;
  height: number;
}

export interface ProductRequests {
  'product:read': Call<{ url: string }, Outcome<ProductMeta>>;
  'product:saveImage': Call<{ projectPath: string; url: string }, Outcome<SavedProductPicture>>;
  /** Lasts until the user has opened a product in the marketplace's window, which is told to be open, or has closed that. */
  'product:search': Call<{ dataURL: string; keyword?: string }, Outcome<{ product: ProductMeta }>, 'opened'>;
}
