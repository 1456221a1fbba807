import { addToCapture, type CreationCapture } from '../../../canvas/editing/history/creation';
import { select } from '../../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../../canvas/editing/selection/untouched';
import type { ImageNode } from '../../../canvas/kinds/image/image-node';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { nodes } from '../../../canvas/stage/node-list';
import type { OngoingWork } from '../../../canvas/stage/node-work/node-work';
import type { Counted } from '../../../canvas/stage/node-work/work-outcome';
import { saveStatusText } from '../../../canvas/stage/save-indicator';
import { say } from '../../../canvas/stage/say';
import { failureText } from '../../../contract/plain';
import { askPatiently } from '../../../orders/asking';
import { type ErrorNode, isErrorNode } from '../../../orders/failed/error-node';
import { setGenBadge } from '../../../orders/failed/gen-badge';
import { type PendingVisual, startPendingVisual } from '../../../orders/pending/pending-visuals';
import { beginRunStep, commitRunStep } from '../../../orders/undone/run-step';
import { isDrawerOpen } from '../../../shell/chrome/drawers';
import { joined } from '../../../shell/texts';
import type { Recipe } from '../../recipes/recipe';
import {
  droppedWords,
  makePictures,
  newTally,
  type PictureTask,
  sentWords,
  stillToCome,
  waitingWords,
} from '../../runs/making';
import { expectedGeneratorOutputSize } from '../../runs/output-size';
import { resultColumn } from '../../runs/result-places';
import { newVariant } from '../../variants/variant-record';
import { roomReference, roomReferenceNode } from '../rooms/room-references';
import { recipeRequest } from './recipe-request';
import { checkSize, giveUpSize } from './size-check';

/** How long the reason stays on an image of which nothing could be asked for, in milliseconds. */
const REASON_STAYS = 6000;
const LONGEST_REASON = 30;

/** Which of the images this is that follow each other, and the cards in whose places its pictures come, if there are any. */
interface Turn {
  index: number;
  total: number;
  again: readonly ErrorNode[];
}

/** The pictures that are made of one image. */
interface ImageRun {
  /** How many are still to come. */
  left(): number;
  /** Has them made, one after the other. Never fails; answers what has become of them. */
  carryOut(): Promise<Counted>;
}

/** Takes all that is needed from the canvas, and keeps a place for each picture. Nothing is asked for yet. */
export function beginImageRun(work: OngoingWork, image: ImageNode, recipe: Recipe, turn: Turn): ImageRun {
  const { scope, signal } = work;
  const { index, total, again } = turn;
  const { engineId, batch } = recipe;
  const prefix = total > 1 ? `第${index + 1}/${total}张 ` : '';
  const tally = newTally();
  const pressed = selectionMoment();
  const capture = beginRunStep();
  const variant = newVariant(image, recipe, roomReferenceNode(image.vdRoom) && roomReference(image.vdRoom));
  const request = recipeRequest(image, recipe);
  // When its turn comes, the user is told.
  request.catch(() => {});
  const begun = `${prefix}生成中 0/${batch}…`;
  work.say(begun);
  const size = expectedGeneratorOutputSize(recipe, image);
  const places = again.length ? again.map((card) => card.position()) : resultColumn(image, batch, size);
  const visuals = places.map((at, place) =>
    startPendingVisual(image, place, batch, index + place === 0, { scope, recipe, ...size, placement: at }),
  );

  signal.addEventListener('abort', () => {
    for (const visual of visuals) visual.cancel();
    work.end();
  });

  let clearBadge = () => {};
  const show = (status: string, onImage = status) => {
    work.say(status);
    if (!scope.isOpen()) return;
    saveStatusText(status);
    clearBadge = setGenBadge(work.node() ?? null, onImage);
  };

  const taskOf = (visual: PendingVisual, place: number): PictureTask => {
    const name = `第 ${place + 1}/${batch} 张`;
    return {
      name,
      failure: `${name}异常`,
      size,
      visual,
      async ask(signal, delivery) {
        try {
          return await askPatiently(engineId, { ...(await request), signal, delivery });
        } catch (failure) {
          if (scope.isOpen()) giveUpSize(recipe, failure);
          throw failure;
        }
      },
      variant,
      again: again[place],
      describe: () => ({
        label: recipe.styleName,
        room: (work.node() ?? image).vdRoom,
        source: image.vdId,
      }),
      arrived(added) {
        checkSize(recipe.size, added);
        show(`${prefix}${name}已生成`, `${prefix}${name}`);
        // Whoever goes on with the recipe of the selected images is not taken away from them.
        if (place === 0 && added.node && !isDrawerOpen('right') && isUntouchedSince(pressed)) select(added.node);
      },
    };
  };

  const makeAll = async () => {
    show(begun);
    await request;
    const tasks = signal.aborted ? [] : visuals.map((visual, place) => taskOf(visual, place));
    await makePictures(tasks, { run: work, tally, capture, what: recipe, atOnce: 1, tell() {} });
  };

  const failAll = async (failure: unknown) => {
    const message = failureText(failure);
    tally.failed = batch;
    say(`${prefix}生成失败：${message}`, true);
    const reason = `生成失败：${message.slice(0, LONGEST_REASON)}`;
    if (scope.isOpen()) setTimeout(setGenBadge(work.node() ?? null, reason, 'var(--danger)'), REASON_STAYS);
    for (const visual of visuals) await visual.fail(failure);
  };

  return {
    left: () => (signal.aborted ? 0 : stillToCome(batch, tally)),
    async carryOut() {
      await makeAll().catch((failure) => (signal.aborted ? undefined : failAll(failure)));
      clearBadge();
      const made = tally.made.length;
      work.end();
      const status = `${prefix}已生成 ${made}/${batch} 张`;
      const hasFailed = !made && tally.failed > 0;
      const message = hasFailed
        ? `生成失败 · 0/${batch} 张`
        : joined(signal.aborted && '已取消', status, waitingWords(tally), sentWords(tally), droppedWords(tally));
      takeErrorCards(capture, image.vdId);
      commitRunStep(capture, '生成结果');
      if (scope.isOpen()) afterMutation(message);
      else say(`「${scope.project.name}」${message}`);
      return tally;
    },
  };
}

/** What has failed goes with an undo, too; but not a card by which a picture can be had that has been paid for. */
function takeErrorCards(capture: CreationCapture, imageId: string): void {
  for (const { id, sceneNode: node } of nodes) {
    const isNew = !capture.present.nodes.has(id);
    if (isNew && isErrorNode(node) && node.vdSourceId === imageId && !node.vdOrderId) addToCapture(capture, node);
  }
}
