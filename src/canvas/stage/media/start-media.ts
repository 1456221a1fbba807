import { registerRuntimeStats } from '../../../shell/runtime-stats';
import { followClear } from '../clearing';
import { clearMediaOutputCache } from './output-cache';
import { getImageRuntime } from './runtimes';
import { startClosingPictures } from './unused-pictures';

/** Keeps the pictures of one project from reaching another, and lets them be counted. */
export function startMedia(): void {
  startClosingPictures();
  followClear(clearMediaOutputCache);
  registerRuntimeStats(() => ({ images: getImageRuntime()?.stats() ?? null }));
}
