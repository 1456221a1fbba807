import { givePictures, type PictureTarget } from '../../canvas/editing/taking/picture-targets';
import { say } from '../../canvas/stage/say';
import type { Point } from '../../canvas/stage/view/view';
import type { ListedAsset } from '../../contract/library';
import { failureText } from '../../contract/plain';
import { assignAssetImagesToLightExterior } from '../../materials/light/asset-pictures';
import { assignAssetImagesToMaterialSlot } from '../../materials/panel/references';
import { useAsset } from '../store/assets';
import { incomingImages, insertAssetImageGroup } from './place-images';
import { placeWorkflow } from './place-workflow';
import { applyRecipeAsset } from './recipes';

const FAILED: Record<ListedAsset['kind'], string> = {
  workflow: '调用工作流失败：',
  images: '放置图片素材失败：',
  asset: '使用资产失败：',
};

/** Puts an entry to work where that is done without a place. Fails with the reason. */
export function applyAsset({ id, kind }: ListedAsset): Promise<void> {
  return useAsset(id, (asset) => {
    if (kind === 'workflow') return placeWorkflow(asset);
    if (kind === 'images') return insertAssetImageGroup(asset.images ?? []);
    return applyRecipeAsset(asset.recipe);
  });
}

/** Puts an entry on the canvas, its corner at a world point. The user is told of a failure. */
export async function dropAsset({ id, kind }: ListedAsset, at: Point): Promise<void> {
  try {
    await useAsset(id, (asset) => {
      if (kind === 'workflow') return placeWorkflow(asset, at);
      if (kind === 'images') return insertAssetImageGroup(asset.images ?? [], at);
      return applyRecipeAsset(asset.recipe, at, { forceCreate: true });
    });
  } catch (failure) {
    say(`${FAILED[kind]}${failureText(failure)}`, true);
  }
}

/** Gives the pictures of an entry to a part of a panel. The user is told of a failure. */
export async function dropImagesOn({ id }: ListedAsset, target: PictureTarget): Promise<void> {
  const { node, zone } = target;
  const [isLight, isMaterial] = [node.vdType === 'light', node.vdType === 'material'];
  try {
    await useAsset(id, ({ images = [] }) => {
      if (isLight) return assignAssetImagesToLightExterior(images, node.vdId);
      if (isMaterial) return assignAssetImagesToMaterialSlot(images, node.vdId, zone);
      return givePictures(target, { nodes: [], incoming: incomingImages(images) });
    });
  } catch (failure) {
    const what = isLight ? '外景参考设置失败：' : isMaterial ? '材质参考设置失败：' : FAILED.images;
    say(`${what}${failureText(failure)}`, true);
  }
}
