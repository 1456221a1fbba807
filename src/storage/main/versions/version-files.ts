import { open, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import type { CanvasState } from '../../../contract/canvas-state';
import { asRecord, isRecord, parseJSON } from '../../../contract/plain';
import type { CanvasVersionMeta, VersionKind } from '../../../contract/versions';
import { isMissing, patiently } from '../../../desktop/main/disk-troubles';
import { exists } from '../../../desktop/main/durable-files';
import { readForeignJSON } from '../../../desktop/main/foreign-json';
import { lookAt, placeIn, READ } from '../../../desktop/main/links';
import { validCanvasState } from '../canvas/live-state';
import { projectFilePath } from '../projects/project-file';

/** A version as its file describes it; `id` is empty when the file is damaged. */
export interface StoredVersion extends CanvasVersionMeta {
  file: string;
  hash?: string;
  /** Grows with each version of a project: the clock may have been wrong. Old ones have none. */
  serial: number;
}

/*
 * A version file is one JSON object that ends with the canvas. What the list shows stands before it, so that a
 * hundred versions of a large canvas are listed without reading a hundred canvases.
 */
const STATE_KEY = ',"state":';
const HEAD_BYTES = 4096;

const description = z.object({
  id: z.string().catch(''),
  createdAt: z.number().catch(0),
  label: z.string().catch(''),
  kind: z.string().catch(''),
  hash: z.string().optional().catch(undefined),
  serial: z.number().catch(0),
  stats: z.object({ nodes: z.number(), edges: z.number() }).catch({ nodes: 0, edges: 0 }),
});

export function versionsDir(projectPath: string): Promise<string> {
  return placeIn(projectPath, 'Config', 'versions');
}

export async function versionPath(projectPath: string, id: string): Promise<string> {
  return join(await versionsDir(projectPath), `${id}.json`);
}

/** All versions of a project, newest first. Files that cannot be read just now are left out. */
export async function readVersions(projectPath: string): Promise<StoredVersion[]> {
  const found: StoredVersion[] = [];
  const folder = await versionsDir(projectPath);
  // One after another, so that a drive that does not answer keeps one thread.
  for (const name of await versionFiles(projectPath)) {
    try {
      found.push(await readVersion(join(folder, name)));
    } catch (failure) {
      if (!isMissing(failure)) console.warn(`[versions] ${name} cannot be read now`, failure);
    }
  }
  return found.sort(
    (one, other) => other.serial - one.serial || other.createdAt - one.createdAt || (one.file < other.file ? 1 : -1),
  );
}

/** What the window shows of a project's versions, newest first. */
export async function listCanvasVersions(projectPath: string): Promise<CanvasVersionMeta[]> {
  const versions = (await readVersions(projectPath)).filter(({ id }) => id);
  return versions.map(({ file, hash, serial, ...meta }) => meta);
}

/** A version with its canvas; null when the file is damaged or missing. */
export async function readWholeVersion(path: string): Promise<(StoredVersion & { state: CanvasState }) | null> {
  try {
    const text = await patiently(() => readForeignJSON(path));
    const content: unknown = JSON.parse(text.toString());
    if (!isRecord(content) || !validCanvasState(content.state)) return null;
    return { ...describe(content), file: path, bytes: text.length, state: content.state };
  } catch (failure) {
    if (failure instanceof SyntaxError || isMissing(failure)) return null;
    throw failure;
  }
}

async function versionFiles(projectPath: string): Promise<string[]> {
  try {
    return (await readdir(await versionsDir(projectPath))).filter((name) => name.endsWith('.json'));
  } catch (failure) {
    if (!isMissing(failure)) throw failure;
    if (await exists(projectFilePath(projectPath))) return [];
    throw new Error(`项目文件夹不存在，或已被移动：${projectPath}`);
  }
}

async function readVersion(path: string): Promise<StoredVersion> {
  await lookAt(path);
  const file = await patiently(() => open(path, READ));
  try {
    const { size: bytes } = await file.stat();
    const start = Buffer.alloc(Math.min(bytes, HEAD_BYTES));
    await file.read(start, 0, start.length, 0);
    const end = Buffer.alloc(2);
    await file.read(end, 0, end.length, Math.max(bytes - end.length, 0));
    const headEnd = start.indexOf(STATE_KEY);
    // A file that was cut short does not end like a whole one.
    const isUsual = headEnd > 0 && end.toString() === '}}';
    const text = isUsual ? `${start.subarray(0, headEnd)}}` : (await readForeignJSON(path)).toString();
    return { ...describe(asRecord(parseJSON(text))), file: path, bytes };
  } finally {
    await file.close();
  }
}

function describe(content: unknown): Omit<StoredVersion, 'file' | 'bytes'> {
  const { kind, label, ...others } = description.parse(content);
  return { ...others, kind: versionKind(kind, label), label: label || '历史版本' };
}

/** Versions that were stored without a kind tell it by their label. */
function versionKind(kind: string, label: string): VersionKind {
  const known = (['auto', 'manual', 'restore', 'replaced'] as const).find((name) => name === kind.toLowerCase());
  if (known) return known;
  if (label.includes('恢复前')) return 'restore';
  return label.includes('自动') ? 'auto' : 'manual';
}
