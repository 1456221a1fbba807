/*
 * Registers the canvas channels that the window calls, each with a schema for its message and a
 * function that leads into loading, saving or forgetting a project. Opening and reading ahead
 * share one reading, which is noted so that it can be refused with a message. A save arrives whole
 * or as a difference, and the id sent with it goes along for the check that the folder still holds
 * that project.
 */
import { z } from 'zod';
import type { CanvasLoadResult } from '../../../contract/canvas-state';
import { inBackground } from '../../../desktop/main/background';
import { handle, nothing, receive } from '../../../desktop/main/seam';
import { projectFolder } from '../projects/known-folders';
import { forgetThumbIndex } from '../thumbnails/thumbnail-index';
import { addToCanvas } from './add-to-canvas';
import { canvasFilePaths } from './canvas-paths';
import { canvasDiffSchema, canvasStateSchema, newRecordsSchema } from './canvas-schemas';
import { noteBuilding, readNoted } from './last-readings';
import { isCurrentCanvas, loadCanvasState } from './load-canvas';
import { compactCanvas, forgetCanvas, saveCanvas, saveCanvasDiff } from './save-canvas';

/** The window sends differences from version 2 on. */
const SAVE_PROTOCOL = 2;

/**
 * `ok: false` with a null state tells this refusal from a project that merely has an empty canvas.
 */
const LEFT_ALONE: CanvasLoadResult = {
  ok: false,
  state: null,
  source: 'error',
  msg: '上次读取这个项目时程序意外结束。仍要打开，请重新载入',
};

/**
 * Spread into the schemas of the writing channels. The id may be absent: entryToSave compares the
 * wanted id only when there is one.
 */
const target = { projectPath: projectFolder, projectId: z.string().optional() };

export function registerCanvasRequests(): void {
  handle('canvas:apiVersion', nothing, () => SAVE_PROTOCOL);
  const load = (projectPath: string, isShown: boolean) =>
    readNoted(projectPath, { read: () => loadCanvasState(projectPath), refusal: LEFT_ALONE, isShown });
  handle('canvas:load', projectFolder, (projectPath) => load(projectPath, true));
  handle('canvas:readAhead', projectFolder, (projectPath) => inBackground(projectPath, () => load(projectPath, false)));
  receive('canvas:building', z.object({ path: z.string(), isOver: z.boolean() }), ({ path, isOver }) =>
    noteBuilding(path, isOver),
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
      // Only a successful full save names the base file; other results go back unchanged, without
      // a path.
      const result = await saveCanvas(projectPath, state, projectId);
      return result.ok && result.mode === 'full' ? { ...result, path: canvasFilePaths(projectPath).base } : result;
    },
  );
  // A full state wins over a difference: when both come, `diff` is ignored. When neither comes,
  // saveCanvasDiff is called with an undefined difference.
  handle(
    'canvas:saveDiff',
    z.object({
      ...target,
      diff: canvasDiffSchema.optional(),
      fullState: canvasStateSchema.optional(),
      replaces: z.boolean().optional(),
    }),
    ({ projectPath, projectId, diff, fullState, replaces }) =>
      fullState
        ? saveCanvas(projectPath, fullState, projectId, replaces)
        : saveCanvasDiff(projectPath, diff, projectId, replaces),
  );
  handle('canvas:add', z.object({ ...target, ...newRecordsSchema }), ({ projectPath, projectId, nodes, edges }) =>
    addToCanvas(projectPath, { nodes, edges }, projectId),
  );
  handle('canvas:compact', projectFolder, (projectPath) => compactCanvas(projectPath, true));
  // The thumbnail index goes first, so it is forgotten even when forgetCanvas fails.
  handle('canvas:forget', projectFolder, async (projectPath) => {
    forgetThumbIndex(projectPath);
    await forgetCanvas(projectPath);
  });
}
