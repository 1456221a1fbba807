import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { ASSET_PREVIEWS, type Asset, assetKindOf, type ListedAsset } from '../../contract/library';
import { asRecord, parseJSON } from '../../contract/plain';
import { turnsByKey } from '../../contract/turns';
import { isMissing, patiently } from '../../desktop/main/disk-troubles';
import { userDataPath, writeWhole } from '../../desktop/main/files';
import { deleteAssetImage } from '../../storage/main';
import { readContent } from './stored-entry';

/*
 * Each entry has a file of its own: a damaged one takes no other along, and on a full disk an entry can still be deleted.
 */

interface Entries {
  /** The newest first. */
  assets: Asset[];
  /** Files that hold no entry any more, by their ids. They stay until the user removes them, and so do all pictures that they may name. */
  damaged: string[];
  /** How many cannot be read at the moment. */
  unreadable: number;
}

/** What the library calls its pictures. */
const PICTURE = /\basset-[a-z\d-]+\.[a-z]+\b/gi;

const { inTurn } = turnsByKey();

export async function readEntries(): Promise<Entries> {
  const names = await readdir(entryPath()).catch((failure) => {
    if (isMissing(failure)) return [];
    throw failure;
  });
  const ids = names.flatMap((name) => (name.endsWith('.json') ? name.slice(0, -'.json'.length) : []));
  const read = await Promise.all(ids.map((id) => readEntry(id).catch(() => undefined)));
  const assets = read.filter((asset) => !!asset);
  const damaged = ids.filter((_id, place) => read[place] === null);
  return {
    assets: assets.sort((one, other) => other.createdAt - one.createdAt || (one.id < other.id ? 1 : -1)),
    damaged,
    unreadable: read.length - assets.length - damaged.length,
  };
}

/** Null for a file that holds no entry. */
export async function readEntry(id: string): Promise<Asset | null> {
  const stored = parseJSON(await patiently(() => readFile(entryPath(id), 'utf8')));
  const content = readContent(stored);
  return content && { ...content, id, createdAt: Number(asRecord(stored).createdAt) || 0 };
}

/** Writes an entry, in the place of the one that has its id. What that alone had of pictures goes. */
export function saveEntry(asset: Asset): Promise<void> {
  return inTurn('library', async () => {
    const before = await readEntry(asset.id).catch(() => null);
    await writeWhole(entryPath(asset.id), JSON.stringify(asset));
    if (before) await deleteUnnamed(filesOf(before));
  });
}

export function dropEntry(id: string): Promise<void> {
  return inTurn('library', async () => {
    // A damaged file may still say which pictures it had.
    const text = await readFile(entryPath(id), 'utf8').catch(() => '');
    await rm(entryPath(id), { force: true });
    await deleteUnnamed(text.match(PICTURE) ?? []);
  });
}

/** Deletes those of these pictures that no entry names. False while that cannot be said. */
export function releaseFiles(files: readonly string[]): Promise<boolean> {
  return inTurn('library', () => deleteUnnamed(files));
}

/** The stored pictures that an entry names. */
export function filesOf({ images = [], pictures = [] }: Pick<Asset, 'images' | 'pictures'>): string[] {
  return [...images, ...pictures].flatMap(({ file }) => file ?? []);
}

export function listed(asset: Asset): ListedAsset {
  const { id, name, category, description, version, createdAt, preview, recipe, graph, images = [] } = asset;
  return {
    id,
    name,
    category,
    description,
    version,
    createdAt,
    preview: preview && `${ASSET_PREVIEWS}/${id}/${createdAt}`,
    ...(recipe && { recipe }),
    kind: assetKindOf(asset),
    nodes: graph?.nodes.length ?? 0,
    edges: graph?.edges.length ?? 0,
    images: images.length,
    cover: images.find(({ file }) => file)?.file ?? '',
    isIncomplete: asset.kind === 'images' && (!images.length || images.some(({ file, missing }) => missing || !file)),
  };
}

async function deleteUnnamed(files: readonly string[]): Promise<boolean> {
  if (files.length === 0) return true;
  const { assets, damaged, unreadable } = await readEntries();
  if (damaged.length + unreadable > 0) return false;
  const named = new Set(assets.flatMap(filesOf));
  for (const file of files) if (!named.has(file)) await deleteAssetImage(file);
  return true;
}

function entryPath(id?: string): string {
  const folder = userDataPath('asset-library', 'entries');
  return id === undefined ? folder : join(folder, `${id}.json`);
}
