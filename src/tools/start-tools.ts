import { registerNodeKind } from '../canvas/stage/node-kinds';
import { startStrokes } from './drawing/strokes';
import { startInpainting } from './inpainting/start-inpainting';
import { startMarking } from './marking/start-marking';
import { offerTools } from './offers';
import { startPanoramas } from './panorama/start-panoramas';
import { toolKind } from './tool-kind';
import { publishTools } from './window-objects';

/** Lets the user do something to pictures on the canvas: mark them, repaint parts, look around in panoramas. */
export function startTools(): void {
  registerNodeKind(toolKind);
  startStrokes();
  startMarking();
  startInpainting();
  startPanoramas();
  offerTools();
  publishTools();
}
