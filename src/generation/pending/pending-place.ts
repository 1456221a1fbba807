import type { CanvasNode } from '../../canvas/engine/node-kinds';
import { nodeIndex } from '../../canvas/engine/node-list';
import type { Box } from '../../canvas/engine/view/boxes';
import { openPendingCard } from './pending-card';
import { addPendingLine } from './pending-lines';

/** A place on the canvas that is kept free for a result. */
export interface PendingPlace {
  box(): Box;
  /** Somebody works on the result from now on. */
  activate(): void;
  /** Another second has passed. */
  tick(): void;
  close(): void;
}

/** Shows the place, and a line to it from the node that the result is made from. `which` is its number in the batch. */
export function openPendingPlace({ vdId }: CanvasNode, at: Box, verb: string, which: string): PendingPlace {
  /** Null while it waits for its turn. */
  let seconds: number | null = null;
  const card = openPendingCard(at);
  const removeLine = addPendingLine({
    source: () => nodeIndex.get(vdId)?.sceneNode,
    end: card.box,
    isActive: () => seconds !== null,
  });
  const count = (passed: number) => {
    seconds = passed;
    card.show(`${verb} · ${which} · 已等待 ${passed}s`, true);
  };
  card.show(`排队中 · ${which}`, false);
  return {
    box: card.box,
    activate: () => seconds ?? count(0),
    tick() {
      if (seconds !== null) count(seconds + 1);
    },
    close() {
      card.remove();
      removeLine();
    },
  };
}
