import type { ImageFields } from '../../canvas/kinds/image/add-image';
import type { Size } from '../../canvas/stage/media/pictures';
import type { OngoingWork } from '../../canvas/stage/node-work/node-work';
import type { Point } from '../../canvas/stage/view/view';
import type { ErrorNode } from '../../orders/failed/error-node';
import { startPendingVisual } from '../../orders/pending/pending-visuals';
import { beginRunStep, commitRunStep } from '../../orders/undone/run-step';
import type { GeneratorNode } from '../generator/generator-node';
import type { GeneratorParams } from '../recipes/generator-params';
import type { NewVariant } from '../variants/variant-record';
import { makePictures, type PictureTask, type Tally } from './making';

/** Pictures that a generator makes one after the other, until one fails. */
interface Series {
  params: GeneratorParams;
  /** What each is called in the log, and what the user is told when one fails. */
  name: string;
  failure: string;
  size: Size;
  places: readonly Point[];
  /** The cards in whose places they come. */
  again: readonly ErrorNode[];
  tally: Tally;
  madeFrom?: PictureTask['madeFrom'];
  ask: PictureTask['ask'];
  describe(index: number): ImageFields;
  /** They come as cards of results, and not as plain pictures. */
  variant?: NewVariant;
  tell(): void;
}

export async function makeSeries(run: OngoingWork, node: GeneratorNode, series: Series): Promise<void> {
  const { params, name, failure, size, places, again, tally, madeFrom, ask, describe, variant, tell } = series;
  const capture = beginRunStep();
  const tasks = places.map((placement, index): PictureTask => {
    const visual = startPendingVisual(node, index, places.length, false, { scope: run.scope, ...size, placement });
    return {
      name: `${name} ${index + 1}`,
      failure,
      size,
      visual,
      madeFrom,
      ask,
      describe: () => describe(index),
      again: again[index],
      variant,
    };
  });
  await makePictures(tasks, { run, tally, capture, what: params, atOnce: 1, endsWithFailure: true, tell });
  commitRunStep(capture, name);
}
