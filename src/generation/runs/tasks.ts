import type { Size } from '../../canvas/engine/media/pictures';
import type { CanvasNode } from '../../canvas/engine/node-kinds';
import type { ProjectScope } from '../../canvas/engine/project-scope';
import type { Point } from '../../canvas/engine/view/view';
import { type PendingVisual, startPendingVisual } from '../pending/pending-visuals';
import { expectedGeneratorOutputSize } from './output-size';
import type { ReadyCamera, ReadyRun } from './preparation';
import { resultPlaces } from './result-places';
import { resultLabel } from './result-record';

/** One picture that a run makes. */
export interface Task {
  camera: ReadyCamera;
  /** Its place among those of the camera. */
  variant: number;
  label: string;
  /** Of the card that will come. */
  size: Size;
}

export type PlacedTask = Task & { visual: PendingVisual };

/** A single picture of an earlier run that is to be made again: its place in that run, and on the canvas. */
export interface Again {
  index: number;
  total: number;
  at: Point;
}

/** All pictures of a run, those of one camera next to each other; or the one that is to be made again. */
export function tasksOf(ready: ReadyRun, batch: number, again?: Again): Task[] {
  const { cameras, params } = ready;
  const task = (camera: ReadyCamera, variant: number): Task => ({
    camera,
    variant,
    label: resultLabel(ready, camera, variant, batch),
    size: expectedGeneratorOutputSize(params, camera.input.source),
  });
  if (!again) return cameras.flatMap((camera) => Array.from({ length: batch }, (_, variant) => task(camera, variant)));
  const perCamera = Math.max(1, Math.round(again.total / cameras.length));
  const camera = cameras[Math.floor(again.index / perCamera)] ?? cameras[0];
  return camera ? [task(camera, again.index % perCamera)] : [];
}

/** Keeps a place beside the generator for each picture, or the one that it was to have. */
export function placeTasks(
  generator: CanvasNode,
  tasks: readonly Task[],
  { scope, recipe, at }: { scope: ProjectScope; recipe: unknown; at?: Point },
): PlacedTask[] {
  const largest = {
    width: Math.max(...tasks.map(({ size }) => size.width)),
    height: Math.max(...tasks.map(({ size }) => size.height)),
  };
  const places = at ? [at] : resultPlaces(generator, tasks.length, largest);
  return tasks.map((task, index) => {
    const meta = { scope, recipe, ...task.size, placement: places[index] };
    return { ...task, visual: startPendingVisual(generator, index, tasks.length, false, meta) };
  });
}
