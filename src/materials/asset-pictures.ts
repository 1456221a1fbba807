import { request } from '../desktop/seam';

/** A picture of the asset library, as far as its record says something of it. */
export interface AssetPicture {
  dataURL?: string;
  /** The stored original. */
  file?: string;
  preview?: string;
  label?: string;
  name?: string;
}

/** The first picture of an asset as a data URL, and what it is called. Fails with the reason. */
export async function readAssetPicture(
  images: readonly (AssetPicture | null | undefined)[],
): Promise<{ picture: string; label: string }> {
  const image = images.find((each) => !!each);
  if (!image) throw new Error('资产中没有可用图片');
  const { dataURL, file, preview, label, name } = image;
  const picture = dataURL || (file && (await readFile(file))) || preview;
  if (!picture) throw new Error('资产图片原文件不可用');
  return { picture, label: label || name || '' };
}

async function readFile(name: string): Promise<string> {
  const answer = await request('asset:readImage', name).catch(() => null);
  return answer?.ok ? answer.dataURL : '';
}
