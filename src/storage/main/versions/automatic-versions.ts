import type { CanvasState } from '../../../contract/canvas-state';
import { withCanvasLock } from '../canvas/canvas-lock';
import { canvasKey } from '../canvas/canvas-paths';
import { followCanvasSaves, keepReplacedCanvases } from '../canvas/save-followers';
import { createCanvasVersion } from './create-version';
import { readVersions } from './version-files';

const VERSION_AUTO_INTERVAL_MS = 600_000;

const REPLACED = { theirs: '别处的更改', ours: '载入别处更改前的画布', latest: '存档损坏前的更改' };

/** How often at most a project's versions are looked at. */
const CHECK_INTERVAL_MS = 30_000;

/** For each project when the next look is due, by the clock that is never set. */
const versionCheckCache = new Map<string, number>();

/**
 * From now on keeps a version of every canvas that is being worked on, now and then, and of each one that gives way when two
 * computers have changed a project.
 */
export function startAutomaticVersions(): void {
  keepReplacedCanvases((projectPath, state, which) =>
    createCanvasVersion(projectPath, state, REPLACED[which], 'replaced'),
  );
  followCanvasSaves((projectPath, state) => {
    const key = canvasKey(projectPath);
    if (performance.now() < (versionCheckCache.get(key) ?? 0)) return;
    versionCheckCache.set(key, performance.now() + CHECK_INTERVAL_MS);
    // In a turn of its own: the save is answered without waiting for it.
    withCanvasLock(projectPath, () => maybeAutoVersion(projectPath, state)).catch((failure) =>
      console.warn('[versions] no automatic version', failure),
    );
  });
}

async function maybeAutoVersion(projectPath: string, state: () => CanvasState): Promise<void> {
  const newest = (await readVersions(projectPath)).find(({ kind }) => kind === 'auto' || kind === 'restore');
  const age = Date.now() - (newest?.createdAt ?? 0);
  // A version from the future was made while the clock was wrong.
  if (age >= 0 && age < VERSION_AUTO_INTERVAL_MS) {
    const rest = Math.max(VERSION_AUTO_INTERVAL_MS - age, CHECK_INTERVAL_MS);
    versionCheckCache.set(canvasKey(projectPath), performance.now() + rest);
    return;
  }
  await createCanvasVersion(projectPath, state(), '自动版本', 'auto');
}
