import { followersOf } from '../../contract/followers';

/** What the left drawer shows: the pictures of the open project, or a part of the library. */
export const ASSET_SCOPES = { project: '项目资源', common: '通用资产', workflow: '工作流' } as const;

export type AssetScope = keyof typeof ASSET_SCOPES;

const followers = followersOf('the scope of the asset library');

let scope: AssetScope = 'project';

export const followAssetScope = followers.follow;

export function assetScope(): AssetScope {
  return scope;
}

export function setAssetScope(next: AssetScope): void {
  scope = next;
  followers.tell();
}
