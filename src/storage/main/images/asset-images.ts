import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Outcome } from '../../../contract/outcome';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { userDataPath } from '../../../desktop/main/files';
import { miniature } from '../decoding/decoder';
import { writeFlushed } from '../durable-files';
import { imageDataURL } from '../file-names';

type SavedAsset = Outcome<{ name: string; thumb: string; width: number; height: number; label: string }>;

const THUMB_WIDTH = 360;

/** Stores a picture of the asset library, as it is. */
export async function saveAssetImage(dataURL: string, label = ''): Promise<SavedAsset> {
  const [head, type] = /^data:image\/(png|jpg|jpeg|webp);base64,(?=.)/i.exec(dataURL) ?? [];
  if (!head || !type) return { ok: false, msg: '缺少可保存的图片数据' };
  const extension = type.toLowerCase().replace('jpeg', 'jpg');
  const name = `asset-${randomUUID()}.${extension}`;
  const bytes = Buffer.from(dataURL.slice(head.length), 'base64');
  try {
    await mkdir(assetPath(''), { recursive: true });
    await writeFlushed(assetPath(name), bytes, 'wx');
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
  const small = await miniature(bytes, THUMB_WIDTH);
  return {
    ok: true,
    name,
    thumb: small ? `data:image/png;base64,${small.png.toString('base64')}` : '',
    width: small?.w ?? 0,
    height: small?.h ?? 0,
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

function assetPath(name: string): string {
  return userDataPath('asset-library', 'images', name);
}

function assetName(wanted: string): string | null {
  const name = basename(wanted);
  return /^asset-[a-z0-9-]+\.(?:png|jpg|jpeg|webp)$/i.test(name) ? name : null;
}
