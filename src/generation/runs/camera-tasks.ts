import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes } from '../../canvas/stage/node-list';
import type { OngoingWork } from '../../canvas/stage/node-work/node-work';
import type { Point } from '../../canvas/stage/view/view';
import { type ErrorNode, isErrorNode } from '../../orders/failed/error-node';
import type { Asked, PictureTask } from '../../orders/runs/make-picture';
import { announceConceptOnce } from '../generator/concept-notice';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN } from '../recipes/design-modes';
import { composeRefs } from '../sent-pictures';
import { type Present, presentShot } from './made-so-far';
import { expectedGeneratorOutputSize, widestOutput } from './output-size';
import type { ReadyCamera, ReadyRun } from './prepare-run';
import { resultPlaces } from './result-places';
import { resultContext, resultLabel } from './result-record';

interface Batch {
  work: OngoingWork;
  runId: string;
  /** Pictures for each camera. */
  batch: number;
  /** The cards in whose places the only ones come that are to be made, if there are any. */
  again: readonly ErrorNode[];
  /** Those that there are already. */
  present: readonly Present[];
  /** Where others have failed before. */
  missed: readonly Missed[];
}

interface Missed {
  camera: string;
  variant: number;
  at: Point;
}

/** A camera's picture, and its place among those of the camera. */
interface ReadyShot {
  camera: ReadyCamera;
  variant: number;
  again?: ErrorNode;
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
  const missed = shots.map(({ camera, variant }) => {
    return batch.missed.find((each) => each.camera === camera.input.source.vdId && each.variant === variant)?.at;
  });
  const hasPlaces = batch.again.length > 0 || missed.every(Boolean);
  const places = hasPlaces ? missed : resultPlaces(generator, shots.length, largest);
  const tasks = shots.map((shot, index) => {
    const task = taskFor(generator, shot, ready, batch);
    return { variant: shot.variant, task: { ...task, size: cards[index] ?? largest, at: places[index] } };
  });
  return tasks.sort((one, other) => one.variant - other.variant).map(({ task }) => task);
}

/** Where the pictures would be that a generator has not brought: the cards there go when it works again. */
export function missedBy({ vdId }: CanvasNode): Missed[] {
  const cards = canvasNodes().filter(isErrorNode);
  return cards
    .filter(({ vdSourceId, vdOrderId }) => vdSourceId === vdId && !vdOrderId)
    .map((card) => ({ camera: card.vdCameraId, variant: card.vdVariant, at: card.position() }));
}

function allShots({ cameras }: ReadyRun, { batch, present }: Batch): ReadyShot[] {
  const shots = cameras.flatMap((camera) => Array.from({ length: batch }, (_, variant) => ({ camera, variant })));
  return shots.filter(({ camera, variant }) => !presentShot(present, camera.input.source.vdId, variant));
}

/** Its card names the picture that it shows anew, or its place in the run tells. */
function shotAgain({ cameras }: ReadyRun, again: ErrorNode): ReadyShot[] {
  const { vdCameraId: id, vdVariant: variant, vdBatchIndex: index, vdBatchTotal: total } = again;
  if (id) return cameras.flatMap((camera) => (camera.input.source.vdId === id ? { camera, variant, again } : []));
  const perCamera = Math.max(1, Math.round(total / cameras.length));
  const camera = cameras[Math.floor(index / perCamera)] ?? cameras[0];
  return camera ? [{ camera, variant: index % perCamera, again }] : [];
}

function taskFor(
  generator: CanvasNode,
  { camera, variant, again }: ReadyShot,
  ready: ReadyRun,
  { work, runId, batch }: Batch,
): Omit<PictureTask, 'size'> {
  const { nodeId: generatorId } = work;
  const { source, sourceIndex } = camera.input;
  const number = sourceIndex + 1;
  return {
    name: ready.mode === DESIGN_MODE_PLAN ? `楼层 ${number}F` : `机位 ${number}`,
    again,
    madeFrom: [source.vdId],
    recipe: ready.recipe,
    shot: { camera: source.vdId, variant, runId },
    prepare: () => askedFor(camera, ready),
    describe: () => ({
      label: resultLabel(ready, camera, variant, batch),
      // Where it has gone meanwhile, its results are for the room that it was in.
      room: (work.node() ?? generator).vdRoom || source.vdRoom || '',
      source: generatorId,
      generationContext: resultContext(ready, camera, variant, { generatorId, runId }),
      edge: { from: generatorId, port: 'source', role: 'result' },
    }),
    arrived: () => ready.mode === DESIGN_MODE_CONCEPT && announceConceptOnce(),
  };
}

async function askedFor(camera: ReadyCamera, run: ReadyRun): Promise<Asked> {
  const { params, cameras } = run;
  const { engineId, model, size, aspect } = params;
  const { sent, reference } = camera;
  const isPlan = run.mode === DESIGN_MODE_PLAN;
  const request = {
    prompt: camera.prompt,
    imageDataURL: sent,
    styleReferenceDataURL: reference,
    referenceIsMarked: camera.referenceKind === 'mark',
    composedReferenceDataURL: isPlan || !reference ? '' : await composeRefs(sent, reference).catch(() => ''),
    planMode: isPlan,
    conceptMode: camera.isFreeView,
    isMoodReference: run.referenceMode === 'atmosphere',
    materialReferenceDataURL: run.materials.sheet,
    exteriorReferenceDataURL: run.exterior,
    planReferenceDataURLs: isPlan ? cameras.flatMap((other) => (other === camera ? [] : other.picture)) : [],
    additionalReferenceDataURLs: run.siblings,
    size,
    aspect,
    model,
    sourceSize: camera.size,
  };
  return { engineId, model, request };
}
