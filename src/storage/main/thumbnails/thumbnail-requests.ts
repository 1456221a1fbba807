/*
 * Connects the page's three thumbnail requests with the functions that read, make and write. Each
 * has a schema for what the page sends, and all three share the project folder and the picture's
 * name.
 */
import { z } from 'zod';
import { inBackground } from '../../../desktop/main/background';
import { handle } from '../../../desktop/main/seam';
import { projectFolder } from '../projects/known-folders';
import { makeThumbnails } from './make-thumbnails';
import { readThumbnail } from './read-thumbnail';
import { writeThumbnail } from './write-thumbnail';

const picture = { projectPath: projectFolder, name: z.string() };
const payload = z.object({ dataURL: z.string(), width: z.number(), height: z.number() });

export function registerThumbnailRequests(): void {
  handle('thumb:read', z.object({ ...picture, edge: z.number().optional() }), ({ projectPath, name, edge }) =>
    inBackground(projectPath, () => readThumbnail(projectPath, name, edge)),
  );
  // Not wrapped in `inBackground` like the other two: `makeThumbnails` takes its own turns, one to
  // find the path and one for each tier.
  handle('thumb:make', z.object(picture), ({ projectPath, name }) => makeThumbnails(projectPath, name));
  handle('thumb:write', z.object({ ...picture, edge: z.number(), payload }), ({ projectPath, name, edge, payload }) =>
    inBackground(projectPath, () => writeThumbnail(projectPath, name, edge, payload)),
  );
}
