import { z } from 'zod';
import type { CanvasSaveResult } from '../../../contract/canvas-state';
import { inBackground } from '../../../desktop/main/background';
import { handle, nothing } from '../../../desktop/main/seam';
import { projectFilePath, projectFolder, readProjectFile } from '../projects/project-file';
import { addToCanvas } from './add-to-canvas';
import { canvasFilePaths } from './canvas-paths';
import { canvasDiffSchema, canvasStateSchema, newRecordsSchema } from './canvas-schemas';
import { PROJECT_HAS_GONE } from './entry-to-save';
import { isCurrentCanvas, loadCanvasState } from './load-canvas';
import { compactCanvas, saveCanvas, saveCanvasDiff } from './save-canvas';

/** The window sends differences from version 2 on. */
const SAVE_PROTOCOL = 2;

const target = { projectPath: projectFolder, projectId: z.string().optional() };

export function registerCanvasRequests(): void {
  handle('canvas:apiVersion', nothing, () => SAVE_PROTOCOL);
  handle('canvas:load', projectFolder, loadCanvasState);
  handle('canvas:readAhead', projectFolder, (projectPath) =>
    inBackground(projectPath, () => loadCanvasState(projectPath)),
  );
  handle(
    'canvas:isCurrent',
    z.object({ projectPath: projectFolder, revision: z.number() }),
    ({ projectPath, revision }) => isCurrentCanvas(projectPath, revision),
  );
  handle(
    'canvas:save',
    z.object({ ...target, state: canvasStateSchema }),
    async ({ projectPath, projectId, state }) => {
      const result = await saveInto(projectPath, projectId, () => saveCanvas(projectPath, state));
      return result.ok && result.mode === 'full' ? { ...result, path: canvasFilePaths(projectPath).base } : result;
    },
  );
  handle(
    'canvas:saveDiff',
    z.object({
      ...target,
      diff: canvasDiffSchema.optional(),
      fullState: canvasStateSchema.optional(),
    }),
    ({ projectPath, projectId, diff, fullState }) =>
      saveInto(projectPath, projectId, () =>
        fullState ? saveCanvas(projectPath, fullState) : saveCanvasDiff(projectPath, diff),
      ),
  );
  handle('canvas:add', z.object({ ...target, ...newRecordsSchema }), ({ projectPath, projectId, nodes, edges }) =>
    saveInto(projectPath, projectId, () => addToCanvas(projectPath, { nodes, edges })),
  );
  handle('canvas:compact', projectFolder, (projectPath) => compactCanvas(projectPath, true));
}

/** The window may still show a project in whose folder another one lies by now. */
async function saveInto(
  projectPath: string,
  projectId: string | undefined,
  save: () => Promise<CanvasSaveResult>,
): Promise<CanvasSaveResult> {
  const found = projectId && (await readProjectFile(projectFilePath(projectPath)))?.id;
  return found && found !== projectId ? { ok: false, msg: PROJECT_HAS_GONE } : save();
}
