import type { SeenPicture } from '../../../canvas/stage/textures/card-pictures';
import type { Point } from '../../../canvas/stage/view/view';

/** A picture that a book shows: a file of its project, or any address. */
export interface BookPicture extends SeenPicture {
  /** What to call it when it cannot be read. */
  name: string;
  /** Where pieces of the book's furnishing stand in it, in shares of its width and height. */
  marks?: readonly Point[];
  /** For one that is no file: makes it, as an address. */
  make?(): Promise<string>;
  /** Another one for every other look of what is made. */
  version?: string;
}
