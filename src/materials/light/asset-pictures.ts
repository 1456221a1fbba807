import { nodeById } from '../../canvas/stage/node-list';
import { type AssetPicture, readAssetPicture } from '../asset-pictures';
import { isLightNode } from './light-node';
import type { WindowPicture } from './light-settings';
import { applyLightExteriorDataURL } from './window-picture';

/** Makes the first picture of an asset the view of a light. Fails with the reason. */
export async function assignAssetImagesToLightExterior(
  images: readonly (AssetPicture | null | undefined)[],
  nodeId: string,
): Promise<WindowPicture | null> {
  const node = nodeById(nodeId);
  if (!isLightNode(node)) throw new Error('找不到目标光影节点');
  const { picture, label } = await readAssetPicture(images);
  return applyLightExteriorDataURL(node, picture, label || '资产库外景图', '已把资产图片设为窗外外景');
}
