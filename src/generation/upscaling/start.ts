/*
 * Offers upscaling as the command `hd`, available while pictures are selected, and as an island
 * button that refers to the command by this id.
 */
import { registerIslandButton } from '../../canvas/nodes/island/acts';
import { registerCommand } from '../../shell/keys/commands';
import { hdUpscaleSources, openHdUpscale } from './upscale-dialog';

/** Lets the user have pictures enlarged by a service. */
export function startUpscaling(): void {
  registerCommand({
    id: 'hd',
    label: '高清放大',
    menuLabel: '高清放大…',
    icon: 'upscale',
    when: () => hdUpscaleSources().length > 0,
    run: openHdUpscale,
  });
  registerIslandButton({ command: 'hd', place: 13 });
}
