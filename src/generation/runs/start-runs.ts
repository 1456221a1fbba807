import { asRecord } from '../../contract/plain';
import { registerRetries, registerRetry } from '../../orders/retrying/retry';
import { guarded } from '../../shell/guarded';
import { hasKey, refuseWithoutKey } from '../controls/ask-for-key';
import { changeParams } from '../controls/edits';
import { engineChange } from '../controls/models';
import { isGeneratorNode } from '../generator/generator-node';
import { rerollGeneratedImage } from '../reroll/reroll';
import { runGeneratorNode } from './run-generator';

/** Lets generators make their pictures, and these be made anew. */
export function startRuns(): void {
  registerRetry((card, source) => {
    const isRedraw = asRecord(card.vdRecipe).redraws === source.vdId;
    return isRedraw ? () => rerollGeneratedImage(source, undefined, [card]) : null;
  });
  registerRetries((cards, source) => {
    if (!isGeneratorNode(source)) return null;
    const { engineId } = source.vdParams;
    const run = () => runGeneratorNode(source, cards);
    const takeOther = (other: string) => {
      changeParams(source, engineChange(other));
      void guarded(run);
    };
    return { cards, run: () => (hasKey(engineId) ? run() : refuseWithoutKey(engineId, takeOther)) };
  });
}
