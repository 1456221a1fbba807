/*
 * Sets up what the canvas offers for pictures, one call for each feature. It holds no state and
 * decides nothing itself; `startImages` registers the node kind first, then the ways to rename,
 * bring in, copy, mark and edit pictures.
 */
import { registerNodeKind } from '../../stage/node-kinds';
import { startBackgroundRemoval } from './background/remove-background';
import { imageKind } from './image-kind';
import { startImport } from './import/import';
import { offerPictureInput } from './import/picture-input';
import { startRenaming } from './rename';
import { registerStar } from './star';
import { startImageClipboard } from './start-image-clipboard';
import { startWebPictures } from './web-pictures';

/** Lets the user bring pictures onto the canvas, and work with them. */
export function startImages(): void {
  registerNodeKind(imageKind);
  startRenaming();
  startImport();
  offerPictureInput();
  startImageClipboard();
  registerStar();
  startBackgroundRemoval();
  startWebPictures();
}
