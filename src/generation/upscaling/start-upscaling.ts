import { registerDownstreamNodes } from '../../canvas/editing/connecting/add-node-menus';
import { registerIslandButton } from '../../canvas/editing/island/acts';
import { selectedComparePair } from '../../canvas/editing/selection/selected-media';
import { isComparableNode, select } from '../../canvas/editing/selection/selection';
import { removeErrorCards } from '../../orders/failed/error-cards';
import { registerRetry } from '../../orders/retrying/retry';
import { registerCommand } from '../../shell/keys/commands';
import { isFailedEnlargement, startEnlargedAnswers } from './enlarged';
import { hdUpscaleSources, openHdUpscale } from './upscale-dialog';

/** Lets the user have pictures enlarged by a service. */
export function startUpscaling(): void {
  startEnlargedAnswers();
  registerCommand({
    id: 'hd',
    label: '高清放大',
    menuLabel: '高清放大…',
    icon: 'upscale',
    // Who selects two pictures wants to compare them.
    when: () => hdUpscaleSources().length > 0 && !selectedComparePair(),
    run: () => openHdUpscale(),
  });
  registerIslandButton({ command: 'hd', section: 'improve', before: 'removebg' });
  registerDownstreamNodes((source) => [
    {
      section: 'tools',
      before: 'reverse',
      id: 'online-upscale',
      label: '高清放大',
      when: isComparableNode(source),
      run() {
        select(source);
        openHdUpscale();
      },
    },
  ]);
  registerRetry((card, source) => {
    if (!isFailedEnlargement(card) || !isComparableNode(source)) return null;
    return () => {
      select(source);
      openHdUpscale(() => removeErrorCards((each) => each === card));
    };
  });
}
