import { say } from '../../canvas/stage/say';
import { followersOf } from '../../contract/followers';
import type { Asset, ListedAsset } from '../../contract/library';
import { failureText } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { askAppConfirm } from '../../shell/dialogs';
import { asPreview } from '../previews/small-picture';
import { earlierAssets } from './earlier-assets';

/** The library holds no more entries. */
export const MOST_ASSETS = 80;

/** How many of those that go are named. */
const NAMED = 3;

const followers = followersOf('the asset library');

/** The newest first; undefined until somebody wants to see them. */
let assets: readonly ListedAsset[] | undefined;
/** The ids of files that hold no entry any more. */
let damaged: readonly string[] = [];
let loading: Promise<void> | undefined;
/** What still reads the pictures of an entry. */
const uses = new Set<{ id: string; end: Promise<unknown> }>();

/** `run` is called after every change of the library. */
export const followAssets = followers.follow;

/** What is known of the library so far; undefined while it is still to be read. */
export function knownAssets(): readonly ListedAsset[] | undefined {
  return assets;
}

/** How many files of the library hold no entry any more. */
export function damagedAssets(): number {
  return damaged.length;
}

/** All entries, the newest first. Fails with the reason when they cannot be read. */
export async function libraryAssets(): Promise<readonly ListedAsset[]> {
  loading ??= load().catch((failure) => {
    loading = undefined;
    throw failure;
  });
  await loading;
  return assets ?? [];
}

async function load(): Promise<void> {
  await takeEarlierAssets().catch((failure) => say(`早期版本的资产未能全部读入：${failureText(failure)}`, true));
  const list = await request('library:list');
  if (list.unreadable > 0) say(`资产库有 ${list.unreadable} 个资产文件暂时无法读取`, true);
  damaged = list.damaged;
  show(list.assets);
}

async function takeEarlierAssets(): Promise<void> {
  for (const { asset, taken } of earlierAssets()) {
    await request('library:save', { ...asset, preview: await asPreview(asset.preview) });
    taken();
  }
}

/** Stores an entry in front of all others, in the place of the one that has its id. The oldest ones make room. */
export async function storeAsset(asset: Omit<Asset, 'createdAt'>): Promise<void> {
  const [newest] = await libraryAssets();
  // Their dates tell the order of those that come together, too.
  const createdAt = Math.max(Date.now(), (newest?.createdAt ?? 0) + 1);
  await usesEnded(asset.id);
  const stored = await request('library:save', { ...asset, createdAt });
  const others = (assets ?? []).filter(({ id }) => id !== asset.id);
  show([stored, ...others]);
  for (const { id } of others.slice(MOST_ASSETS - 1)) await removeAsset(id);
}

/** Reads an entry and puts it to work. Its pictures stay until that is done, whatever happens to the entry meanwhile. */
export async function useAsset(id: string, run: (asset: Asset) => unknown): Promise<void> {
  const end = request('library:read', id).then(run);
  const use = { id, end };
  uses.add(use);
  try {
    await end;
  } finally {
    uses.delete(use);
  }
}

async function usesEnded(id: string): Promise<void> {
  await Promise.allSettled([...uses].flatMap((use) => (use.id === id ? use.end : [])));
}

export async function removeAsset(id: string): Promise<void> {
  await usesEnded(id);
  await request('library:delete', id);
  show((assets ?? []).filter((asset) => asset.id !== id));
}

/** Lets go of the files that hold no entry any more, if the user agrees. */
export async function removeDamagedAssets(): Promise<void> {
  const isMeant = await askAppConfirm({
    title: '移除损坏的资产文件',
    message: `${damaged.length} 个资产文件的内容已损坏，其中的资产无法恢复。其他资产不受影响。`,
    confirmLabel: '移除',
  });
  if (!isMeant) return;
  for (const id of damaged) await request('library:delete', id);
  damaged = [];
  followers.tell();
}

/** Whether there is room for so many new entries, or the user lets the oldest ones go. */
export async function makesRoomFor(count: number): Promise<boolean> {
  const leaving = (await libraryAssets()).slice(Math.max(0, MOST_ASSETS - count));
  if (leaving.length === 0) return true;
  const named = leaving.slice(0, NAMED).map(({ name }) => `「${name}」`);
  const rest = leaving.length > NAMED ? ` 等 ${leaving.length} 个资产` : '';
  return askAppConfirm({
    title: '资产库已满',
    message: `资产库最多保存 ${MOST_ASSETS} 个资产。继续会删除最早的${named.join('、')}${rest}，无法恢复。可以先导出资产库。`,
    confirmLabel: '删除并继续',
  });
}

function show(next: readonly ListedAsset[]): void {
  assets = next;
  followers.tell();
}
