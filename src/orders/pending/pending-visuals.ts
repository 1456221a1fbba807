import { registerComingLines } from '../../canvas/graph/edges/flow';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { followClear } from '../../canvas/stage/clearing';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { type Box, fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { registerComingNodes } from '../../canvas/stage/view/free-place';
import { type Point, rafSync } from '../../canvas/stage/view/view';
import { failureText } from '../../contract/plain';
import { registerRuntimeStats } from '../../shell/runtime-stats';
import { placeErrorCard, removeErrorCards, type Shot } from '../failed/error-cards';
import { mayBePaid } from '../undelivered';
import { openPendingPlace, type PendingPlace } from './pending-place';
import { resultSlot } from './slots';

/** The place of a result that is still being made. Whoever makes it has this, and ends it. */
export interface PendingVisual {
  /** Its turn has come. */
  activate(): void;
  /** The result has come, and is being stored. */
  store(): void;
  /** Where the user wants the result: also after the place has been given up. */
  position(): Point;
  /** The result is there. */
  stop(): void;
  /** Nobody wants the result any more, nor to know why it has failed. */
  cancel(): void;
  /**
   * There is no result, for this reason: a card says so in its place, whose id is answered. Where that cannot come, the user is
   * told.
   */
  fail(failure: unknown): Promise<string>;
}

interface Meta {
  /** The project that the result is for; the open one unless told otherwise. */
  scope?: ProjectScope | null;
  /** What is being done. */
  verb?: string;
  /** The size of the card that will come. */
  width?: number;
  height?: number;
  /** The result takes the place of something else: only a failure is seen here. */
  isUnseen?: boolean;
  /** Without it, the next free place beside the source. */
  placement?: Point;
  /** How the result was to be made: a failure keeps it. */
  recipe?: unknown;
  shot?: Shot;
}

const INERT: PendingVisual = {
  activate() {},
  store() {},
  position: () => ({ x: 0, y: 0 }),
  stop() {},
  cancel() {},
  fail: async () => '',
};

/** Those on the canvas, in the order in which they came. */
const pendingVisuals = new Set<PendingPlace>();

/** Keeps the places of what is still being made free, and shows how long it takes. */
export function startPendingVisuals(): void {
  registerComingLines(() => {
    const others = pendingBoxes();
    return [...pendingVisuals].flatMap((place) => place.line(others) ?? []);
  });
  registerComingNodes(pendingBoxes);
  registerRuntimeStats(() => ({ pending: pendingVisuals.size }));
  followClear(clearPendingVisuals);
  setInterval(() => {
    for (const place of pendingVisuals) place.tick();
  }, 1000);
}

/** Shows where one of `batchTotal` results will be that come from a node. Until it is `active`, it waits for its turn. */
export function startPendingVisual(
  source: CanvasNode | null | undefined,
  batchIndex = 0,
  batchTotal = 1,
  active = true,
  { scope = projectScope(), verb = '生成中', isUnseen, width, height, placement, recipe, shot }: Meta = {},
): PendingVisual {
  if (!source || !scope) return INERT;
  const from = fastVisualNodeRect(source);
  const size = { width: Math.round(width || from.width || 320), height: Math.round(height || from.height || 240) };
  const at = { ...(placement ?? resultSlot(source, size, batchIndex, pendingBoxes())), ...size };
  // A project that has been left shows nothing, and still gets its results where they were to be.
  const isSeen = scope.isOpen() && !isUnseen;
  const place = isSeen ? openPendingPlace(source, at, verb, `第 ${batchIndex + 1}/${batchTotal || 1} 张`) : null;
  if (place) pendingVisuals.add(place);
  rafSync();
  const box = place?.box ?? (() => at);
  const activate = () => {
    if (place && pendingVisuals.has(place)) place.activate();
  };
  const stop = () => place && close(place);
  if (active) activate();
  let errorId = '';
  return {
    activate,
    store: () => place?.store(),
    position() {
      const { x, y } = box();
      return { x, y };
    },
    stop,
    cancel() {
      stop();
      if (errorId) removeErrorCards(({ vdId }) => vdId === errorId);
    },
    async fail(failure) {
      const missing = { box, failure, sourceId: source.vdId, recipe, index: batchIndex, total: batchTotal, shot };
      try {
        const id = await placeErrorCard(scope, missing);
        // What has been paid for, or may have been, is told all the same.
        if (!mayBePaid(failure)) errorId = id;
        return id;
      } catch (reason) {
        say(failureText(reason), true);
        return '';
      } finally {
        stop();
      }
    },
  };
}

/** The canvas is for something else now. What is being made goes on. */
function clearPendingVisuals(): void {
  for (const place of [...pendingVisuals]) close(place);
}

function close(place: PendingPlace): void {
  if (pendingVisuals.delete(place)) place.close();
  rafSync();
}

function pendingBoxes(): Box[] {
  return [...pendingVisuals].map(({ box }) => box());
}
