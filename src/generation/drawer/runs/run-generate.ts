import type { ImageNode } from '../../../canvas/kinds/image/image-node';
import { nodeById } from '../../../canvas/stage/node-list';
import { refuseIfBusy, workOn } from '../../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../../canvas/stage/node-work/work-outcome';
import { projectScope } from '../../../canvas/stage/project-scope';
import { saveStatusText } from '../../../canvas/stage/save-indicator';
import { say } from '../../../canvas/stage/say';
import { clonePlain, failureText } from '../../../contract/plain';
import type { ErrorNode } from '../../../orders/failed/error-node';
import { setGenBadge } from '../../../orders/failed/gen-badge';
import type { PictureTask } from '../../../orders/runs/make-picture';
import { runOrders } from '../../../orders/runs/run-orders';
import { missingWords } from '../../../orders/runs/tally';
import { engineOf } from '../../../providers/registry/engines';
import { isDrawerOpen } from '../../../shell/chrome/drawers';
import { joined } from '../../../shell/texts';
import { hasKey } from '../../controls/ask-for-key';
import type { Recipe } from '../../recipes/recipe';
import { expectedGeneratorOutputSize } from '../../runs/output-size';
import { resultColumn } from '../../runs/result-places';
import { asVariant } from '../../variants/add-variant';
import { newVariant } from '../../variants/variant-record';
import { roomReference, roomReferenceNode } from '../rooms/room-references';
import { recipeRequest } from './recipe-request';
import { checkSize, giveUpSize } from './size-check';

/** How long the reason stays on an image of which nothing has come, in milliseconds. */
const REASON_STAYS = 6000;
const LONGEST_REASON = 30;

/**
 * Makes pictures of images by a recipe, one after the other. They come beside their images in the project in which this
 * was begun, by the recipe as it is now. Images that are worked on already are left out. `again` are cards in whose
 * places they come, one in each.
 */
export async function runGenerate(
  images: readonly ImageNode[],
  recipe: Recipe,
  again: readonly ErrorNode[] = [],
): Promise<WorkOutcome> {
  const [first] = images;
  if (!first) return refuse('请先选择图片');
  const { engineId, batch } = recipe;
  if (!hasKey(engineId)) {
    return refuse(`请先在 设置 → 引擎 配置「${engineOf(engineId)?.label ?? engineId}」的 Key`);
  }
  const free = images.filter((image) => !workOn(image));
  const refusal = free.length ? null : refuseIfBusy(first);
  if (refusal) return refusal;
  const total = free.length;
  const own = clonePlain(recipe);
  if (total > 1) say(`开始为 ${total} 张图依次生成，请稍候…`);
  const runs: Promise<WorkOutcome>[] = [];
  for (const [index, image] of free.entries()) {
    const prefix = total > 1 ? `第${index + 1}/${total}张 ` : '';
    runs.push(makeOf(image, own, { prefix, again, after: runs.at(-1) }));
  }
  const outcomes = await Promise.all(runs);
  const count = newCount();
  for (const { ending, ids, failed } of outcomes) {
    (ending === 'waiting' ? count.waiting : count.made).push(...ids);
    count.failed += failed;
  }
  const isCancelled = outcomes.some(({ ending }) => ending === 'cancelled');
  if (total > 1 && !isCancelled) {
    const { failed } = count;
    say(failed ? `${total} 张图已依次生成，其中 ${failed} 张结果失败` : `全部 ${total} 张图生成完毕`, failed > 0);
  }
  return outcomeOf(count, `已生成 ${count.made.length}/${total * batch} 张`, isCancelled);
}

interface Turn {
  /** Which one of several images it is, in words. */
  prefix: string;
  /** The cards in whose places its pictures come, if there are any. */
  again: readonly ErrorNode[];
  /** The image before it has its pictures. */
  after?: Promise<unknown>;
}

/** All that is needed is taken from the canvas at once, also of an image whose turn comes later. */
async function makeOf(image: ImageNode, recipe: Recipe, { prefix, again, after }: Turn): Promise<WorkOutcome> {
  const { engineId, model, batch, styleName } = recipe;
  const reference = roomReferenceNode(image.vdRoom) && roomReference(image.vdRoom);
  const { arrival, recipe: kept } = asVariant(newVariant(image, recipe, reference));
  const request = recipeRequest(image, recipe);
  // When its turn comes, the user is told.
  request.catch(() => {});
  const size = expectedGeneratorOutputSize(recipe, image);
  const places = again.length ? again : resultColumn(image, batch, size);
  const scope = projectScope();
  let reason = '';
  const tasks = places.map(
    (place, index): PictureTask => ({
      name: `第 ${index + 1}/${batch} 张`,
      size,
      ...('vdId' in place ? { again: [place] } : { at: place }),
      recipe: kept,
      prepare: async () => ({ engineId, model, arrival, request: await request }),
      describe: () => ({ label: styleName, room: (nodeById(image.vdId) ?? image).vdRoom, source: image.vdId }),
      arrived: (placed) => checkSize(recipe.size, placed),
      failed(failure) {
        if (scope?.isOpen()) giveUpSize(recipe, failure);
        reason ||= failureText(failure);
      },
    }),
  );
  const badge = (...words: [string, string?]) => setGenBadge(nodeById(image.vdId) ?? null, ...words);
  let clearBadge = () => {};
  const outcome = await runOrders({
    node: image,
    job: { busy: '这张图还在生成' },
    step: '生成结果',
    count: batch,
    tasks,
    after,
    // Whoever goes on with the recipe of the selected images is not taken away from them.
    get selects() {
      return isDrawerOpen('right') ? undefined : ('first' as const);
    },
    words: {
      going: ({ made }) => `${prefix}${made.length ? '已生成' : '生成中'} ${made.length}/${batch}…`,
      ended(tally, isCancelled) {
        const { made, failed } = tally;
        if (!made.length && failed) return `生成失败 · 0/${batch} 张`;
        return joined(isCancelled && '已取消', `${prefix}已生成 ${made.length}/${batch} 张`, ...missingWords(tally));
      },
      failed: '异常',
      unread: '生成失败',
      tell(words) {
        saveStatusText(words);
        clearBadge = badge(words);
      },
    },
  });
  clearBadge();
  if (outcome.ending === 'nothing') {
    setTimeout(badge(`生成失败：${reason.slice(0, LONGEST_REASON)}`, 'var(--danger)'), REASON_STAYS);
  }
  return outcome;
}
