/*
 * Hands two handlers to the retry registry: one redraws a single picture from the node that its
 * card's recipe names, the other runs a generator again for a set of cards. Each returns null
 * where it does not apply, and otherwise work to be begun later, so the lookup itself starts
 * nothing.
 */
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { groupOf } from '../../canvas/kinds/groups/group-node';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { nodeById } from '../../canvas/stage/node-list';
import { asRecord, asText } from '../../contract/plain';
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
  registerRetry((card) => {
    // After a crash, the card's source is the generator.
    const id = asText(asRecord(card.vdRecipe).redraws);
    if (!presentNode(id)) return null;
    return async () => {
      // It is replaced where the user sees it.
      const group = groupOf(id);
      if (group) await expandCollapsedCard(group);
      // Looked up only after the group has been expanded, and skipped quietly when the node is
      // gone by then.
      const result = nodeById(id);
      if (result) await rerollGeneratedImage(result, undefined, [card]);
    };
  });
  registerRetries((cards, source) => {
    if (!isGeneratorNode(source)) return null;
    const { engineId } = source.vdParams;
    const run = () => runGeneratorNode(source, cards);
    // Changes the generator's engine before the run begins. It is handed to the refusal as a
    // callback, so without a key nothing runs until another engine is taken.
    const takeOther = (other: string) => {
      changeParams(source, engineChange(other));
      void guarded(run);
    };
    return { cards, run: () => (hasKey(engineId) ? run() : refuseWithoutKey(engineId, takeOther)) };
  });
}
