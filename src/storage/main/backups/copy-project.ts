import { constants } from 'node:fs';
import { chmod, copyFile, lstat, mkdir, readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { isMissing, patiently } from '../../../desktop/main/disk-troubles';
import { exists, writeFlushed } from '../../../desktop/main/durable-files';
import { lookAt, placeIn, readUnlinked } from '../../../desktop/main/links';
import { withCanvasLock } from '../canvas/canvas-lock';
import { canvasFilePaths, canvasFolder } from '../canvas/canvas-paths';
import { projectFilePath } from '../projects/project-file';

const OWNER_WRITES = 0o200;

/** A project as it is at one moment, though it may be worked on while it is copied. */
interface ProjectSurvey {
  folder: string;
  /** The canvas files, by their place in the folder. */
  canvas: ReadonlyMap<string, Buffer>;
  entries: TreeEntry[];
  /** The size of everything that is listed. */
  bytes: number;
}

/** A file or folder, by its place in the project folder. */
interface TreeEntry {
  path: string;
  isFolder: boolean;
  size: number;
  mode: number;
}

/**
 * Reads the canvas and lists everything else, in this order: so every picture that the canvas shows is listed.
 * Thumbnails are made again when they are missing, and are left out.
 */
export async function surveyProject(folder: string): Promise<ProjectSurvey> {
  const canvas = await withCanvasLock(folder, () => readCanvasFiles(folder));
  const entries: TreeEntry[] = [];
  await listFolder(folder, '', entries);
  return { folder, canvas, entries, bytes: entries.reduce((sum, { size }) => sum + size, 0) };
}

/** Copies what was found into a new folder, without the project file: that is the caller's, and comes last. */
export async function copyProjectTree(
  { folder, canvas, entries }: ProjectSurvey,
  target: string,
  shouldCopy: (path: string) => boolean,
): Promise<void> {
  // Also those canvas files that were not there yet when the canvas was read.
  const apart = [projectFilePath(folder), ...Object.values(canvasFilePaths(folder))].map((path) =>
    relative(folder, path),
  );
  for (const entry of entries) {
    const { path, isFolder } = entry;
    if (apart.includes(path) || !shouldCopy(path)) continue;
    if (isFolder) await mkdir(join(target, path));
    else await unlessRemoved(folder, path, () => copyFileOf(folder, target, entry));
  }
  for (const [path, bytes] of canvas) await writeFlushed(join(target, path), bytes, 'wx');
}

/** A base file and a journal of different moments do not belong together. */
async function readCanvasFiles(folder: string): Promise<Map<string, Buffer>> {
  const files = new Map<string, Buffer>();
  await lookAt(canvasFolder(folder));
  for (const path of Object.values(canvasFilePaths(folder))) {
    if (await exists(path)) files.set(relative(folder, path), await patiently(() => readUnlinked(path)));
  }
  return files;
}

/**
 * Adds everything below a folder, each folder before its content. Links and devices are left out. Each is asked for what
 * it is: in a list, Windows calls all a link that a cloud drive keeps.
 */
async function listFolder(root: string, folder: string, entries: TreeEntry[]): Promise<void> {
  for (const name of await readdir(join(root, folder))) {
    const path = join(folder, name);
    if (path.toLowerCase() === 'cache') continue;
    await unlessRemoved(root, path, async () => {
      const found = await lstat(join(root, path));
      if (found.isDirectory()) {
        entries.push({ path, isFolder: true, size: 0, mode: 0 });
        await listFolder(root, path, entries);
      } else if (found.isFile()) {
        entries.push({ path, isFolder: false, size: found.size, mode: found.mode });
      }
    });
  }
}

async function copyFileOf(folder: string, target: string, { path, mode }: TreeEntry): Promise<void> {
  const copy = join(target, path);
  // Listing a large project takes its time, in which a link may have come.
  const source = await placeIn(folder, ...path.split(sep));
  await patiently(() => copyFile(source, copy, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE));
  // The copy is to be worked with, also when it comes from a protected folder.
  if (!(mode & OWNER_WRITES)) await chmod(copy, mode | OWNER_WRITES);
}

/** A file that the project itself has removed meanwhile is passed over; one that went with the whole project is not. */
async function unlessRemoved(folder: string, path: string, step: () => Promise<void>): Promise<void> {
  try {
    await step();
  } catch (failure) {
    const wasRemoved =
      isMissing(failure) && !(await exists(join(folder, path))) && (await exists(projectFilePath(folder)));
    if (!wasRemoved) throw failure;
  }
}
