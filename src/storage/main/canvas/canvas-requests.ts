import { z } from 'zod';
import { handle, nothing } from '../../../desktop/main/seam';
import { projectFolder } from '../projects/project-file';
import { canvasFilePaths } from './canvas-paths';
import { canvasDiffSchema, canvasStateSchema } from './canvas-schemas';
import { loadCanvasState } from './load-canvas';
import { compactCanvas, saveCanvas, saveCanvasDiff } from './save-canvas';

/** The window sends differences from version 2 on. */
const SAVE_PROTOCOL = 2;

export function registerCanvasRequests(): void {
  handle('canvas:apiVersion', nothing, () => SAVE_PROTOCOL);
  handle('canvas:load', projectFolder, loadCanvasState);
  handle(
    'canvas:save',
    z.object({ projectPath: projectFolder, state: canvasStateSchema }),
    async ({ projectPath, state }) => {
      const result = await saveCanvas(projectPath, state);
      return result.ok && result.mode === 'full' ? { ...result, path: canvasFilePaths(projectPath).base } : result;
    },
  );
  handle(
    'canvas:saveDiff',
    z.object({
      projectPath: projectFolder,
      diff: canvasDiffSchema.optional(),
      fullState: canvasStateSchema.optional(),
    }),
    ({ projectPath, diff, fullState }) =>
      fullState ? saveCanvas(projectPath, fullState) : saveCanvasDiff(projectPath, diff),
  );
  handle('canvas:compact', projectFolder, (projectPath) => compactCanvas(projectPath, true));
}
