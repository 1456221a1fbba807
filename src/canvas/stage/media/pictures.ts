import type { Turned } from '../../../contract/turned';
import { fittedSize } from '../../../shell/workers/off-screen';
import { cssVar } from '../theme-colors';

/** What a decoded picture carries of the one that it was made from. */
interface PictureFields {
  /** The full size, where it is known: a thumbnail is smaller. */
  _vdNaturalWidth?: number;
  _vdNaturalHeight?: number;
  /** The stored file or the address. */
  _vdSrc?: string;
  /** It only stands in for a picture, and must not be taken for one. */
  _vdCanvasPlaceholder?: true;
}

/** Anything decoded that can be drawn: an element, a canvas or a bitmap. */
export type Picture = (HTMLImageElement | HTMLCanvasElement | ImageBitmap) & PictureFields;

/** How a node turns and mirrors its picture. */
export type MediaTransform = Turned;

/** As a picture is stored. */
export const UPRIGHT: MediaTransform = { rotation: 0, flipX: false, flipY: false };

export interface Size {
  width: number;
  height: number;
}

let placeholder: HTMLCanvasElement | undefined;

/**
 * Where the page finds a node's picture: a stored file of the project, by its name. A source that is
 * an address already stays as it is.
 */
export function pictureAddress(projectPath: string, source: string): string {
  if (!isStoredPicture(source)) return source;
  return `pictures/${encodeURIComponent(projectPath)}/${encodeURIComponent(source)}`;
}

/** Whether a picture's source names a file of its project, and is no address. */
export function isStoredPicture(source: string): boolean {
  return !/^(data:image\/|blob:|[a-z][\w+.-]*:\/\/)/i.test(source);
}

/** Whether a picture still lies with whoever has made it, where the page does not look. */
export function isOnTheWeb(source: string): boolean {
  return /^https?:\/\//i.test(source);
}

/** The decoded picture of any address; fails with a message that can be shown. */
export function loadImageElement(address: string): Promise<HTMLImageElement> {
  return decode(address, '图片加载失败');
}

export function loadDataURLImage(dataURL: string): Promise<HTMLImageElement> {
  return decode(dataURL, '图片解码失败');
}

export function isPicture(value: unknown): value is Picture {
  return value instanceof HTMLImageElement || value instanceof HTMLCanvasElement || value instanceof ImageBitmap;
}

/** The full size of a decoded picture. */
export function pictureSize(picture: Picture): Size {
  if (picture instanceof HTMLImageElement) return { width: picture.naturalWidth, height: picture.naturalHeight };
  return { width: picture.width, height: picture.height };
}

/** The full size of the picture that this one was made from, as far as it is known. */
export function naturalSize(picture: Picture): Size {
  const { _vdNaturalWidth: width, _vdNaturalHeight: height } = picture;
  return width && height ? { width, height } : pictureSize(picture);
}

/** The picture with at most `longestSide` pixels on its longer side; one that is small enough is itself. */
export function displayCopy<Source extends Picture>(picture: Source, longestSide: number): Source | HTMLCanvasElement {
  const full = pictureSize(picture);
  if (Math.max(full.width, full.height) <= longestSide) return picture;
  const canvas = Object.assign(document.createElement('canvas'), fittedSize(full, longestSide));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('图片加载失败');
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** The whole picture on a canvas of its own. */
export function canvasOf(picture: Picture): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), pictureSize(picture));
  canvas.getContext('2d')?.drawImage(picture, 0, 0);
  return canvas;
}

/** What every node shows until its own picture is there: one canvas of 64 × 64, shared by all. */
export function placeholderPicture(): HTMLCanvasElement {
  if (!placeholder) {
    // The scene graph puts a load listener for each node on a picture that does not call itself complete, and
    // thousands on one canvas are slow to add.
    placeholder = Object.assign(document.createElement('canvas'), {
      complete: true,
      src: 'placeholder',
      _vdCanvasPlaceholder: true,
    });
    placeholder.width = 64;
    placeholder.height = 64;
    drawPlaceholder();
  }
  return placeholder;
}

/**
 * Draws the placeholder in the colours of the current theme, for all who show it. It has no line of its own: over a
 * whole card each of its pixels grows to ten, and the card has a border.
 */
export function drawPlaceholder(): void {
  const context = placeholder?.getContext('2d');
  if (!context) return;
  const gradient = context.createLinearGradient(0, 0, 64, 64);
  gradient.addColorStop(0, cssVar('--raised', '#f0ede9'));
  gradient.addColorStop(1, cssVar('--panel', '#ffffff'));
  context.fillStyle = gradient;
  context.fillRect(0, 0, 64, 64);
}

async function decode(address: string, message: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = address;
  try {
    await image.decode();
  } catch (cause) {
    throw new Error(message, { cause });
  }
  return image;
}
