/*
 * Keeps the count of a running import for the status bar, which reads it through the registered
 * function, so updateSelectionInfo has to follow a change.
 */
import { registerSelectionStatus, updateSelectionInfo } from '../../../editing/selection/status-line';

let progress: string | undefined;

/** The status bar counts along while several pictures come. */
export function startProgress(): void {
  registerSelectionStatus(() => progress);
}

export function sayProgress(place: number, all: number): void {
  if (all < 2) return;
  progress = `正在导入 ${place} / ${all}`;
  updateSelectionInfo();
}

export function endProgress(): void {
  progress = undefined;
  updateSelectionInfo();
}
