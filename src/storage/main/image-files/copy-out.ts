import { constants } from 'node:fs';
import { copyFile, rename, rm } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { asFileName } from '../../../contract/file-names';
import type { Outcome } from '../../../contract/outcome';
import { fileFailureText, patiently } from '../../../desktop/main/disk-troubles';
import { exists, makeFolder } from '../durable-files';
import { contentPath, isBareFileName } from '../file-names';

interface Item {
  /** The stored file. */
  name: string;
  /** What the user calls the picture. */
  label: string;
}

const LONGEST_NAME = 70;

/**
 * Copies stored pictures into a folder of the project, under names that say something to the user. The copies
 * of an earlier time with the same names are replaced.
 */
export async function exportImages(
  projectPath: string,
  items: Item[],
): Promise<Outcome<{ dir: string; copied: number; skipped: number }>> {
  if (items.length === 0) return { ok: false, msg: '没有可导出的图片' };
  const dir = join(projectPath, '导出图片');
  const taken = new Set<string>();
  try {
    await makeFolder(dir);
    for (const { name, label } of items) {
      if (!isBareFileName(name) || !(await exists(contentPath(projectPath, name)))) continue;
      await copyWhole(contentPath(projectPath, name), join(dir, freeName(name, label, taken)));
    }
  } catch (failure) {
    return { ok: false, msg: `导出失败：${fileFailureText(failure)}` };
  }
  return { ok: true, dir, copied: taken.size, skipped: items.length - taken.size };
}

/** The copy's name, and takes it. Some disks do not tell capital letters from small ones. */
function freeName(name: string, label: string, taken: Set<string>): string {
  const extension = extname(name) || '.png';
  const base = asFileName((label || basename(name, extname(name))).replace(/\s+/g, ' '), LONGEST_NAME) || '图片';
  for (let count = 1; ; count += 1) {
    const free = `${base}${count > 1 ? `-${count}` : ''}${extension}`;
    if (taken.has(free.toLowerCase())) continue;
    taken.add(free.toLowerCase());
    return free;
  }
}

/** A copy that is cut off leaves the file that stood there. */
async function copyWhole(from: string, to: string): Promise<void> {
  const temporary = `${to}.tmp`;
  try {
    await copyFile(from, temporary, constants.COPYFILE_FICLONE);
    await patiently(() => rename(temporary, to));
  } catch (failure) {
    await rm(temporary, { force: true }).catch(() => {});
    throw failure;
  }
}
