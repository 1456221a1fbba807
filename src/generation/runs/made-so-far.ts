import { newestResults, resultsOf, runOf } from '../../canvas/graph/results';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { type Counted, outcomeOf, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { projectScope } from '../../canvas/stage/project-scope';
import { randomBase36 } from '../../contract/ids';
import { asRecord, asText } from '../../contract/plain';
import type { ErrorNode } from '../../orders/failed/error-node';
import type { Left } from '../../orders/order-record';
import { isOver, ordersAtHand, ordersFor } from '../../orders/orders';
import { missingPictures } from '../../orders/retrying/asked-again';
import { bringWaiting } from '../../orders/retrying/recovery';
import { waitingWords } from '../../orders/runs/tally';
import { joined } from '../../shell/texts';
import { generationResultContext } from '../results/generation-context';

/** A picture that a generator has made, or that is paid for and on its way. */
export interface Present {
  id: string;
  isComing: boolean;
  /** The picture that it shows anew, by its id, and its place among those of it. */
  camera: unknown;
  variant: unknown;
  /** While it is on its way: the run that has ordered it. */
  run?: string;
  /** The cards of failures that it makes good, by their ids. */
  again?: readonly string[];
}

/** All that there is of a generator's pictures, from whatever run. What waits comes now, if it can be had. */
export async function madeSoFar(generator: CanvasNode): Promise<Present[]> {
  const scope = projectScope();
  const coming = async () => comingTo(generator, scope ? await ordersFor(scope) : []);
  await bringWaiting((await coming()).map(({ id }) => id));
  // One that comes onto the canvas while the orders are read must be in one of the two.
  const waiting = await coming();
  return [...resultsOn(generator), ...waiting];
}

/** All that this page knows of a generator's pictures, from whatever run, without a look at the disk. */
export function presentFor(generator: CanvasNode): Present[] {
  const scope = projectScope();
  return [...resultsOn(generator), ...comingTo(generator, scope ? ordersAtHand(scope) : [])];
}

function comingTo(generator: CanvasNode, orders: readonly Left[]): Present[] {
  return orders.flatMap(({ id, order: { image, isUnsent, arrival, again = [] } }) => {
    // Base images for graphic design name it only in the record of how they were made.
    const { generatorId, generationRunId } = asRecord(image.generationContext);
    const isOwn = [image.source, generatorId].includes(generator.vdId);
    if (!isOwn || isUnsent || isOver(id) || presentNode(id)) return [];
    const run = asText(generationRunId ?? asRecord(asRecord(arrival).card).runId);
    return [{ id, isComing: true, run, again: again.map((card) => card.id), ...shotOf(image.generationContext) }];
  });
}

/** Those that are there, merged into a card or not. */
function resultsOn(generator: CanvasNode): Present[] {
  return resultsOf(generator).map((node) => {
    const stored = 'vdGenerationContext' in node ? asRecord(node.vdGenerationContext) : {};
    return { id: node.vdId, isComing: false, ...shotOf(stored.generatorId ? stored : generationResultContext(node)) };
  });
}

/** Of these, the one that shows a camera anew, by its place among those of it. */
export function presentShot(present: readonly Present[], camera: string, variant: number): Present | undefined {
  return present.find((each) => each.camera === camera && each.variant === variant);
}

/** Of these, the pictures that a run would make: so many for each camera. */
export function amongShots(present: readonly Present[], cameras: readonly string[], batch: number): Present[] {
  const places = Array.from({ length: batch }, (_, variant) => variant);
  return cameras.flatMap((camera) => places.flatMap((variant) => presentShot(present, camera, variant) ?? []));
}

/**
 * The cards of a generator's pictures that have failed, but for those whose pictures are among the `present`. One that shows a
 * result anew is that result's.
 */
export function missingOf({ vdId: generator }: CanvasNode, present: readonly Present[]): ErrorNode[] {
  const coming = new Set(present.flatMap(({ again = [] }) => again));
  return missingPictures(
    ({ vdId, vdSourceId, vdRecipe }) => vdSourceId === generator && !asRecord(vdRecipe).redraws && !coming.has(vdId),
  );
}

/** Pictures of earlier, as a run counts them that goes on. */
export function counted(present: readonly Present[]): Pick<Counted, 'made' | 'waiting'> {
  const idsOf = (which: boolean) => present.flatMap(({ id, isComing }) => (isComing === which ? id : []));
  return { made: idsOf(false), waiting: idsOf(true) };
}

/** There is all that a run would make. */
export function nothingMissing(present: readonly Present[]): WorkOutcome {
  const { made, waiting } = counted(present);
  const message = joined(made.length && `已有 ${made.length} 张结果，没有重新生成`, waitingWords({ waiting }));
  return outcomeOf({ made, waiting, failed: 0 }, message);
}

/**
 * By what all pictures of a run know each other: others work from them together. What has failed still belongs to its own run,
 * and what goes on from those that are `present` to the latest one, though none of it may have come yet.
 */
export function runIdFor(generator: CanvasNode, [failed]: readonly ErrorNode[], present: readonly Present[]): string {
  if (failed?.vdRunId) return failed.vdRunId;
  const [result] = failed || present.length ? newestResults(generator) : [];
  const latest = result ? runOf(result) : present.find(({ run }) => run)?.run;
  return latest || `genrun-${Date.now().toString(36)}-${randomBase36(5)}`;
}

function shotOf(context: unknown): Pick<Present, 'camera' | 'variant'> {
  const { sourceNodeId, variantIndex } = asRecord(context);
  return { camera: sourceNodeId, variant: variantIndex };
}
