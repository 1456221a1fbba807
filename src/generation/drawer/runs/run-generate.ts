import type { ImageNode } from '../../../canvas/kinds/image/image-node';
import { requireProject } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import type { Point } from '../../../canvas/stage/view/view';
import { clonePlain } from '../../../contract/plain';
import { loadConfigs } from '../../../providers/engine-configs';
import { engineOf } from '../../../providers/registry/engines';
import { lastingJobs } from '../../../shell/lasting-work';
import type { Recipe } from '../../recipes/recipe';
import { beginImageRun } from './image-run';
import { imageStatus } from './images-at-work';

/**
 * Makes pictures of images by a recipe, one after the other. They come beside their images in the project in which this was
 * begun, by the recipe as it is now. Images that are worked on already are left out. `placement` is for the first picture.
 */
export async function runGenerate(images: readonly ImageNode[], recipe: Recipe, placement?: Point): Promise<void> {
  const scope = requireProject();
  if (!scope) return;
  const { engineId } = recipe;
  if (!loadConfigs()[engineId]?.apiKey) {
    say(`请先在 设置 → 引擎 配置「${engineOf(engineId)?.label ?? engineId}」的 Key`, true);
    return;
  }
  const free = images.filter((image) => imageStatus(image) === undefined);
  const total = free.length;
  if (!total) return;
  const own = clonePlain(recipe);
  const runs = free.map((image, index) => beginImageRun(scope, image, own, { index, total, placement }));
  const left = () => runs.reduce((sum, run) => sum + run.left(), 0);
  if (total > 1) say(`开始为 ${total} 张图依次生成，请稍候…`);
  let failed = 0;
  const carryOut = async () => {
    for (const run of runs) failed += await run.carryOut();
  };
  await lastingJobs(scope, left, carryOut());
  if (total > 1)
    say(failed ? `${total} 张图已依次生成，其中 ${failed} 张结果失败` : `全部 ${total} 张图生成完毕`, failed > 0);
}
