/*
 * Connects the page's requests about picture files and the clipboard to the functions that do the
 * work. Each channel is registered with a schema for its input, and project paths go through
 * projectFolder.
 */
import { clipboard } from 'electron';
import { z } from 'zod';
import { handle, nothing } from '../../../desktop/main/seam';
import { isBareFileName } from '../file-names';
import { projectFolder } from '../projects/known-folders';
import { pasteIntoPage, readClipboard, writeClipboardImage } from './clipboard';
import { exportImages } from './copy-out';
import { openProjectFolder, revealImage } from './file-manager';

/**
 * The name may be any string here, because revealImage checks it itself and answers with a message
 * for the user.
 */
const storedImage = z.object({ projectPath: projectFolder, name: z.string() });

const pictureToCopy = z.object({
  name: z.string(),
  label: z.string(),
  turned: z.object({ rotation: z.number(), flipX: z.boolean(), flipY: z.boolean() }).optional(),
});

/** What the user does with the files of pictures outside of the canvas. */
export function registerImageFileRequests(): void {
  handle(
    'project:exportImages',
    z.object({ projectPath: projectFolder, items: z.array(pictureToCopy) }),
    ({ projectPath, items }) => exportImages(projectPath, items),
  );
  // `sub` may be missing, but not empty: `Content` passes, while an empty name, `..` and `a/b` do
  // not.
  handle(
    'project:openFolder',
    z.object({ projectPath: projectFolder, sub: z.string().refine(isBareFileName).optional() }),
    ({ projectPath, sub }) => openProjectFolder(projectPath, sub),
  );
  handle('project:revealImage', storedImage, ({ projectPath, name }) => revealImage(projectPath, name));
  handle('clipboard:writeImage', z.string(), writeClipboardImage);
  handle('clipboard:read', z.string(), readClipboard);
  handle('clipboard:paste', nothing, pasteIntoPage);
  handle('clipboard:clear', nothing, () => clipboard.clear());
}
