import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { basename } from 'node:path';
import { ASSET_PICTURES, type StoredAsset } from '../../../contract/library';
import type { Outcome } from '../../../contract/outcome';
import { fileFailureText, patiently } from '../../../desktop/main/disk-troubles';
import { copyFlushed, writeFlushed } from '../../../desktop/main/durable-files';
import { userDataPath } from '../../../desktop/main/files';
import type { PageRoute } from '../../../desktop/main/page-protocol';
import { reducedPictures } from '../decoding/decoder';
import { contentPath, FOR_GOOD, imageDataURL, imageType, isBareFileName } from '../file-names';
import { noteArrival } from './asset-arrivals';
import { endingOf, pictureEnding } from './picture-ending';

const THUMB_EDGE = 360;
/** Larger than the window shows any picture of the library. */
const LARGE_EDGE = 1280;

/** Stores a picture of the asset library, as it is. */
export async function saveAssetImage(dataURL: string, label = ''): Promise<Outcome<StoredAsset>> {
  const [head, type] = /^data:image\/(png|jpg|jpeg|webp);base64,(?=.)/i.exec(dataURL) ?? [];
  const ending = type && `.${type.toLowerCase().replace('jpeg', 'jpg')}`;
  const bytes = Buffer.from(dataURL.slice(head?.length), 'base64');
  try {
    const stored = ending && (await store(ending, label, (path) => writeFlushed(path, bytes, 'wx')));
    return stored ? { ok: true, ...stored } : { ok: false, msg: '缺少可保存的图片数据' };
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
}

/** Stores a stranger's file in the asset library as what its bytes say; null for what is no picture. */
export async function saveForeignPicture(bytes: Buffer): Promise<StoredAsset | null> {
  return store(endingOf(bytes), '', (path) => writeFlushed(path, bytes, 'wx'));
}

/** Stores a copy of a project's picture; null where there is none. */
export async function copyToAssets(projectPath: string, name: string, label = ''): Promise<StoredAsset | null> {
  if (!isBareFileName(name)) return null;
  const source = await contentPath(projectPath, name);
  const ending = await pictureEnding(source).catch(() => '');
  return store(ending, label, (path) => copyFlushed(source, path));
}

/** Adds the file that `write` makes; none for what does not end like a picture. */
async function store(
  ending: string,
  label: string,
  write: (path: string) => Promise<void>,
): Promise<StoredAsset | null> {
  const name = `asset-${randomUUID()}${ending}`;
  if (!isAssetName(name)) return null;
  const path = assetPath(name);
  await mkdir(assetPath(''), { recursive: true });
  await noteArrival(name);
  await write(path);
  const { full, pictures: [small] = [] } = (await reducedPictures(path, [THUMB_EDGE])) ?? {};
  return {
    name,
    thumb: small ? imageDataURL('small.webp', Buffer.from(small)) : '',
    width: full?.width ?? 0,
    height: full?.height ?? 0,
    label: label || '图片素材',
  };
}

export async function readAssetImage(wantedName: string): Promise<Outcome<{ dataURL: string }>> {
  const name = assetName(wantedName);
  if (!name) return { ok: false, msg: '资产图片名称无效' };
  try {
    return { ok: true, dataURL: imageDataURL(name, await readFile(assetPath(name))) };
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
}

export async function deleteAssetImage(wantedName: string): Promise<{ ok: boolean }> {
  const name = assetName(wantedName);
  if (!name) return { ok: false };
  try {
    await rm(assetPath(name), { force: true });
    return { ok: true };
  } catch {
    return { ok: false };
  }
}

/** The file that the page means by an address; null for any other address. */
export function assetFileAt(address: string): string | null {
  const name = address.startsWith(`${ASSET_PICTURES}/`) ? address.slice(ASSET_PICTURES.length + 1) : '';
  return isAssetName(name) ? assetPath(name) : null;
}

/** Serves the pictures of the library to the page, no larger than it shows them: `<name>`. */
export const assetRoute: PageRoute = async (parts) => {
  const path = assetFileAt([ASSET_PICTURES, ...parts].join('/'));
  if (!path) return new Response(null, { status: 404 });
  const headers = { 'cache-control': FOR_GOOD, 'x-content-type-options': 'nosniff' };
  const [picture] = (await reducedPictures(path, [LARGE_EDGE]))?.pictures ?? [];
  if (picture) return new Response(new Uint8Array(picture), { headers: { ...headers, 'content-type': 'image/webp' } });
  // What only the page can decode.
  const type = imageType(path);
  return new Response(await patiently(() => readFile(path)), { headers: { ...headers, 'content-type': type } });
};

/** Where a picture of the library lies. */
export function assetPath(name: string): string {
  return userDataPath('asset-library', 'images', name);
}

/** Whether a name, which can come from anywhere, can be that of a picture in the library. */
export function isAssetName(name: string): boolean {
  return /^asset-[a-z0-9-]+\.(?:png|jpg|jpeg|webp|gif|avif)$/i.test(name);
}

function assetName(wanted: string): string | null {
  const name = basename(wanted);
  return isAssetName(name) ? name : null;
}
