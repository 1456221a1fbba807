import { say } from '../../canvas/stage/say';
import { type AssetImage, assetKindOf, type IncomingAsset } from '../../contract/library';
import { failureText } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { lasting } from '../../shell/lasting-work';
import { drawnAssetPreview } from '../previews/asset-preview';
import { asPreview } from '../previews/small-picture';
import { uniqueAssetName } from '../saving/names';
import { libraryAssets, MOST_ASSETS, makesRoomFor, storeAsset } from '../store/assets';

/** Writes the whole library into a file, where the user wants it. */
export async function exportAssets(): Promise<void> {
  if ((await libraryAssets()).length === 0) {
    say('还没有工作流资产', true);
    return;
  }
  try {
    const count = await lasting({ scope: null, running: 1, job: '资产导出' }, request('library:export'));
    if (count) say(`已导出 ${count} 个资产，图片素材已包含原图`);
  } catch (failure) {
    say(`导出资产失败：${failureText(failure)}`, true);
  }
}

/** Adds what exchange files hold to the library. Entries that are here stay, unless the user lets the oldest go. */
export async function importAssets(): Promise<void> {
  let left: IncomingAsset[] = [];
  let count = 0;
  try {
    const progress = () => say('正在读取资产文件…');
    const reading = request('library:import', undefined, { progress });
    const incoming = await lasting({ scope: null, running: 1, job: '资产导入' }, reading);
    if (!incoming) return;
    left = incoming;
    if (!(await makesRoomFor(left.length))) return;
    const missing = left.reduce((sum, asset) => sum + asset.missing, 0);
    // Those that come first would have to go again at once.
    const surplus = incoming.slice(0, -MOST_ASSETS);
    for (const asset of incoming.slice(surplus.length)) {
      await addAsset(asset);
      count += 1;
      left = [...surplus, ...incoming.slice(surplus.length + count)];
    }
    say(`已导入 ${count} 个资产${missing ? `，${missing} 张旧素材缺少原图，请重新保存` : ''}`);
    if (surplus.length > 0) say(`资产库最多保存 ${MOST_ASSETS} 个资产，${surplus.length} 个没有导入`, true);
  } catch (failure) {
    say(`工作流文件读取失败：${failureText(failure)}${count ? `（已导入 ${count} 个资产）` : ''}`, true);
  } finally {
    await releaseAssets(left);
  }
}

/** What has been stored for entries that do not come. */
async function releaseAssets(assets: readonly IncomingAsset[]): Promise<void> {
  const pictures = assets.flatMap((asset) => [...(asset.images ?? []), ...(asset.pictures ?? [])]);
  const files = pictures.flatMap(({ file }) => file ?? []);
  if (files.length > 0) await request('library:release', files);
}

async function addAsset({ missing, ...asset }: IncomingAsset): Promise<void> {
  const kind = assetKindOf(asset);
  const name = uniqueAssetName(asset.name || '导入资产', await libraryAssets(), kind);
  const images = asset.images && (await Promise.all(asset.images.map((image) => asHere(image, asset.name))));
  const preview =
    images?.find((image) => image.preview)?.preview ||
    (await asPreview(asset.preview)) ||
    drawnAssetPreview({ ...asset, kind, name });
  // Several can come within a millisecond.
  const id = `wf${Date.now().toString(36)}${crypto.randomUUID().slice(0, 8)}`;
  await storeAsset({ ...asset, id, name, preview, ...(images && { images }) });
}

/** Earlier versions wrote a whole photograph as the preview of some pictures. */
async function asHere(image: AssetImage, setName: string): Promise<AssetImage> {
  return { ...image, label: image.label || setName || '图片素材', preview: await asPreview(image.preview) };
}
