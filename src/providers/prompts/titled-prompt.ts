/*
 * Turns a recipe into titled sections that composePromptSections later trims, filters and joins.
 * Two orders are kept at once: structured and natural flavours read the array as written, while
 * keyword and concise ones sort by priority, so moving a section and changing its number affect
 * different models. A leading style reference replaces the task and scene texts, and the lock
 * wording depends on the reference mode or the strength.
 */
import {
  aspectPhrase,
  exceptions,
  type LockLevel,
  type PromptRecipe,
  roomPicture,
  structureLockLevel,
} from './prompt-recipe';
import type { PromptSection } from './sections';
import { isNotable, weatherPromptRule } from './weather';

/** A rendering as titled sections, for the models that read sentences. Those without a value are left out later. */
export function titledSections(recipe: PromptRecipe): PromptSection[] {
  const { styleName: style, blocks, weather, constraint = '', structureLocked, styleReferenceFirst } = recipe;
  // Then it gives light, and no surfaces.
  const isMoodOnly = styleReferenceFirst && recipe.referenceMode === 'atmosphere';
  const base = roomPicture(recipe);
  const scene = blocks.filter(({ on, value }) => on && value).map(({ name, value }) => `${name}：${value}`);
  // With a concise flavour, a strict lock (150) comes before the constraint (140), the weather
  // (110) and the task (80). A basic lock ties with the constraint at 140; the sort is stable, so
  // the constraint, written earlier here, stays first.
  return [
    ...(structureLocked
      ? [section('结构基准', 130, '以图1为唯一空间结构、透视关系和相机角度基准，输出与图1同一机位的写实效果图')]
      : []),
    ...(styleReferenceFirst
      ? referenceSections(recipe)
      : [section('生成任务', 80, `将${base}改造为${style}风格的室内空间，输出写实摄影级效果图`)]),
    section('天气', 110, isNotable(weather) ? weatherPromptRule(weather, styleReferenceFirst, recipe.hasExterior) : ''),
    section('场景与氛围', 70, styleReferenceFirst ? '' : scene.join('；')),
    section(recipe.isRefined ? '补充要求' : '硬装约束（必须保留）', 140, constraint),
    isMoodOnly ? moodLock(base) : lockSection(recipe),
    section('画幅', 40, aspectPhrase(recipe.aspect)),
    section('画面要求', 20, '写实室内摄影质感，光影柔和有层次，材质细节丰富，色彩过渡自然，无渲染感'),
  ];
}

function section(title: string, priority: number, value: string): PromptSection {
  return { title, priority, value };
}

/**
 * Any mode other than `atmosphere`, a missing one included, takes the image as the source of
 * materials and colours.
 */
function referenceSections({ referenceMode }: PromptRecipe): PromptSection[] {
  return referenceMode === 'atmosphere'
    ? [
        section(
          '氛围参考',
          120,
          '以图2（若输入为横向拼图则取右半）只迁移光影、色温、曝光、对比和环境色；保留图1的材质种类、纹理和表面颜色',
        ),
        section('材质边界', 125, '不得用更换材质或表面颜色的方式模拟参考图光照；不启用方案预设'),
      ]
    : [
        section(
          '外观参考',
          125,
          '以图2（若输入为横向拼图则取右半）作为用户指定的唯一外观依据，匹配其中的材质、颜色、纹理、灯光氛围和软装表面气质',
        ),
        section(
          '参考图边界',
          115,
          '不启用方案预设，不引入预设材质、配色、软装或默认场景描述；参考图没有定义的部分保持图1原有内容或做自然补全',
        ),
      ];
}

/** Beside a reference that gives light and mood only, surfaces stay as well. */
function moodLock(base: string): PromptSection {
  // Neither strength nor exceptions(recipe) is consulted here, so the ban on adding or moving
  // objects stays absolute.
  return section(
    '绝对锁定',
    160,
    `${base}的户型结构、墙体位置、相机角度、所有物体的形状、尺寸与位置完全不得改变；不得添加、删除或移动任何物体；仅调整光影与氛围`,
  );
}

function lockSection(recipe: PromptRecipe): PromptSection {
  const { strength, structureLocked } = recipe;
  const [base, except] = [roomPicture(recipe), exceptions(recipe)];
  // Reaches the prompt through the absolute wording alone; the other three levels don't include
  // it.
  const surfaces = structureLocked ? '图2只提供表面信息，不得改变图1的构图。' : '';
  // Typed by LockLevel, so a new level fails to compile until it has a wording. All four are
  // built, then one is picked.
  const sections: Record<LockLevel, PromptSection> = {
    absolute: section(
      '绝对锁定',
      160,
      `${base}的户型结构、墙体位置、相机角度、所有物体的形状、尺寸与位置完全不得改变；不得添加、删除或移动任何物体${except}；仅优化材质质感、光影与色彩。${surfaces}`,
    ),
    strict: section(
      '结构保持',
      150,
      `严格保持${base}的户型结构、墙体位置、相机角度和所有物体完全不变，仅调整材质、软装与配色；绝对不得添加、删除或移动任何物体${except}`,
    ),
    basic: section('结构保持', 140, `保持${base}的基本构图、空间结构与视角不变，重点改造氛围、软装、材质与光影表现`),
    free: section('改造范围', 100, '可以大胆改造空间氛围与装饰风格，仅保留原图的基本构图关系'),
  };
  return sections[structureLockLevel(strength, structureLocked)];
}
