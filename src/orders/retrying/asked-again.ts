import { isOnCanvas } from '../../canvas/kinds/groups/group-node';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import type { NodeRecord } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import { putErrorCard, removeErrorCards } from '../failed/error-cards';
import { errorKind } from '../failed/error-kind';
import type { ErrorNode } from '../failed/error-node';
import { noteAhead } from '../orders';

/** A card whose picture is asked for again: nobody finds it on the canvas meanwhile. */
interface Asked {
  record: NodeRecord;
  /** What is noted on the disk until the picture is ordered goes. */
  forget(): void;
}

/** By the ids of the cards. */
const asked = new Map<string, Asked>();

/** What has come in the place of each card, a picture or the card of another failure, by their ids. */
const replaced = new Map<string, string>();

/** The pictures that these cards stand for are asked for again: the cards leave the canvas. */
export function beginAgain(scope: ProjectScope, cards: readonly ErrorNode[]): void {
  for (const card of cards) {
    const again = errorKind.write(card);
    const image = { ...card.position(), source: card.vdSourceId };
    asked.set(card.vdId, { record: again, forget: noteAhead(scope, { image, card: card.size(), again }) });
  }
  removeErrorCards(({ vdId }) => asked.has(vdId));
}

/** The picture is ordered now. Answers what that order keeps of the card. */
export function orderAgain({ vdId }: ErrorNode): NodeRecord | undefined {
  asked.get(vdId)?.forget();
  return asked.get(vdId)?.record;
}

/** A picture has come in the place of a card, or word of another failure; or it still comes, and nothing is known of it yet. */
export function replaceCard({ vdId }: ErrorNode, by = ''): void {
  // It can have failed before it was ordered.
  asked.get(vdId)?.forget();
  asked.delete(vdId);
  replaced.set(vdId, by);
}

/** Those of the cards in whose places nothing has come are there again, as they were. */
export async function endAgain(scope: ProjectScope, cards: readonly ErrorNode[]): Promise<void> {
  for (const { vdId } of cards) {
    const left = asked.get(vdId);
    if (!left) continue;
    asked.delete(vdId);
    try {
      await putErrorCard(scope, () => left.record);
      left.forget();
    } catch (failure) {
      say(failureText(failure), true);
    }
  }
}

/** Whether the picture of a card is asked for or there: an undo can bring the card back, with what it was merged into once. */
export function isAnswered(id: string): boolean {
  const by = replaced.get(id);
  return asked.has(id) || (!!by && (isOnCanvas(by) || isAnswered(by)));
}
