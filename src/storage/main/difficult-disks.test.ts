import type { Stats } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { type FileSteps, takeStep } from './canvas/file-steps';
import { compactCanvas, saveCanvas, saveCanvasDiff } from './canvas/save-canvas';
import { canvasOf, card, change } from './canvas/test-canvas';
import { copyImageFile, writeImage } from './images/new-images';
import { createProject } from './projects/create-project';
import { listProjects } from './projects/registry';
import { newUserData, userChooses } from './test-user-data';

const disk = vi.hoisted(() => {
  const failure = (code: string) => Object.assign(new Error(code), { code });
  const disk = {
    failure,
    /** What can be flushed. */
    flushes: 'everything' as 'everything' | 'files' | 'nothing',
    /** How many times in a row a file that has just been written cannot be moved or written to. */
    holds: 0,
    /** Whether files are numbered by where their content lies. */
    numbersContent: false,
    tries: 0,
    number<Found extends Stats | undefined>(found: Found): Found {
      if (disk.numbersContent && found?.size === 0) found.ino = 999_999_999;
      return found;
    },
    move() {
      if (disk.tries++ < disk.holds) throw failure('EBUSY');
      disk.tries = 0;
    },
    flush(isFolder: boolean) {
      if (disk.flushes === 'nothing') throw failure('EISDIR');
      if (disk.flushes === 'files' && isFolder) throw failure('EINVAL');
    },
  };
  return disk;
});

vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  return {
    ...real,
    rename: async (...paths: Parameters<typeof real.rename>) => {
      disk.move();
      return real.rename(...paths);
    },
    open: async (...wanted: Parameters<typeof real.open>) => {
      if (wanted[1] === 'r+') disk.move();
      const file = await real.open(...wanted);
      file.sync = async () => disk.flush(wanted[1] === 'r');
      return file;
    },
  };
});
vi.mock('node:fs', async (original) => {
  const real = await original<typeof import('node:fs')>();
  return {
    ...real,
    renameSync: (...paths: Parameters<typeof real.renameSync>) => {
      disk.move();
      real.renameSync(...paths);
    },
    fstatSync: (file: number) => disk.number(real.fstatSync(file)),
    lstatSync: (path: string) => disk.number(real.lstatSync(path, { throwIfNoEntry: false })),
    rmSync: (...wanted: Parameters<typeof real.rmSync>) => {
      // It has got this name a moment ago.
      if (disk.holds > 0 && String(wanted[0]).endsWith('.old')) throw disk.failure('EBUSY');
      real.rmSync(...wanted);
    },
    fsyncSync: (file: number) => disk.flush(real.fstatSync(file).isDirectory()),
    fdatasyncSync: () => disk.flush(false),
  };
});
// In a thread of its own, a save would find the real disk.
vi.mock('./canvas/file-threads', () => ({
  inFileThread: async (name: keyof FileSteps, ...values: unknown[]) => takeStep(name, values),
}));

let folder: string;

beforeEach(() => {
  const userData = newUserData();
  folder = userData.folder;
  return userData.remove;
});

test.each([
  ['a network drive that cannot flush folders', { flushes: 'files', holds: 0 }],
  ['a virtual drive that cannot flush at all', { flushes: 'nothing', holds: 0 }],
  ['a disk whose new files a virus scanner holds for a moment', { flushes: 'everything', holds: 3 }],
  ['a memory card on macOS', { flushes: 'everything', holds: 0, numbersContent: true }],
])('%s takes projects, saves and pictures like any other', async (_, difficulty) => {
  Object.assign(disk, difficulty);
  userChooses(folder);
  expect(await createProject('anna', '客厅')).toMatchObject({ ok: true });
  expect(await listProjects('anna')).toHaveLength(1);
  const path = join(folder, '客厅');
  expect(await saveCanvas(path, canvasOf(card('a')))).toMatchObject({ ok: true });
  expect(await saveCanvasDiff(path, change({ nodeUpserts: [card('a', 1)] }))).toMatchObject({ ok: true });
  expect(await compactCanvas(path, true)).toMatchObject({ ok: true });
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#456' } })
    .png()
    .toBuffer();
  expect(await writeImage(path, `data:image/png;base64,${picture.toString('base64')}`)).toMatchObject({ ok: true });
  const photograph = join(folder, '照片.png');
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
  await sharp({ create: { width: 600, height: 600, channels: 3, background: '#456', noise } }).toFile(photograph);
  expect(await copyImageFile(path, photograph)).toMatchObject({ ok: true, w: 600 });
});
