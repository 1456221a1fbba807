import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { OngoingWork } from '../../canvas/stage/node-work/node-work';
import type { Point } from '../../canvas/stage/view/view';
import type { ErrorNode } from '../../orders/failed/error-node';
import type { Asked, PictureTask } from '../../orders/runs/make-picture';
import { announceConceptOnce } from '../generator/concept-notice';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN } from '../recipes/design-modes';
import { showsRoom } from '../results/origin';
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
  /** The only ones that are to be made, if there are any: others have failed, and are asked for by their cards. */
  again: readonly Missed[];
  /** Those that there are already. */
  present: readonly Present[];
  /** Others that have failed before. */
  missed: readonly Missed[];
}

/** A picture that has failed, by the camera that it was to show anew and its place among those of it. */
export interface Missed {
  camera: string;
  variant: number;
  /** The card that goes when it is made. */
  card: ErrorNode;
  /** Where that stands, unless it is merged. */
  at: Point | undefined;
}

/** A camera's picture, and its place among those of the camera. */
interface ReadyShot {
  camera: ReadyCamera;
  variant: number;
  again: readonly ErrorNode[];
  at?: Point | undefined;
}

/**
 * What a run is to make, with a place beside the generator for each picture; those of one camera lie next to each other.
 * Different cameras come before second pictures of any.
 */
export function cameraTasks(generator: CanvasNode, ready: ReadyRun, batch: Batch): PictureTask[] {
  const shots = batch.again.length ? shotsAgain(ready, batch) : allShots(ready, batch);
  if (!shots.length) return [];
  const sources = shots.map(({ camera }) => camera.input.source);
  const cards = sources.map((source) => expectedGeneratorOutputSize(ready.params, source));
  const widths = [...cards.map(({ width }) => width), ...sources.map((source) => widestOutput(ready.params, source))];
  const largest = { width: Math.max(...widths), height: Math.max(...cards.map(({ height }) => height)) };
  const missed = shots.map(({ at }) => at);
  const places = missed.every(Boolean) ? missed : resultPlaces(generator, shots.length, largest);
  const tasks = shots.map((shot, index) => {
    const task = taskFor(generator, shot, ready, batch);
    return { variant: shot.variant, task: { ...task, size: cards[index] ?? largest, at: places[index] } };
  });
  return tasks.sort((one, other) => one.variant - other.variant).map(({ task }) => task);
}

/** What cards stand for of a run that has these cameras: each names the picture, or its place in the run tells. */
export function missedBy(cards: readonly ErrorNode[], cameras: readonly string[]): Missed[] {
  return cards.map((card) => {
    const { vdCameraId, vdVariant, vdBatchIndex: index, vdBatchTotal: total } = card;
    const at = card.getStage() ? card.position() : undefined;
    if (vdCameraId) return { camera: vdCameraId, variant: vdVariant, card, at };
    const perCamera = Math.max(1, Math.round(total / cameras.length));
    const camera = cameras[Math.floor(index / perCamera)] ?? cameras[0] ?? '';
    return { camera, variant: index % perCamera, card, at };
  });
}

function shotsAgain({ cameras }: ReadyRun, { again }: Batch): ReadyShot[] {
  return again.flatMap(({ camera: id, variant, card, at }) => {
    const camera = cameras.find(({ input }) => input.source.vdId === id);
    return camera ? { camera, variant, again: [card], at } : [];
  });
}

function allShots({ cameras }: ReadyRun, { batch, present, missed }: Batch): ReadyShot[] {
  const shots = cameras.flatMap((camera) => Array.from({ length: batch }, (_, variant) => ({ camera, variant })));
  return shots.flatMap(({ camera, variant }) => {
    const { vdId } = camera.input.source;
    if (presentShot(present, vdId, variant)) return [];
    const own = missed.filter((each) => each.camera === vdId && each.variant === variant);
    return { camera, variant, again: own.map(({ card }) => card), at: own.find(({ at }) => at)?.at };
  });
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
  const isOfRoom = ready.mode !== DESIGN_MODE_CONCEPT || showsRoom(source);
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
      room: (work.node() ?? generator).vdRoom || (isOfRoom && source.vdRoom) || '',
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
