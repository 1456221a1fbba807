import {
  mediaOutputCacheKey,
  mediaOutputDataURL,
  readShownPicture,
  takeOriginal,
} from '../../canvas/stage/media/outputs';
import { loadImageElement, type Picture, pictureSize } from '../../canvas/stage/media/pictures';
import { nodeById } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { clamp } from '../../contract/numbers';
import { fittedSize } from '../../shell/workers/off-screen';
import { type SoftBox, type SoftItem, type SoftPlacement, softItemPlacements } from './items';
import { boxNow, isSeenOn } from './seen-places';

/** How much more is shown on each side of a box: a share of it, and of the picture at the least. */
const MARGIN = { ofBox: 0.08, least: 0.008 };

/** The most pixels on the longer side of a rendering that is looked at, and of one from which something is cut out to be shown large. */
export const SOURCE_EDGE = 1200;
const SHARP_EDGE = 3072;

/** The most pixels on the longer side of what a list shows of a piece. */
export const CROP_THUMB_EDGE = 240;

/** Up to so many pixels, a piece is cut out of the smaller copy. */
const SMALL_CROP = 320;

const MOST_KEPT = 160;

/** What was cut out, the oldest first. */
const kept = new Map<string, Promise<string>>();

/**
 * A part of a picture with what lies around it, or all of it, as a JPEG. With a shape, its width for its height, so much more
 * is shown that it has that, as far as the picture goes. Empty without a picture.
 */
export function cropImageDataURL(picture: Picture, box: SoftBox | null, edge: number, shape = 0): string {
  const full = pictureSize(picture);
  if (!full.width || !full.height) return '';
  const [x1, y1, x2, y2] = box ?? [0, 0, 1, 1];
  const [across, down] = [widened(x1, x2, full.width), widened(y1, y2, full.height)];
  const [x, width] = reaching(across, down[1] * shape, full.width);
  const [y, height] = reaching(down, shape && across[1] / shape, full.height);
  const canvas = Object.assign(document.createElement('canvas'), fittedSize({ width, height }, edge));
  const pen = canvas.getContext('2d');
  if (!pen) return '';
  pen.imageSmoothingQuality = 'high';
  // What is transparent would be black.
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.drawImage(picture, x, y, width, height, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', 0.88);
}

/** How a piece looks in its rendering, with at most `edge` pixels on the longer side. Empty when nobody knows. */
export function softItemCropDataURL(item: SoftItem, edge = 520): Promise<string> {
  return takeCrop(item, edge)();
}

/**
 * Takes a piece as its rendering shows it now. It is cut out when the answer is called, also when its project has left the
 * canvas by then: with what lies around it, for a place of some shape.
 */
export function takeCrop(item: SoftItem, edge: number): (shape?: number) => Promise<string> {
  const scope = projectScope();
  const seen = scope && seenIn(softItemPlacements(item), scope, edge > SMALL_CROP ? SHARP_EDGE : SOURCE_EDGE);
  if (!seen) return async () => item.cropThumb;
  const { box, name, read } = seen;
  const cut = box.map((side) => Math.round(side * 1000));
  return async (shape = 0) => {
    const key = [scope.project.path, name, ...cut, edge, shape.toFixed(2)].join('|');
    const crop = kept.get(key) ?? cropOf(read, box, edge, shape).catch(() => '');
    if (!kept.has(key)) kept.set(key, crop);
    for (const oldest of kept.keys()) if (kept.size > MOST_KEPT) kept.delete(oldest);
    const found = await crop;
    // It may be readable the next time.
    if (!found) kept.delete(key);
    return found || item.cropThumb;
  };
}

interface Seen {
  box: SoftBox;
  /** What the picture is remembered by. */
  name: string;
  read(): Promise<string>;
}

/** The first place that can still be looked at: as the canvas shows it now, else as it was when the piece was found. */
function seenIn(places: readonly SoftPlacement[], scope: ProjectScope, maxEdge: number): Seen | undefined {
  for (const place of places) {
    const node = nodeById(place.sourceNodeId);
    if (!node || !isSeenOn(node, place)) continue;
    const name = `${node.vdId}|${mediaOutputCacheKey(node)}`;
    const original = takeOriginal(node, maxEdge);
    // Of a file that cannot be read, the canvas may still show enough.
    const read = async () => (await original()) || (scope.isOpen() ? mediaOutputDataURL(node, maxEdge) : '');
    return { box: boxNow(node, place), name, read };
  }
  const [{ picture: source, turned, box } = {}] = places.filter(({ picture }) => picture);
  if (!source || !turned || !box) return undefined;
  const shown = { source, ...turned };
  return { box, name: JSON.stringify(shown), read: () => readShownPicture(scope, shown, maxEdge) };
}

async function cropOf(read: Seen['read'], box: SoftBox, edge: number, shape: number): Promise<string> {
  const picture = await read();
  return picture && cropImageDataURL(await loadImageElement(picture), box, edge, shape);
}

/** Where a part of a side begins and how long it is with its margins, in pixels. */
function widened(from: number, to: number, full: number): [start: number, length: number] {
  const isWhole = from === 0 && to === 1;
  const more = isWhole ? 0 : Math.max(MARGIN.least, (to - from) * MARGIN.ofBox);
  const start = Math.min(full - 1, Math.round(clamp(from - more, 0, 1) * full));
  return [start, clamp(Math.round(clamp(to + more, 0, 1) * full) - start, 1, full - start)];
}

/** The part of a side with as much on both ends of it as makes it so long, as far as there is more. */
function reaching([start, length]: [start: number, length: number], wanted: number, full: number): [number, number] {
  const longer = Math.round(clamp(wanted, length, full));
  return [clamp(Math.round(start - (longer - length) / 2), 0, full - longer), longer];
}
