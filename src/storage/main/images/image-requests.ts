/*
 * Registers the requests about pictures by which the page reaches the stores of projects and of
 * the asset library. Each one names a channel, a schema for what is sent and the function that
 * does the work. The schemas ask that a picture's name be text and no more; whether it stays
 * within its folder is checked by the functions that get it.
 */
import { z } from 'zod';
import { inBackground } from '../../../desktop/main/background';
import { handle, nothing } from '../../../desktop/main/seam';
import { projectFolder } from '../projects/known-folders';
import { copyToAssets, readAssetImage, saveAssetImage } from './asset-images';
import { copyImage, deleteImage, listImages, readImage } from './image-store';
import { chooseImages, importImages, writeChosenImage } from './import-dialog';
import { writeImage } from './new-images';

const storedImage = z.object({ projectPath: projectFolder, name: z.string() });

export function registerImageRequests(): void {
  const newImage = z.object({ projectPath: projectFolder, dataURL: z.string(), thumbsLater: z.boolean().optional() });
  // The page asks for thumbnails to come later, while the function is told whether to make them at
  // once: left out, the flag becomes true.
  handle('img:write', newImage, ({ projectPath, dataURL, thumbsLater }) =>
    writeImage(projectPath, dataURL, !thumbsLater),
  );
  handle('img:read', storedImage, ({ projectPath, name }) =>
    inBackground(projectPath, () => readImage(projectPath, name)),
  );
  handle('img:delete', storedImage, ({ projectPath, name }) => deleteImage(projectPath, name));
  handle('img:list', z.object({ projectPath: projectFolder }), ({ projectPath }) =>
    inBackground(projectPath, () => listImages(projectPath)),
  );
  handle(
    'img:copy',
    z.object({ sourceProjectPath: projectFolder, sourceName: z.string(), targetProjectPath: projectFolder }),
    ({ sourceProjectPath, sourceName, targetProjectPath }) =>
      copyImage(sourceProjectPath, sourceName, targetProjectPath),
  );
  handle('dialog:importImages', nothing, importImages);
  handle('dialog:chooseImages', nothing, chooseImages);
  // The page sends the place that the choice gave a file, counted from 0, and no path of its own.
  handle(
    'img:writeChosen',
    z.object({ projectPath: projectFolder, place: z.number().int().min(0) }),
    ({ projectPath, place }) => writeChosenImage(projectPath, place),
  );
  handle('asset:saveImage', z.object({ dataURL: z.string(), label: z.string().optional() }), ({ dataURL, label }) =>
    saveAssetImage(dataURL, label),
  );
  handle('asset:readImage', z.string(), readAssetImage);
  handle('asset:copyImage', storedImage.extend({ label: z.string().optional() }), ({ projectPath, name, label }) =>
    copyToAssets(projectPath, name, label),
  );
}
