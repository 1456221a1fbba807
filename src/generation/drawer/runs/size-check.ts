import { say } from '../../../canvas/stage/say';
import { EngineError } from '../../../providers/engine-error';
import { LONGER_SIDES } from '../../../providers/pictures/closest';
import { logBoot } from '../../../shell/boot-log';
import { chooseOutput, currentRecipe } from '../../recipes/current-recipe';
import type { Recipe } from '../../recipes/recipe';

/** A picture that is smaller than this part of what was asked for is told of. */
const ENOUGH = 0.8;

export function checkSize(size: string, { w, h }: { w: number; h: number }): void {
  const edge = LONGER_SIDES.get(size);
  if (!edge || !w || !h) return;
  if (Math.max(w, h) >= ENOUGH * edge) {
    logBoot(`[image] 尺寸校验通过：${w}×${h}`);
    return;
  }
  const message = `实际输出 ${w}×${h}，未达到 ${size} 档`;
  logBoot(`[image] 尺寸校验：${message}`);
  say(message, true);
}

/** A service that refuses the size is asked for its own one next time. */
export function giveUpSize(recipe: Recipe, failure: unknown): void {
  const live = currentRecipe();
  if (!(failure instanceof EngineError) || !/size|尺寸/i.test(failure.message)) return;
  if (live?.size !== recipe.size || live.size === 'auto' || live.engineId !== recipe.engineId) return;
  chooseOutput({ size: 'auto' });
  say('该模型可能不支持所选尺寸档，已自动降级为「跟随原图」，请重试', true);
}
