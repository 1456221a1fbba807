import type { Box } from '../../../canvas/stage/view/box';
import type { BookPicture } from '../plan/book-picture';

/** A text that has been broken into lines. Its box ends with the letters, above and below. */
export interface PageText extends Box {
  lines: PageLine[];
  font: string;
  color: string;
}

export interface PageLine {
  text: string;
  /** Where it begins, and the line that its letters stand on. */
  x: number;
  y: number;
  width: number;
  /** Between its characters, where it is to end where the others do. */
  spacing: number;
}

/** A coloured area or, as narrow as that, a line. */
interface PageArea extends Box {
  fill: string;
  radius?: number;
}

/** A picture of the book's project, or of any address. */
export interface PagePicture extends Box {
  picture: BookPicture;
  /** Whether it fills its place, and loses what stands over, or is seen whole in the middle. */
  fit: 'cover' | 'contain';
  /** What is behind it until it is there, and beside it; nothing without. */
  ground?: string;
}

/** Something that stands on a page, at its place in the page's units. A page is the list of them, the lowest first. */
export type PagePiece = PageText | PageArea | PagePicture;
