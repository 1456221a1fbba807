import type { ThumbTier } from '../../../contract/canvas-state';

/** Where a picture can be had: at an address, or as a data URL. */
interface PictureAnswer {
  ok: boolean;
  url?: string;
  dataURL?: string;
  msg?: string;
}

export interface ThumbAnswer extends PictureAnswer {
  /** The full size of the picture; 0 or missing where it is not known. */
  width?: number;
  height?: number;
}

/** Where a project's pictures are read and its thumbnails kept, and how many of both are held decoded. */
export interface ImageRuntimeOptions {
  read(src: string): Promise<PictureAnswer>;
  readThumb?(src: string, tier: ThumbTier): Promise<ThumbAnswer>;
  writeThumb?(
    src: string,
    tier: ThumbTier,
    payload: { dataURL: string; width: number; height: number },
  ): Promise<{ ok: boolean }>;
  fullBudgetBytes?: number;
  thumbBudgetBytes?: number;
}
