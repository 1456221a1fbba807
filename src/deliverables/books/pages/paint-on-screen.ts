import { pictureSize } from '../../../canvas/stage/media/pictures';
import { drawPieces } from './draw-pieces';
import { loadPagePicture } from './loading';
import type { PagePiece } from './piece';

interface Paper {
  projectPath: string;
  /** How many pixels for each unit of the page. */
  scale: number;
  signal?: AbortSignal | undefined;
}

/** Draws what stands on a page of a project's book. Answers what the pictures are called that could not be read. */
export function paintPage(
  pen: CanvasRenderingContext2D,
  pieces: readonly PagePiece[],
  { projectPath, ...paper }: Paper,
): Promise<string[]> {
  return drawPieces(pen, pieces, {
    ...paper,
    async read(wanted, pixels) {
      const { picture, letGo } = await loadPagePicture(wanted, projectPath, pixels);
      return { drawable: picture, size: pictureSize(picture), letGo };
    },
  });
}
