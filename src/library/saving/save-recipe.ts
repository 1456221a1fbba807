/*
 * Saves the settings for making pictures as a library entry. They come from the selected generator
 * or else from the recipe panel, and are read before the dialog opens, so they also supply the
 * suggested name. The outcome is told to the user and answered as a boolean; a failure is not
 * thrown on.
 */
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import { clonePlain, failureText } from '../../contract/plain';
import { paramsFromNodes } from '../../generation/generator/effective-params';
import { type GeneratorNode, isGeneratorNode } from '../../generation/generator/generator-node';
import { getRecipeSnapshot } from '../../generation/recipes/current-recipe';
import type { Recipe } from '../../generation/recipes/recipe';
import { wordsOf } from '../../generation/runs/missing-input';
import { aliasOf } from '../../providers/registry/model-names';
import { captureAssetPreview } from '../previews/asset-preview';
import { captureWorkflowCompositePreview } from '../previews/selection-preview';
import { askForPlace, keepAsset } from './keep';

/** Keeps how pictures are made now. Answers whether that is kept. */
export async function saveCurrentAsset(): Promise<boolean> {
  const recipe = recipeInHand();
  const { styleName, model } = recipe;
  try {
    const place = await askForPlace('asset', `${styleName || '室内方案'} · ${model ? aliasOf(model) : '模型'}`);
    if (!place) return false;
    const { name } = place.details;
    // The preview of the recipe is made only when the selection yields none.
    await keepAsset(place, async () => ({
      preview:
        (await captureWorkflowCompositePreview()) || (await captureAssetPreview({ recipe: { ...recipe }, name })),
      recipe: { ...recipe },
    }));
    say(`${place.existing ? '已覆盖' : '已保存'}通用资产：${name}`);
    return true;
  } catch (failure) {
    say(`保存通用资产失败：${failureText(failure)}`, true);
    return false;
  }
}

/** What the selected generator works by, with its words; without one, that of the recipe panel. */
function recipeInHand(): Recipe & { prompt?: string } {
  // With several generators selected, the first in the selection counts.
  const generator = selection().find((node): node is GeneratorNode => isGeneratorNode(node));
  if (!generator) return getRecipeSnapshot();
  const prompt = wordsOf(generator);
  // Later spreads win: a field in both `vdParams` and `paramsFromNodes` takes its value from the
  // latter. Words replace the prompt only when there are some, so an empty text leaves an earlier
  // one standing.
  return { ...clonePlain(generator.vdParams), ...paramsFromNodes(generator), ...(prompt && { prompt }) };
}
