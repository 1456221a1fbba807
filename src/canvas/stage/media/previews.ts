import Konva from 'konva';
import type { CanvasNode } from '../canvas-node';
import { nodeKind } from '../node-kinds';
import { bake } from './decoding/baking';
import { isPicture, type Picture, pictureSize } from './pictures';
import { getSourcePreviewImage } from './runtimes';
import { mediaNodeSource, mediaNodeTransform, mediaSourceToken, mediaTransformToken } from './sources';

const QUALITY = 0.72;
const THUMB_QUALITY = 0.76;

/** Small pictures by source and size, for as long as the page lives: a source never changes what it shows. */
const resolvedThumbCache = new Map<string, Promise<string>>();

/** A part of a picture in its own pixels. */
interface Region {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A decoded picture as a small JPEG; empty for one without a size. */
export function thumbDataURLFromElement(picture: Picture, edge = 96, quality = QUALITY): string {
  const { width, height } = pictureSize(picture);
  return jpeg(picture, { x: 0, y: 0, width, height }, edge / Math.max(width, height), quality);
}

/** What a plain picture's node shows, as an address; empty while it shows none. */
export function displayThumbDataURL(node: CanvasNode): string {
  const shown = node instanceof Konva.Image ? ownPicture(node.image()) : null;
  if (shown instanceof HTMLImageElement && shown.src) return shown.src;
  return shown ? thumbDataURLFromElement(shown, Number.POSITIVE_INFINITY) : '';
}

/** What a card shows of its picture, the first that it draws, as a small JPEG with at most `edge` pixels across; empty while it shows none. */
export function cardPreviewDataURL(card: CanvasNode, edge = 96): string {
  const main = card instanceof Konva.Group ? card.findOne<Konva.Image>('Image') : undefined;
  const shown = ownPicture(main?.image());
  if (!main || !shown) return '';
  const crop = main.crop();
  const region = crop?.width && crop.height ? crop : { x: 0, y: 0, ...pictureSize(shown) };
  return jpeg(shown, region, edge / Math.max(1, region.width), QUALITY);
}

/** A small JPEG of a node's picture, from wherever it can be had; empty when there is none. */
export function resolveMediaThumbDataURL(node: CanvasNode | null | undefined, edge = 96): Promise<string> {
  return resolveThumb(node, edge, async (picture) => thumbDataURLFromElement(picture, edge, THUMB_QUALITY));
}

/**
 * A small JPEG of a node's picture, turned and mirrored as the canvas shows it, and as it leaves the canvas; empty when
 * there is none.
 */
export function turnedMediaThumbDataURL(node: CanvasNode | null | undefined, edge = 96): Promise<string> {
  const look = { ...mediaNodeTransform(node), maxEdge: edge };
  if (!look.rotation && !look.flipX && !look.flipY) return resolveMediaThumbDataURL(node, edge);
  const turn = (picture: Picture) =>
    bake(picture, pictureSize(picture), {
      ...look,
      type: 'image/jpeg',
      quality: THUMB_QUALITY,
      background: '#ffffff',
    });
  return resolveThumb(node, edge, turn, mediaTransformToken(node));
}

function resolveThumb(
  node: CanvasNode | null | undefined,
  edge: number,
  draw: (picture: Picture) => Promise<string>,
  look = '',
): Promise<string> {
  if (!node) return Promise.resolve('');
  const source = mediaNodeSource(node);
  const key = [source ? mediaSourceToken(source) : node.vdId, edge, look].join('|');
  const known = resolvedThumbCache.get(key);
  if (known) return known;
  const thumb = pictureFor(node, source, edge).then((picture) => (picture ? draw(picture) : ''));
  resolvedThumbCache.set(key, thumb);
  // The next one who asks finds it made, or tries again.
  void thumb.then((made) => made || resolvedThumbCache.delete(key));
  return thumb;
}

async function pictureFor(node: CanvasNode, source: string, edge: number): Promise<Picture | null> {
  const picture = await getSourcePreviewImage(source, edge).catch((failure) => {
    console.warn('[images] a picture cannot be read', failure);
    return null;
  });
  return picture ?? ownPicture(nodeKind(node.vdType)?.pictures?.element?.(node));
}

/** What is shown, unless it only stands in for a picture. */
function ownPicture(shown: unknown): Picture | null {
  return isPicture(shown) && !shown._vdCanvasPlaceholder ? shown : null;
}

function jpeg(picture: Picture, { x, y, width, height }: Region, scale: number, quality: number): string {
  if (!width || !height) return '';
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d');
  canvas.width = Math.max(1, Math.round(width * Math.min(1, scale)));
  canvas.height = Math.max(1, Math.round(height * Math.min(1, scale)));
  if (!context) return '';
  context.imageSmoothingQuality = 'high';
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(picture, x, y, width, height, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', quality);
}
