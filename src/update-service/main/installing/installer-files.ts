import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { asFileName } from '../../../contract/file-names';
import type { UpdateManifest } from '../../../contract/updates';
import { patiently } from '../../../desktop/main/disk-troubles';
import { userDataPath } from '../../../desktop/main/files';
import { lookAt, placeIn } from '../../../desktop/main/links';

/*
 * Installers lie in the user data, where no other user of the computer can write, each in a folder of its version. A
 * program also runs what lies beside it, so each is alone there.
 */

const FOLDER = 'updates';
const PART = 2 ** 20;

/** What is known of an installer. */
export type InstallerRelease = Pick<UpdateManifest, 'url' | 'version' | 'sha256' | 'size'>;

/** The installer's name as its address has it, where that is one. */
export function installerName({ url, version }: Pick<InstallerRelease, 'url' | 'version'>): string {
  const name = asFileName(lastPart(url).replace(/^.*[\\/]/s, ''), 150);
  return /[^.\s]\.exe$/i.test(name) ? name : `virda-setup-${version}.exe`;
}

/** Where the installer of a version lies, or will. Fails where a link leads elsewhere. */
export function installerPath(release: Pick<InstallerRelease, 'url' | 'version'>): Promise<string> {
  return placeIn(userDataPath(), FOLDER, release.version, installerName(release));
}

/** Where the installer of a version will lie, in a folder that is empty now. Fails where a link leads elsewhere. */
export async function newInstallerPath(release: InstallerRelease): Promise<string> {
  await mkdir(await placeIn(userDataPath(), FOLDER), { recursive: true, mode: 0o700 });
  const folder = await placeIn(userDataPath(), FOLDER, release.version);
  await remove(folder);
  await mkdir(folder, { mode: 0o700 });
  return join(folder, installerName(release));
}

/** Whether the installer of a version is there, as far as can be said without reading it. */
export async function isInstallerThere(release: InstallerRelease): Promise<boolean> {
  const found = await lookAt(await installerPath(release));
  return found?.isFile() === true && found.size === release.size;
}

/** Whether an installer that is there is still the one that was released, and alone. Otherwise it is removed. */
export async function isInstallerSound({ sha256 }: InstallerRelease, path: string): Promise<boolean> {
  const folder = dirname(path);
  const isSound = (await readdir(folder)).length === 1 && (await sha256File(path)) === sha256;
  if (!isSound) await remove(folder);
  return isSound;
}

/** Removes all installers but that of one version. */
export async function removeInstallers(kept?: string): Promise<void> {
  const root = await placeIn(userDataPath(), FOLDER);
  if (!(await lookAt(root))) return;
  for (const name of await readdir(root)) if (name !== kept) await remove(join(root, name));
}

async function sha256File(path: string): Promise<string> {
  const digest = createHash('sha256');
  for await (const part of createReadStream(path, { highWaterMark: PART })) digest.update(part);
  return digest.digest('hex');
}

/** What is a link goes, and not what it leads to. */
function remove(path: string): Promise<void> {
  return patiently(() => rm(path, { recursive: true, force: true }));
}

function lastPart(url: string): string {
  try {
    return decodeURIComponent(new URL(url).pathname.split('/').at(-1) ?? '');
  } catch {
    return '';
  }
}
