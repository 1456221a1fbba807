import { registerToolEditor } from '../tools';
import { openPanorama } from './open-panorama';

/** Lets the user look around in panoramas that fill the window. */
export function startLookingAround(): void {
  registerToolEditor('panorama', (_, source) => openPanorama(source));
}
