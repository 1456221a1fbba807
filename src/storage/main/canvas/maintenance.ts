/*
 * Once a minute offers each cached canvas to compactCanvas, which without force declines those
 * that have no journal lines or were saved less than 30 seconds ago.
 */
import { failureText } from '../../../contract/plain';
import { inBackground } from '../../../desktop/main/background';
import { canvasCache } from './canvas-cache';
import { driveAnswers } from './reaching-drives';
import { compactCanvas } from './save-canvas';

const INTERVAL_MS = 60_000;
let canvasMaintenanceTimer: NodeJS.Timeout | undefined;

/** From now on folds the journals of idle projects into their base files. */
export function startCanvasMaintenance(): void {
  if (canvasMaintenanceTimer) return;
  // Unreferenced, the timer does not keep the process alive.
  canvasMaintenanceTimer = setInterval(() => {
    for (const projectPath of canvasCache.keys()) void compactIdleCanvas(projectPath);
  }, INTERVAL_MS).unref();
}

/**
 * Catches its own failures, as the timer does not wait for the promise.
 */
async function compactIdleCanvas(projectPath: string): Promise<void> {
  try {
    await driveAnswers(projectPath);
    await inBackground(projectPath, () => compactCanvas(projectPath, false));
  } catch (failure) {
    console.warn('[canvas] idle compact failed', failureText(failure));
  }
}
