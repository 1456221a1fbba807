import type { AssetKind, ListedAsset } from '../../contract/library';

/** The name with the first number from 2 on that no entry of the kind has. */
export function uniqueAssetName(
  name: string,
  assets: readonly Pick<ListedAsset, 'name' | 'kind'>[],
  kind: AssetKind,
): string {
  const base = name.trim() || '未命名资产';
  const taken = new Set(assets.flatMap((asset) => (asset.kind === kind ? asset.name : [])));
  let number = 2;
  while (taken.has(`${base} · v${number}`)) number += 1;
  return `${base} · v${number}`;
}
