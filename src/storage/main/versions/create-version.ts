import { createHash } from 'node:crypto';
import { rm } from 'node:fs/promises';
import type { CanvasState } from '../../../contract/canvas-state';
import { randomBase36 } from '../../../contract/ids';
import type { CanvasVersionMeta, CreatedVersion, VersionKind } from '../../../contract/versions';
import { fileSize, makeFolder, replaceFile } from '../../../desktop/main/durable-files';
import { validCanvasState } from '../canvas/live-state';
import { readVersions, readWholeVersion, type StoredVersion, versionPath, versionsDir } from './version-files';

const VERSION_MANUAL_KEEP = 100;
/** For automatic versions and those that a restore has made, together. */
const VERSION_AUTO_KEEP = 30;
/** Work fills these places within hours. So many of them are left to what the latest restores have replaced … */
const RESTORES_KEEP = 5;
/** … and so many to the last version of a day. */
const DAYS_KEEP = 10;
/** For canvases that gave way to another computer's, which can come by the minute. */
const REPLACED_KEEP = 10;

/** What a version is called to which the user has given no name. */
const UNNAMED = '手动版本';

/**
 * Keeps a whole canvas. When the newest version of that kind holds the same one already, it stands for the new one, unless
 * that has a name of its own. Needs the project's lock.
 */
export async function createCanvasVersion(
  projectPath: string,
  state: CanvasState,
  label: string,
  kind: VersionKind,
): Promise<CreatedVersion> {
  if (!validCanvasState(state)) throw new Error('没有可保存的画布状态');
  await makeFolder(await versionsDir(projectPath));
  const text = JSON.stringify(state);
  const hash = digestOf(text);
  const versions = await readVersions(projectPath);
  const newest = versions.find((version) => version.id && version.kind === kind);
  if (newest && ['', UNNAMED, newest.label].includes(label) && (await holds(newest, text, hash))) {
    const { id, createdAt, stats, bytes } = newest;
    return { id, createdAt, label: newest.label, kind, hash, stats, bytes, unchanged: true };
  }

  const meta = await writeVersion(projectPath, state, {
    createdAt: Date.now(),
    label: label || (kind === 'manual' ? UNNAMED : '自动版本'),
    kind,
    serial: (versions[0]?.serial ?? 0) + 1,
  });
  await pruneVersions(projectPath);
  return { ...meta, hash };
}

type About = Pick<StoredVersion, 'createdAt' | 'label' | 'kind' | 'serial'>;

async function writeVersion(
  projectPath: string,
  state: CanvasState,
  { createdAt, label, kind, serial }: About,
): Promise<CanvasVersionMeta> {
  const text = JSON.stringify(state);
  const id = `${createdAt}-${randomBase36(4)}`;
  const stats = { nodes: state.nodes.length, edges: Array.isArray(state.edges) ? state.edges.length : 0 };
  const meta = { id, createdAt, label, kind, stats };
  const path = await versionPath(projectPath, id);
  // The canvas comes last: the list reads only what stands before it.
  const head = JSON.stringify({ version: 1, ...meta, hash: digestOf(text), serial });
  await replaceFile(path, `${head.slice(0, -1)},"state":${text}}`);
  return { ...meta, bytes: (await fileSize(path)) ?? 0 };
}

function digestOf(text: string): string {
  return createHash('sha256').update(text).digest('hex');
}

/** Whether a version really holds this canvas: a damaged file must not pass for the one to be kept. */
async function holds(version: StoredVersion, text: string, hash: string): Promise<boolean> {
  if (version.hash && version.hash !== hash) return false;
  const whole = await readWholeVersion(version.file).catch(() => null);
  return JSON.stringify(whole?.state) === text;
}

/** Removes the oldest versions beyond the limits, damaged files first. What cannot be removed waits for the next time. */
async function pruneVersions(projectPath: string): Promise<void> {
  try {
    const versions = await readVersions(projectPath);
    const ofKinds = (...kinds: VersionKind[]) => versions.filter(({ kind }) => kinds.includes(kind));
    const surplus = [
      ...ofKinds('manual').slice(VERSION_MANUAL_KEEP),
      ...byWorth(ofKinds('auto', 'restore')).slice(VERSION_AUTO_KEEP),
    ];
    for (const { file } of surplus) await rm(file, { force: true });
    await joinReplaced(projectPath, ofKinds('replaced').slice(REPLACED_KEEP - 1));
  } catch (failure) {
    console.warn('[versions] old versions could not be removed', failure);
  }
}

/**
 * Makes one version of several that gave way, given newest first: what only one of them has is nowhere else. Their files go
 * once the new one is there, so that two computers can do the same at once.
 */
async function joinReplaced(projectPath: string, versions: readonly StoredVersion[]): Promise<void> {
  if (versions.length < 2) return;
  const wholes = [];
  for (const { file } of versions) wholes.push((await readWholeVersion(file)) ?? []);
  const [newest, ...older] = wholes.flat();
  if (!newest || older.length === 0) return;
  const { createdAt, kind, serial } = newest;
  const state = older.reduce((joined, version) => withMissing(joined, version.state), newest.state);
  await writeVersion(projectPath, state, { createdAt, label: '更早的多处更改', kind, serial });
  for (const { file } of [...older, newest]) await rm(file, { force: true });
}

function withMissing(state: CanvasState, other: CanvasState): CanvasState {
  const add = <Item extends { id: string }>(items: Item[] = [], others: Item[] = []) => {
    const ids = new Set(items.map(({ id }) => id));
    return [...items, ...others.filter(({ id }) => !ids.has(id))];
  };
  return { ...state, nodes: add(state.nodes, other.nodes), edges: add(state.edges, other.edges) };
}

/** Versions that nobody has named, given newest first, in the order in which they are worth a place. */
function byWorth(versions: readonly StoredVersion[]): StoredVersion[] {
  const restores = versions.filter(({ kind }) => kind === 'restore');
  const lastOfDays = new Map(
    versions.toReversed().map((version) => [new Date(version.createdAt).toDateString(), version]),
  );
  const days = [...lastOfDays.values()].reverse();
  return [...new Set([...restores.slice(0, RESTORES_KEEP), ...days.slice(0, DAYS_KEEP), ...versions])];
}
