import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { imageDataURL } from '../file-names';
import { askForPaths } from '../open-dialog';

/** Lets the user choose pictures. They are examined when they are stored. */
export async function importImages(): Promise<Array<{ name: string; dataURL: string }>> {
  const paths = await askForPaths({
    title: '导入图片',
    properties: ['openFile', 'multiSelections'],
    filters: [{ name: '图片', extensions: ['png', 'jpg', 'jpeg', 'webp'] }],
  });
  return Promise.all((paths ?? []).map(readChosen));
}

async function readChosen(path: string): Promise<{ name: string; dataURL: string }> {
  const name = basename(path);
  try {
    return { name, dataURL: imageDataURL(name, await readFile(path)) };
  } catch (failure) {
    throw new Error(`无法读取 ${name}：${fileFailureText(failure)}`);
  }
}
