import { registerRuntimeStats } from '../../shell/runtime-stats';
import { registerNodeKind } from '../engine/node-kinds';
import { selection } from '../engine/selection';
import { startHandling } from './handling';
import { imageKind } from './image/image-kind';
import { startImport } from './import/import';

/** Makes the canvas know its kinds of nodes, and lets the user put pictures there and handle them. */
export function startNodes(): void {
  registerNodeKind(imageKind);
  startHandling();
  startImport();
  registerRuntimeStats(() => ({ selected: selection().length }));
}
