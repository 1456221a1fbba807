import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { NodeRecord } from '../../../contract/canvas-state';
import type { Available } from '../../../contract/outcome';
import { isRecord } from '../../../contract/plain';
import { ensureCanvasCache } from '../canvas/load-canvas';
import { fileSize } from '../durable-files';
import { imageDataURL } from '../file-names';
import { smallWebP } from '../images/decoder';
import { contentPath } from '../images/image-store';

type Cover = Available<{ dataURL: string; width: number; height: number; name: string; cached: true }>;

/** A stored thumbnail, with the size of the full picture; 0 when that was not recorded. */
interface Thumbnail {
  source: string;
  file: string;
  tier: number;
  width: number;
  height: number;
}

const MIN_SIDE = 160;
const MADE_SIDE = 1024;

/** A picture for the project's card, from its stored thumbnails: what was generated before what was imported. */
export async function projectCover(projectPath: string): Promise<Cover> {
  if (!projectPath) return { ok: false };
  try {
    const thumbnails = await storedThumbnails(join(projectPath, 'cache', 'thumbs')).catch(() => []);
    if (thumbnails.length === 0) return await madeCover(projectPath);
    const cover = (await shownThumbnail(projectPath, thumbnails)) ?? largestThumbnail(thumbnails);
    const { file, width, height, source } = cover;
    return { ok: true, dataURL: imageDataURL(file, await readFile(file)), width, height, name: source, cached: true };
  } catch {
    return { ok: false };
  }
}

/** Made each time it is asked for, as long as nothing stores thumbnails. */
async function madeCover(projectPath: string): Promise<Cover> {
  const canvas = await ensureCanvasCache(projectPath);
  const [name] = picturesByRank([...(canvas?.state.nodes.values() ?? [])]);
  if (!name) return { ok: false };
  const picture = await smallWebP(contentPath(projectPath, name), MADE_SIDE);
  return { ok: true, dataURL: imageDataURL('cover.webp', picture), width: 0, height: 0, name, cached: true };
}

async function storedThumbnails(folder: string): Promise<Thumbnail[]> {
  const found = await Promise.all((await readdir(folder)).map((name) => readThumbnail(folder, name)));
  return found.flatMap((thumbnail) => thumbnail ?? []);
}

async function readThumbnail(folder: string, name: string): Promise<Thumbnail | null> {
  const tier = Number(/^[0-9a-f]{20}-(1024|256|32)\.meta\.json$/i.exec(name)?.[1]);
  if (!tier) return null;
  try {
    const meta: unknown = JSON.parse(await readFile(join(folder, name), 'utf8'));
    if (!isRecord(meta)) return null;
    const source = nameOf(meta.source);
    const file = join(folder, nameOf(meta.file));
    if (!source || !nameOf(meta.file) || (await fileSize(file)) === null) return null;
    return { source, file, tier, width: side(meta.width), height: side(meta.height) };
  } catch {
    return null;
  }
}

/** The best thumbnail of the first picture on the canvas that has one and is not tiny. */
async function shownThumbnail(projectPath: string, thumbnails: Thumbnail[]): Promise<Thumbnail | undefined> {
  const canvas = await ensureCanvasCache(projectPath).catch(() => null);
  for (const name of picturesByRank([...(canvas?.state.nodes.values() ?? [])])) {
    const [best] = thumbnails
      .filter(
        ({ source, width, height }) => source === name && (!width || !height || Math.max(width, height) >= MIN_SIDE),
      )
      .sort((one, other) => other.tier - one.tier);
    if (best) return best;
  }
  return undefined;
}

function largestThumbnail(thumbnails: Thumbnail[]): Thumbnail {
  const area = ({ width, height }: Thumbnail) => width * height;
  return thumbnails.reduce((best, next) => ((area(next) - area(best) || next.tier - best.tier) > 0 ? next : best));
}

/** The canvas's stored pictures, newest first within each kind: results, comparisons, layouts, imports. */
function picturesByRank(nodes: NodeRecord[]): Set<string> {
  const ofKind = (type: string) => nodes.filter((node) => node.type === type).reverse();
  const sources: unknown[] = [
    ...ofKind('variant').flatMap(({ results, cur }) => {
      if (!Array.isArray(results)) return [];
      return [results[Math.max(0, Math.round(Number(cur) || 0))], ...results];
    }),
    ...ofKind('compare').map(({ genSrc }) => genSrc),
    ...ofKind('layout').flatMap(({ layout }) => {
      const items = isRecord(layout) && Array.isArray(layout.items) ? layout.items : [];
      return items.map((item) => (isRecord(item) ? item.src : undefined));
    }),
    ...ofKind('image').map(({ src }) => src),
  ];
  return new Set(sources.map(nameOf).filter(Boolean));
}

function nameOf(source: unknown): string {
  return typeof source === 'string' ? basename(source) : '';
}

function side(value: unknown): number {
  return Math.max(0, Math.round(Number(value) || 0));
}
