/*
 * Makes layer separation reachable by a command, an island button that names this command, and the
 * retry of failed cards. All of them end in `runLayerSeparation`.
 */
import { registerIslandButton } from '../../canvas/editing/island/island-acts';
import { activeMediaNode } from '../../canvas/editing/selection/selected-media';
import { isRecord } from '../../contract/plain';
import { registerRetry } from '../../orders/retrying/retry';
import { registerCommand } from '../../shell/keys/commands';
import { startLayerAnswers } from './layer-answers';
import { runLayerSeparation } from './separate-layers';

/** Lets the user have pictures taken apart into layers. */
export function startLayers(): void {
  // Registers how kept answers of the step 'layers' are read and turned into cards.
  startLayerAnswers();
  registerCommand({
    id: 'layers',
    label: '图像分层',
    icon: 'layers',
    when: () => activeMediaNode() !== null,
    run() {
      const node = activeMediaNode();
      return node && runLayerSeparation(node);
    },
  });
  registerIslandButton({ command: 'layers', section: 'improve' });
  registerRetry((card, source) => {
    const { vdRecipe: recipe } = card;
    // A text under `layers` is what marks a recipe as a separation; for others, null declines the
    // card.
    if (!isRecord(recipe) || typeof recipe.layers !== 'string') return null;
    // Giving the prompt skips the dialog.
    return () => runLayerSeparation(source, { prompt: String(recipe.layers), card });
  });
}
