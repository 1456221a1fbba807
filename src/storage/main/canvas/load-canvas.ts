import type { CanvasLoadResult, CanvasSource } from '../../../contract/canvas-state';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { projectIdIn } from '../projects/project-file';
import { type CanvasCacheEntry, canvasCache, filesUnchanged } from './canvas-cache';
import { withCanvasLock } from './canvas-lock';
import { canvasKey } from './canvas-paths';
import { keepOurs } from './giving-way';
import { plainState } from './live-state';
import { keepOthersBeside } from './others-beside';
import { readCanvas } from './read-canvas';

/** A project's canvas as the window loads it: from the cache while its files are unchanged. */
export function loadCanvasState(projectPath: string): Promise<CanvasLoadResult> {
  const key = canvasKey(projectPath);
  return withCanvasLock(projectPath, async () => {
    try {
      const cached = canvasCache.get(key);
      if (cached && (await filesUnchanged(cached))) {
        cached.lastSaveAt = Date.now();
        // Whoever opens it has still to learn that the newest file was not readable.
        return loaded(cached, cached.source === 'primary' ? 'cache' : cached.source);
      }
      const found = await readCanvas(projectPath);
      const replaced =
        cached && (await keepOurs(cached, typeof found === 'string' ? await projectIdIn(projectPath) : found));
      if (typeof found !== 'string') {
        // The next save tells the user where it is.
        if (await keepOthersBeside(found)) found.replaced = true;
        canvasCache.set(key, found);
        return { ...loaded(found, found.source), ...(replaced && { replaced }) };
      }
      canvasCache.delete(key);
      if (found === 'none') {
        const projectId = await projectIdIn(projectPath);
        return { ok: false, state: null, source: 'none', projectId };
      }
      return failed('画布存档已损坏，备份也无法读取。原文件仍在项目的 Config 文件夹中，没有改动');
    } catch (failure) {
      return failed(fileFailureText(failure));
    }
  });
}

/** Whether a project's files still hold the state of this revision, by their sizes and times. */
export function isCurrentCanvas(projectPath: string, revision: number): Promise<boolean> {
  const key = canvasKey(projectPath);
  return withCanvasLock(projectPath, async () => {
    const entry = canvasCache.get(key);
    return entry?.revision === revision && filesUnchanged(entry);
  });
}

/**
 * A project's canvas for a glance, null when there is none. It is not kept: nobody would let go of a project that is
 * seen in a list and never opened.
 */
export function glanceAtCanvas(projectPath: string): Promise<CanvasCacheEntry | null> {
  return withCanvasLock(projectPath, async () => {
    const entry = canvasCache.get(canvasKey(projectPath)) ?? (await readCanvas(projectPath));
    return typeof entry === 'string' ? null : entry;
  });
}

function loaded(entry: CanvasCacheEntry, source: CanvasSource): CanvasLoadResult {
  const { projectId, journalOps, journalWarning, revision } = entry;
  return { ok: true, state: plainState(entry.state), projectId, source, journalOps, journalWarning, revision };
}

function failed(msg: string): CanvasLoadResult {
  return { ok: false, state: null, source: 'error', msg };
}
