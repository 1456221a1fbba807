import { readdir } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import type { NodeRecord } from '../../../contract/canvas-state';
import type { Available } from '../../../contract/outcome';
import { isRecord, recordsIn } from '../../../contract/plain';
import { isUpright, recordedTurn } from '../../../contract/turned';
import { readUnlinked } from '../../../desktop/main/links';
import { glanceAtCanvas } from '../canvas/load-canvas';
import { isDrawing, turnedPicture } from '../decoding/decoder';
import { imageDataURL } from '../file-names';
import { readThumbMeta, type ThumbMeta } from '../thumbnails/thumb-meta';
import { thumbCacheInfo, thumbsPath } from '../thumbnails/thumbnail-files';
import { fitsTier } from '../thumbnails/thumbnail-picture';

type Cover = Available<{ dataURL: string; width: number; height: number; name: string; cached: true }>;

const MIN_SIDE = 160;
const LARGEST_TIER = 1024;
/** Among so many pictures a photograph is looked for. */
const MOST_DRAWINGS = 12;

/**
 * A picture for the project's card as it is seen on the canvas, from its stored thumbnails: what was generated before what
 * was imported, and photographs before plans.
 * Reads one file after another, because it stands in the background.
 */
export async function projectCover(projectPath: string): Promise<Cover> {
  if (!projectPath) return { ok: false };
  try {
    const files = new Set(await readdir(await thumbsPath(projectPath)));
    const nodes = await nodesOf(projectPath);
    const cover = (await shownThumbnail(projectPath, nodes, files)) ?? (await largestThumbnail(projectPath, files));
    if (!cover) return { ok: false };
    const { file, width, height, source } = cover;
    const stored = await readUnlinked(await thumbsPath(projectPath, file));
    if (!fitsTier(stored, LARGEST_TIER)) return { ok: false };
    const bytes = await asSeen(stored, extname(file), nodes.find(isShowing(source)));
    return { ok: true, dataURL: imageDataURL(file, bytes), width, height, name: source, cached: true };
  } catch {
    return { ok: false };
  }
}

/** All nodes of the canvas, also those that are merged into a card. */
async function nodesOf(projectPath: string): Promise<NodeRecord[]> {
  const canvas = await glanceAtCanvas(projectPath).catch(() => null);
  const merged = ({ template }: NodeRecord) => (isRecord(template) ? recordsIn(template.nodes) : []) as NodeRecord[];
  return [...(canvas?.state.nodes.values() ?? [])].flatMap((node) => [node, ...merged(node)]);
}

/** Whether a node shows this stored picture. */
function isShowing(name: string) {
  return ({ src, results }: NodeRecord) =>
    [src, ...(Array.isArray(results) ? results : [])].some((source) => nameOf(source) === name);
}

async function asSeen(picture: Buffer, ending: string, node: NodeRecord | undefined): Promise<Buffer> {
  const turned = node && recordedTurn(node);
  const seen = turned && !isUpright(turned) && (await turnedPicture(picture, ending, turned));
  return seen ? Buffer.from(seen) : picture;
}

/** That of the first photograph on the canvas; of the first picture when all are drawings. */
async function shownThumbnail(
  projectPath: string,
  nodes: readonly NodeRecord[],
  files: ReadonlySet<string>,
): Promise<ThumbMeta | null> {
  const drawings: ThumbMeta[] = [];
  for (const name of picturesByRank(nodes)) {
    const meta = await bestThumbnail(projectPath, name, files);
    if (!meta) continue;
    if (!(await isDrawing(await readUnlinked(await thumbsPath(projectPath, meta.file))))) return meta;
    drawings.push(meta);
    if (drawings.length === MOST_DRAWINGS) break;
  }
  return drawings[0] ?? null;
}

/** The largest thumbnail of a picture that is not tiny. */
async function bestThumbnail(projectPath: string, name: string, files: ReadonlySet<string>): Promise<ThumbMeta | null> {
  for (const edge of [LARGEST_TIER, 256, 32]) {
    const place = await thumbCacheInfo(projectPath, name, edge).catch(() => null);
    const meta = place && (await metaOf(projectPath, `${basename(place.base)}.meta.json`, files));
    if (!meta) continue;
    const { width, height } = meta;
    if (!width || !height || Math.max(width, height) >= MIN_SIDE) return meta;
  }
  return null;
}

async function largestThumbnail(projectPath: string, files: ReadonlySet<string>): Promise<ThumbMeta | null> {
  let largest: ThumbMeta | null = null;
  const area = ({ width, height }: ThumbMeta) => width * height;
  for (const name of files) {
    const meta = name.endsWith('.meta.json') && (await metaOf(projectPath, name, files));
    if (meta && (!largest || (area(meta) - area(largest) || meta.edge - largest.edge) > 0)) largest = meta;
  }
  return largest;
}

/** Null for a thumbnail that is not whole. */
async function metaOf(projectPath: string, name: string, files: ReadonlySet<string>): Promise<ThumbMeta | null> {
  const meta = files.has(name) ? await readThumbMeta(await thumbsPath(projectPath, name)) : null;
  return meta?.source && files.has(meta.file) ? meta : null;
}

/** The canvas's stored pictures, newest first within each kind: results, comparisons, layouts, imports. */
function picturesByRank(nodes: readonly NodeRecord[]): Set<string> {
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
