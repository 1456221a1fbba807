/*
 * Builds one comma-joined Chinese prompt from a recipe. The opening is either the style with its
 * scene or, when the user's reference leads, the clauses for that reference. Weather, constraint,
 * structure lock and aspect follow where they apply, and a fixed demand for realism ends the list.
 */
import {
  aspectPhrase,
  exceptions,
  type LockLevel,
  type PromptRecipe,
  roomPicture,
  structureLockLevel,
} from './prompt-recipe';
import { isNotable, weatherPromptRule } from './weather';

const STRUCTURE = '以图1为唯一空间结构、相机角度、物理造型、天花吊顶和灯槽位置基准';

/** Beside a reference that gives light and mood only, surfaces stay as well. */
const MOOD_LOCK =
  '的户型结构、墙体位置、相机角度、所有物体的形状尺寸与位置完全不得改变，不得添加删除或移动任何物体，仅调整光影与氛围';

/** A rendering as one list of demands, for the models that read key words. */
export function listedPrompt(recipe: PromptRecipe): string {
  const { styleName: style, blocks, weather, constraint = '', strength, structureLocked, styleReferenceFirst } = recipe;
  // Then it gives neither materials nor colours.
  const isMoodOnly = styleReferenceFirst && recipe.referenceMode === 'atmosphere';
  const base = roomPicture(recipe);
  // Parts that are switched off or empty are left out; only the values are used, not their names.
  const scene = blocks.filter(({ on, value }) => on && value).map(({ value }) => value);
  // The order here is the order in the prompt. A clause that does not apply becomes false or empty
  // and is dropped at the end. The weather rule loses its last character, the closing mark, since
  // a comma follows. For mood only, the fixed lock replaces the one that depends on strength.
  const clauses = [
    ...(styleReferenceFirst ? referenceClauses(recipe) : [`将${base}转换为${style}风格的写实室内效果图`]),
    isNotable(weather) && weatherPromptRule(weather, styleReferenceFirst, recipe.hasExterior).slice(0, -1),
    !styleReferenceFirst && scene.join('，'),
    constraint.trim() && `必须满足：${constraint.trim()}`,
    isMoodOnly
      ? `${base}${MOOD_LOCK}`
      : lockClause(structureLockLevel(strength, structureLocked), base, exceptions(recipe)),
    structureLocked && !isMoodOnly && '图2只提供材质、颜色与光影，不得改变图1构图',
    styleReferenceFirst &&
      !isMoodOnly &&
      '预设方案、天气和色板不得覆盖用户外观参考图中已经明确表达的材质、颜色、纹理和灯光关系',
    aspectPhrase(recipe.aspect),
    '写实室内摄影，材质真实细腻，光影层次丰富',
  ];
  return clauses.filter(Boolean).join('，');
}

/**
 * Without a mode the reference gives its materials too; only `atmosphere` limits it to light and
 * mood.
 */
function referenceClauses({ referenceMode }: PromptRecipe): string[] {
  return referenceMode === 'atmosphere'
    ? [
        STRUCTURE,
        '图2只提供光影、色温、曝光、对比、环境色和空气氛围',
        '保留图1的材质种类、纹理和表面颜色，不得通过更换材质来模拟参考图光照；不启用方案预设',
      ]
    : [
        STRUCTURE,
        '以用户外观参考图（图2；若为横向拼图则为右半）为唯一外观依据，匹配其材质、颜色、纹理、灯光和软装表面气质',
        '不启用方案预设，不引入预设材质、配色、软装或默认场景描述；参考图没有定义的部分保持图1原有内容或做自然补全',
      ];
}

/**
 * `except` counts only for the two firmest levels; the others do not forbid adding people. At
 * strength 0.85 the level is `strict`, or `absolute` when the structure is locked.
 */
function lockClause(level: LockLevel, base: string, except: string): string {
  const clauses: Record<LockLevel, string> = {
    absolute: `${base}的户型结构、墙体位置、相机角度、所有物体的形状尺寸与位置完全不得改变，不得添加删除或移动任何物体${except}，仅优化材质质感光影与色彩`,
    strict: `严格保持${base}的户型结构、墙体位置、相机角度和所有物体完全不变，仅调整材质软装与配色，绝对不得添加删除或移动任何物体${except}`,
    basic: `保持${base}的基本构图、空间结构与视角不变，重点改造氛围软装材质与光影表现`,
    free: `可以大胆改造空间氛围与装饰风格，仅保留${base}的基本构图关系`,
  };
  return clauses[level];
}
