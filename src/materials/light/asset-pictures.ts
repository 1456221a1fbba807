import { nodeById } from '../../canvas/stage/node-list';
import { request } from '../../desktop/seam';
import { isLightNode } from './light-node';
import { applyLightExteriorDataURL } from './window-picture';

/** A picture of the asset library, as far as its record says something of it. */
interface AssetPicture {
  dataURL?: string;
  /** The stored original. */
  file?: string;
  preview?: string;
  label?: string;
  name?: string;
}

/** Makes the first picture of an asset the view of a light. Fails with the reason. */
export async function assignAssetImagesToLightExterior(
  images: readonly (AssetPicture | null | undefined)[],
  nodeId: string,
): Promise<void> {
  const node = nodeById(nodeId);
  if (!isLightNode(node)) throw new Error('找不到目标光影节点');
  const image = images.find((each) => !!each);
  if (!image) throw new Error('资产中没有可用图片');
  const { dataURL, file, preview, label, name } = image;
  const picture = dataURL || (file && (await readFile(file))) || preview;
  if (!picture) throw new Error('资产图片原文件不可用');
  await applyLightExteriorDataURL(node, picture, label || name || '资产库外景图');
}

async function readFile(name: string): Promise<string> {
  const answer = await request('asset:readImage', name).catch(() => null);
  return answer?.ok ? answer.dataURL : '';
}
