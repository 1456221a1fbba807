import type { CanvasNode } from '../../canvas/stage/node-kinds';
import type { OngoingWork } from '../../canvas/stage/node-work/node-work';
import type { Point } from '../../canvas/stage/view/view';
import type { DeliveryId } from '../../contract/services';
import { askPatiently } from '../../orders/asking';
import type { ErrorNode } from '../../orders/failed/error-node';
import { startPendingVisual } from '../../orders/pending/pending-visuals';
import { announceConceptOnce } from '../generator/concept-notice';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN } from '../recipes/design-modes';
import { composeRefs } from '../sent-pictures';
import { type Present, presentShot } from './made-so-far';
import type { PictureTask } from './making';
import { expectedGeneratorOutputSize, widestOutput } from './output-size';
import type { ReadyCamera, ReadyRun } from './preparation';
import { resultPlaces } from './result-places';
import { resultContext, resultLabel } from './result-record';

/** A picture of an earlier run that is to be made again, and its place on the canvas. */
export interface Again {
  card: ErrorNode;
  at: Point;
}

interface Batch {
  run: OngoingWork;
  runId: string;
  /** Pictures for each camera. */
  batch: number;
  /** The only ones to be made, if there are any. */
  again: readonly Again[];
  /** Those that there are already. */
  present: readonly Present[];
}

/** A camera's picture, and its place among those of the camera. */
interface ReadyShot {
  camera: ReadyCamera;
  variant: number;
  again?: Again;
}

/**
 * What a run is to make, with a place beside the generator for each picture; those of one camera lie next to each other.
 * Different cameras come before second pictures of any.
 */
export function cameraTasks(generator: CanvasNode, ready: ReadyRun, batch: Batch): PictureTask[] {
  const shots = batch.again.length ? batch.again.flatMap((each) => shotAgain(ready, each)) : allShots(ready, batch);
  if (!shots.length) return [];
  const sources = shots.map(({ camera }) => camera.input.source);
  const cards = sources.map((source) => expectedGeneratorOutputSize(ready.params, source));
  const widths = [...cards.map(({ width }) => width), ...sources.map((source) => widestOutput(ready.params, source))];
  const largest = { width: Math.max(...widths), height: Math.max(...cards.map(({ height }) => height)) };
  const places = batch.again.length
    ? shots.map(({ again }) => again?.at)
    : resultPlaces(generator, shots.length, largest);
  const tasks = shots.map((shot, index) => {
    const size = cards[index] ?? largest;
    const which = { camera: shot.camera.input.source.vdId, variant: shot.variant };
    const meta = { scope: batch.run.scope, recipe: ready.recipe, shot: which, ...size, placement: places[index] };
    const visual = startPendingVisual(generator, index, shots.length, false, meta);
    return { variant: shot.variant, task: { ...taskFor(generator, shot, ready, batch), size, visual } };
  });
  return tasks.sort((one, other) => one.variant - other.variant).map(({ task }) => task);
}

function allShots({ cameras }: ReadyRun, { batch, present }: Batch): ReadyShot[] {
  const shots = cameras.flatMap((camera) => Array.from({ length: batch }, (_, variant) => ({ camera, variant })));
  return shots.filter(({ camera, variant }) => !presentShot(present, camera.input.source.vdId, variant));
}

/** Its card names the picture that it shows anew, or its place in the run tells. */
function shotAgain({ cameras }: ReadyRun, again: Again): ReadyShot[] {
  const { vdCameraId: id, vdVariant: variant, vdBatchIndex: index, vdBatchTotal: total } = again.card;
  if (id) return cameras.flatMap((camera) => (camera.input.source.vdId === id ? { camera, variant, again } : []));
  const perCamera = Math.max(1, Math.round(total / cameras.length));
  const camera = cameras[Math.floor(index / perCamera)] ?? cameras[0];
  return camera ? [{ camera, variant: index % perCamera, again }] : [];
}

function taskFor(
  generator: CanvasNode,
  { camera, variant, again }: ReadyShot,
  ready: ReadyRun,
  { run, runId, batch }: Batch,
) {
  const { nodeId: generatorId } = run;
  const number = camera.input.sourceIndex + 1;
  const name = ready.mode === DESIGN_MODE_PLAN ? `楼层 ${number}F` : `机位 ${number}`;
  return {
    name,
    failure: `${name} 生成失败`,
    again: again?.card,
    madeFrom: [camera.input.source.vdId],
    async ask(signal: AbortSignal, delivery: DeliveryId) {
      const address = await askFor(camera, ready, signal, delivery);
      if (ready.mode === DESIGN_MODE_CONCEPT) announceConceptOnce();
      return address;
    },
    describe: () => ({
      label: resultLabel(ready, camera, variant, batch),
      // Where it has gone meanwhile, its results are for the room that it was in.
      room: (run.node() ?? generator).vdRoom || camera.input.source.vdRoom || '',
      source: generatorId,
      generationContext: resultContext(ready, camera, variant, { generatorId, runId }),
      edge: { from: generatorId, port: 'source', role: 'result' },
    }),
  };
}

async function askFor(camera: ReadyCamera, run: ReadyRun, signal: AbortSignal, delivery: string): Promise<string> {
  const { params, cameras } = run;
  const { sent, reference } = camera;
  const isPlan = run.mode === DESIGN_MODE_PLAN;
  const isMarked = camera.referenceKind === 'mark';
  return askPatiently(params.engineId, {
    prompt: camera.prompt,
    imageDataURL: sent,
    styleReferenceDataURL: reference,
    referenceIsMarked: isMarked,
    composedReferenceDataURL: isPlan || !reference ? '' : await composeRefs(sent, reference).catch(() => ''),
    planMode: isPlan,
    conceptMode: run.isFreeView,
    isMoodReference: run.referenceMode === 'atmosphere',
    materialReferenceDataURL: run.materials.sheet,
    exteriorReferenceDataURL: run.exterior,
    planReferenceDataURLs: isPlan ? cameras.flatMap((other) => (other === camera ? [] : other.picture)) : [],
    additionalReferenceDataURLs: run.siblings,
    size: params.size,
    aspect: params.aspect,
    model: params.model,
    sourceSize: camera.size,
    signal,
    delivery,
  });
}
