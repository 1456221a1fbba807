import { failureText } from '../../../contract/plain';
import { inBackground } from '../../../desktop/main/background';
import { canvasCache } from './canvas-cache';
import { compactCanvas } from './save-canvas';

const INTERVAL_MS = 60_000;
let canvasMaintenanceTimer: NodeJS.Timeout | undefined;

/** From now on folds the journals of idle projects into their base files. */
export function startCanvasMaintenance(): void {
  if (canvasMaintenanceTimer) return;
  canvasMaintenanceTimer = setInterval(() => {
    for (const projectPath of canvasCache.keys()) compactIdleCanvas(projectPath);
  }, INTERVAL_MS).unref();
}

function compactIdleCanvas(projectPath: string): void {
  inBackground(projectPath, () => compactCanvas(projectPath, false)).catch((failure) =>
    console.warn('[canvas] idle compact failed', failureText(failure)),
  );
}
