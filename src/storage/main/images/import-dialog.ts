import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Outcome } from '../../../contract/outcome';
import type { ChosenImage, StoredPicture } from '../../../contract/requests';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { headerSize } from '../decoding/decoder';
import { imageDataURL } from '../file-names';
import { askForPaths } from '../open-dialog';
import { copyImageFile } from './new-images';

/** All files that the user has chosen to be stored. The page names them by their places here, and no others. */
const chosen: string[] = [];

/** Lets the user choose pictures. They are examined when they are stored. */
export async function importImages(): Promise<Array<{ name: string; dataURL: string }>> {
  return Promise.all((await askForImages()).map(readChosen));
}

/** Lets the user choose pictures that `writeChosenImage` then stores, one after another. */
export async function chooseImages(): Promise<ChosenImage[]> {
  const paths = await askForImages();
  return Promise.all(
    paths.map(async (path) => ({ name: basename(path), place: chosen.push(path) - 1, size: await headerSize(path) })),
  );
}

/** Stores a file that the user has chosen. */
export async function writeChosenImage(projectPath: string, place: number): Promise<Outcome<StoredPicture>> {
  try {
    return await copyImageFile(projectPath, chosen[place] ?? '');
  } catch (failure) {
    return { ok: false, msg: `文件无法读取：${fileFailureText(failure)}` };
  }
}

async function askForImages(): Promise<string[]> {
  const paths = await askForPaths('pictures', {
    title: '导入图片',
    properties: ['openFile', 'multiSelections'],
    filters: [{ name: '图片', extensions: ['png', 'jpg', 'jpeg', 'webp'] }],
  });
  return paths ?? [];
}

async function readChosen(path: string): Promise<{ name: string; dataURL: string }> {
  const name = basename(path);
  try {
    return { name, dataURL: imageDataURL(name, await readFile(path)) };
  } catch (failure) {
    throw new Error(`无法读取 ${name}：${fileFailureText(failure)}`);
  }
}
