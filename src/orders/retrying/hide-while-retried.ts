import { nodeById } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { hideNode, showNode } from '../../canvas/stage/scene/hiding';
import { removeErrorCards } from '../failed/error-cards';
import type { ErrorNode } from '../failed/error-node';

const AGAIN = 'asked for again';

/** Cards whose projects had left the canvas when something took their place. */
const replaced = new Map<ProjectScope, Set<string>>();

export function startSetAsideCards(): void {
  addEventListener('project-ready', () => {
    const scope = projectScope();
    const ids = scope && replaced.get(scope);
    if (!ids) return;
    replaced.delete(scope);
    removeErrorCards(({ vdId }) => ids.has(vdId));
  });
}

/**
 * What these cards stand for is asked for again. They are out of sight until the answered function is called: those in whose
 * place nothing has come are seen again then.
 */
export function hideWhileRetried(cards: readonly ErrorNode[]): () => void {
  for (const card of cards) hideNode(card, AGAIN);
  return () => {
    for (const { vdId } of cards) {
      const card = nodeById(vdId);
      if (card) showNode(card, AGAIN);
    }
  };
}

/** A picture has come in the place of a card, or word of another failure. */
export function replaceCard(scope: ProjectScope, { vdId: id }: ErrorNode): void {
  if (scope.isOpen()) removeErrorCards(({ vdId }) => vdId === id);
  else replaced.set(scope, (replaced.get(scope) ?? new Set()).add(id));
}
