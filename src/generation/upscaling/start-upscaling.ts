/*
 * Ties upscaling into the application: a command with its island button, an entry among the nodes
 * that can follow a picture, and the retry of failed enlargements. All of these lead to one
 * dialog, which takes its pictures from the selection or, for a retry, as arguments.
 */
import { registerDownstreamNodes } from '../../canvas/editing/connecting/add-node-menus';
import { registerIslandButton } from '../../canvas/editing/island/island-acts';
import { selectedComparePair } from '../../canvas/editing/selection/selected-media';
import { isComparableNode, select } from '../../canvas/editing/selection/selection';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeById } from '../../canvas/stage/node-list';
import type { ErrorNode } from '../../orders/failed/error-node';
import { registerRetriesOfAll } from '../../orders/retrying/retry';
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
        // The dialog takes its pictures from the selection as it opens, so this has to come first.
        select(source);
        openHdUpscale();
      },
    },
  ]);
  registerRetriesOfAll((cards) => {
    // A picture with several failed cards is listed once, with the first of them, so that it is
    // not ordered twice.
    const again = new Map<CanvasNode, ErrorNode>();
    for (const card of cards) {
      const source = nodeById(card.vdSourceId);
      if (isFailedEnlargement(card) && source && isComparableNode(source) && !again.has(source))
        again.set(source, card);
    }
    if (!again.size) return null;
    // A map gives keys and values in the same order, which keeps each card at the index of its
    // picture.
    return { cards: [...again.values()], run: () => openHdUpscale([...again.keys()], [...again.values()]) };
  });
}
