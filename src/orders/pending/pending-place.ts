import { standInFor } from '../../canvas/graph/absent-ends';
import { edgeTargets } from '../../canvas/graph/edges/edges-on-canvas';
import type { ComingLine } from '../../canvas/graph/edges/flow';
import { routeBetween } from '../../canvas/graph/edges/routes';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeById } from '../../canvas/stage/node-list';
import { seenRect } from '../../canvas/stage/scene/hand';
import type { Box } from '../../canvas/stage/view/boxes';
import type { ComingNode } from '../../canvas/stage/view/free-place';
import type { Point } from '../../canvas/stage/view/view';
import { randomBase36 } from '../../contract/ids';
import { openPendingCard } from './pending-card';

/** A place on the canvas that is kept free for a result. */
export interface PendingPlace {
  box(): ComingNode;
  /** Leads to it from the node that the result is made from, while that is on the canvas, and past `others` on the way. */
  line(others: readonly Box[]): ComingLine | null;
  /** Somebody works on the result from now on. */
  activate(): void;
  /** The result is there, and is being stored: on a slow disk, that is what is waited for. */
  store(): void;
  /** The result is this node now: whoever takes back an arrangement moves it in the place's stead. */
  became(id: string): void;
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
  const id = `pending${randomBase36(8)}`;
  let resultId = '';
  const moveTo = (corner: Point) => {
    const result = nodeById(resultId);
    if (result) result.position(corner);
    else card.moveTo(corner);
  };
  const count = (passed: number) => {
    seconds = passed;
    card.show(`${verb} · ${which} · 已等待 ${passed}s`, true);
  };
  card.show(`排队中 · ${which}`, false);
  return {
    box() {
      const from = (nodeById(vdId) ?? standInFor(vdId))?.vdId ?? vdId;
      return { ...card.box(), result: { id, from, moveTo } };
    },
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
    became(id) {
      resultId = id;
    },
    tick() {
      if (seconds !== null) count(seconds + 1);
    },
    close: card.remove,
  };
}
