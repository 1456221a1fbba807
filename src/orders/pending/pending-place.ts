import { edgeTargets } from '../../canvas/graph/edges/edges-on-canvas';
import type { ComingLine } from '../../canvas/graph/edges/flow';
import { routeBetween } from '../../canvas/graph/edges/routes';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeById } from '../../canvas/stage/node-list';
import { seenRect } from '../../canvas/stage/scene/hand';
import type { Box } from '../../canvas/stage/view/boxes';
import { openPendingCard } from './pending-card';

/** A place on the canvas that is kept free for a result. */
export interface PendingPlace {
  box(): Box;
  /** Leads to it from the node that the result is made from, while that is on the canvas, and past `others` on the way. */
  line(others: readonly Box[]): ComingLine | null;
  /** Somebody works on the result from now on. */
  activate(): void;
  /** The result is there, and is being stored: on a slow disk, that is what is waited for. */
  store(): void;
  /** Another second has passed. */
  tick(): void;
  close(): void;
}

/** Shows the place of a result that is made from a node. `which` is its number in the batch. */
export function openPendingPlace({ vdId }: CanvasNode, at: Box, making: string, which: string): PendingPlace {
  let verb = making;
  /** Null while it waits for its turn. */
  let seconds: number | null = null;
  const card = openPendingCard(at);
  const count = (passed: number) => {
    seconds = passed;
    card.show(`${verb} · ${which} · 已等待 ${passed}s`, true);
  };
  card.show(`排队中 · ${which}`, false);
  return {
    box: card.box,
    line(others) {
      const source = nodeById(vdId);
      if (!source) return null;
      const made = edgeTargets(vdId).flatMap((id) => nodeById(id) ?? []);
      const route = routeBetween(seenRect(source), card.box(), [...others, ...made.map(seenRect)]);
      return { route, isFlowing: seconds !== null };
    },
    activate: () => seconds ?? count(0),
    store() {
      verb = '正在保存';
    },
    tick() {
      if (seconds !== null) count(seconds + 1);
    },
    close: card.remove,
  };
}
