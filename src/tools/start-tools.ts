import { registerNodeKind } from '../canvas/stage/node-kinds';
import { openHdUpscale } from '../generation/upscaling/upscale-dialog';
import { startAsking } from './asking/start-asking';
import { startStrokes } from './drawing/strokes';
import { enlargingTool } from './enlarging/enlarging-tool';
import { startInpainting } from './inpainting/start-inpainting';
import { startLayers } from './layers/start-layers';
import { startMarking } from './marking/start-marking';
import { offerTools } from './offer-tools';
import { startPanoramas } from './panorama/start-panoramas';
import { toolKind } from './tool-kind';
import { registerTool, registerToolEditor } from './tools';
import { publishTools } from './window-objects';

/** Lets the user do something to pictures on the canvas: mark them, repaint parts, look around in panoramas. */
export function startTools(): void {
  registerNodeKind(toolKind);
  startStrokes();
  startMarking();
  startInpainting();
  startPanoramas();
  startAsking();
  registerTool(enlargingTool);
  startLayers();
  // Of earlier versions' cards.
  registerToolEditor('seedvr', (_, source) => openHdUpscale([source]));
  offerTools();
  publishTools();
}
