import type { ImageNode } from '../../../canvas/kinds/image/image-node';
import { beginNodeWork, refuseIfBusy, workOn } from '../../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../../canvas/stage/node-work/work-outcome';
import { projectScope } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { clonePlain } from '../../../contract/plain';
import type { ErrorNode } from '../../../orders/failed/error-node';
import { setAside } from '../../../orders/retrying/set-aside';
import { loadConfigs } from '../../../providers/engine-configs';
import { engineOf } from '../../../providers/registry/engines';
import { lastingJobs } from '../../../shell/lasting-work';
import type { Recipe } from '../../recipes/recipe';
import { waitingWords } from '../../runs/making';
import { beginImageRun } from './image-run';

const GENERATING = { busy: '这张图还在生成' };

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
  const scope = projectScope();
  const [first] = images;
  if (!scope) return refuse('请先打开项目');
  if (!first) return refuse('请先选择图片');
  const { engineId } = recipe;
  if (!loadConfigs()[engineId]?.apiKey) {
    return refuse(`请先在 设置 → 引擎 配置「${engineOf(engineId)?.label ?? engineId}」的 Key`);
  }
  const free = images.filter((image) => !workOn(image));
  const refusal = free.length ? null : refuseIfBusy(first);
  if (refusal) return refusal;
  const total = free.length;
  const own = clonePlain(recipe);
  const runs = free.flatMap((image, index) => {
    const work = beginNodeWork(image, GENERATING);
    return 'ending' in work ? [] : { work, ...beginImageRun(work, image, own, { index, total, again }) };
  });
  const left = () => runs.reduce((sum, run) => sum + run.left(), 0);
  if (total > 1) say(`开始为 ${total} 张图依次生成，请稍候…`);
  const count = newCount();
  const carryOut = async () => {
    for (const run of runs) {
      const { made, waiting, failed } = await run.carryOut();
      count.made.push(...made);
      count.waiting.push(...waiting);
      count.failed += failed;
    }
  };
  await lastingJobs(scope, left, carryOut()).finally(setAside(again));
  const isCancelled = runs.some(({ work }) => work.signal.aborted);
  const missing = [count.failed && `其中 ${count.failed} 张结果失败`, waitingWords(count)].filter(Boolean);
  if (total > 1 && !isCancelled) {
    const summary = missing.length ? `${total} 张图已依次生成` : `全部 ${total} 张图生成完毕`;
    say([summary, ...missing].join('，'), missing.length > 0);
  }
  return outcomeOf(count, `已生成 ${count.made.length}/${total * own.batch} 张`, isCancelled);
}
