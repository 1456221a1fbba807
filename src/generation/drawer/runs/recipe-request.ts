import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { readMediaNodeSize } from '../../../canvas/stage/media/outputs';
import { say } from '../../../canvas/stage/say';
import { structureLockLevel } from '../../../providers/prompts/prompt-recipe';
import type { GenerateOptions } from '../../../providers/requests/generate-options';
import { logBoot } from '../../../shell/boot-log';
import { materialsOf } from '../../connected';
import { recipePrompt } from '../../prompts/recipe-prompt';
import type { Recipe } from '../../recipes/recipe';
import { NO_STYLE } from '../../runs/run-inputs';
import { composeRefs, readPicture } from '../../sent-pictures';
import { styleNameOf } from '../rooms/room-facts';
import { roomMaterials } from '../rooms/room-materials';
import { styleNodeFor } from '../rooms/room-references';

/** The most pixels on the longer side of what is sent. */
export const SENT_EDGE = 1024;

/**
 * Reads what the pictures of an image are made from, and answers what is asked for each of them. Nothing of the canvas is
 * looked at after the first step: it can be another one soon after.
 */
export async function recipeRequest(image: CanvasNode, recipe: Recipe): Promise<GenerateOptions> {
  const { engineId, model = '', size, aspect } = recipe;
  const styleNode = styleNodeFor(image);
  const styleOfReference = styleNameOf(styleNode);
  const [materials, sourceSize, picture, style] = await Promise.all([
    materialsOf(roomMaterials()?.seenIn(image) ?? ''),
    readMediaNodeSize(image),
    readPicture(image, SENT_EDGE),
    styleNode ? readPicture(styleNode, SENT_EDGE) : '',
  ]);
  if (!picture) throw new Error('原图读取失败，请检查图片文件或磁盘是否还在');
  if (styleNode && !style) say(NO_STYLE, true);
  const composed = style && (await composeRefs(picture, style).catch(() => ''));
  const isFree = structureLockLevel(recipe.strength / 100, style !== '') === 'free';
  const materialText = materials.text({ engineId, model, isFree });
  const prompt = recipePrompt(recipe, {
    hasStyleReference: style !== '',
    hasMaterialSheet: materials.sheet !== '',
    styleOfReference,
    materialText,
  });
  logBoot(`[prompt] 引擎=${engineId} · ${recipe.styleName} · ${recipe.weather} · 结构 ${recipe.strength}`);
  logBoot(`[prompt] 最终提示词 ${prompt.length} 字`);
  return {
    prompt,
    imageDataURL: picture,
    styleReferenceDataURL: style,
    composedReferenceDataURL: composed,
    materialReferenceDataURL: materials.sheet,
    size,
    aspect,
    model,
    sourceSize,
  };
}
