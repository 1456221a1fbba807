/*
 * Registers all that the canvas needs to handle cards of results: their node kind, the arrival of
 * ordered pictures, the promote command with its island button, and the menu of a card. The
 * command and the menu act through promoteCard and showResult.
 */
import { registerIslandButton } from '../../canvas/editing/island/island-acts';
import { linkEntry } from '../../canvas/editing/lineage/link-entries';
import { deleteEntry, sourceEntry } from '../../canvas/editing/menus/common-entries';
import { type NodeEntry, registerNodeMenu } from '../../canvas/stage/menu/menu-offers';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { selection } from '../../canvas/stage/selection';
import { registerCommand } from '../../shell/keys/commands';
import { startVariantArrivals } from './add-variant';
import { promoteCard } from './promote';
import { showResult } from './show-result';
import { variantKind } from './variant-kind';
import { isVariantNode, type VariantNode } from './variant-node';

/** Lets the user choose among the results of one recipe. */
export function startVariants(): void {
  registerNodeKind(variantKind);
  startVariantArrivals();
  registerCommand({
    id: 'promote',
    label: '选为正稿',
    icon: 'star',
    // Asked apart from `run`, which looks up the card again, so a selection that has changed in
    // between cannot promote the wrong card.
    when: () => !!chosenCard(),
    run: () => {
      const card = chosenCard();
      return card && promoteCard(card);
    },
  });
  registerIslandButton({ command: 'promote', section: 'choose' });
  registerNodeMenu([variantKind.type], (card) => [
    sourceEntry(card),
    linkEntry(card, ['generation'], { name: '生成' }),
    ...(isVariantNode(card) ? otherResults(card) : []),
    deleteEntry(card, '删除这张卡'),
  ]);
}

/** What else only a press on the card's row does. */
function otherResults(card: VariantNode): NodeEntry[] {
  // Each result gets an entry, also the one on view, whose `when` is false. Of three results with
  // the first on view, 2/3 and 3/3 can be chosen.
  return card.vdResults.map((_, place, { length }) => ({
    section: 'content',
    id: 'show',
    label: `显示变体 ${place + 1}/${length}`,
    when: place !== card.vdCur,
    run: () => showResult(card, place),
  }));
}

function chosenCard(): VariantNode | undefined {
  const [card, ...others] = selection();
  // An empty selection leaves `card` undefined, which isVariantNode turns down.
  return others.length === 0 && isVariantNode(card) ? card : undefined;
}
