import {
  ANY_FURNITURE,
  OTHER,
  type SoftPlantConfig,
  type SoftPlantItem,
  type SpaceType,
  softPlantItemBrief,
} from './planting';

/** What an engine is sent beside the words. */
interface PromptContext {
  /** Only a part of the picture may change. */
  hasMask?: boolean;
  /** That part is shown in red on a picture of its own, which comes second. */
  isMarked?: boolean;
}

const WHOLE: Record<SpaceType, string> = {
  plan: '按图1的建筑平面图，把指定的软装按平面关系落位，输出一张真实空间效果图。墙体、门窗洞口的位置和开间关系必须与图1一致，不得改变户型。',
  white:
    '图1是白模/SU 截图，请保留它的墙体、梁柱、门窗洞口、层高与相机角度，只补上材质、灯光与软装，输出真实空间效果图。',
  concept:
    '图1是已有概念效果图。保持它的空间结构、墙体开口、主材基调、色彩与相机角度不变，只按下面的软装要求调整画面。',
  auto: '图1是空间底图。保持它的空间结构、墙体开口、主材基调与相机角度不变，只按下面的软装要求调整画面。',
};

/** Around a box nothing changes: a plan stays a plan, and a bare model one. */
const AROUND_BOX: Record<SpaceType, string> = {
  ...WHOLE,
  plan: '图1是建筑平面图。结果仍是同一张平面图：比例、线条与画法不变，只按下面的软装要求画家具。',
  white: '图1是白模/SU 截图。保持它的墙体、梁柱、门窗洞口、层高、相机角度与白模外观不变，只按下面的软装要求调整画面。',
};

const KEPT = '不得移动、缩放或替换其它家具，不得改动墙面、地面、天花与光影。';
const KEPT_ON_PLAN = '不得移动、缩放或替换其它家具，不得改动墙线、门窗、文字与尺寸标注。';

/** Asks for one product to be placed in a picture. */
export function softPlantPrompt(
  item: Partial<SoftPlantItem> & { material?: string; color?: string } = {},
  { spaceType = 'auto', mode = 'implant' }: Partial<Pick<SoftPlantConfig, 'spaceType' | 'mode'>> = {},
  { hasMask = false, isMarked = false }: PromptContext = {},
): string {
  const { note, material, color, qty = 1 } = item;
  // Neither says what stands there, or what is to go.
  const category = item.category === OTHER || item.category === ANY_FURNITURE ? '' : item.category;
  const product = isMarked ? '图3' : '图2';
  const isPlan = hasMask && spaceType === 'plan';
  const replaced = category ? `原有的${category}` : '原有的同类软装';
  const area = isMarked ? '图2中标红的区域' : '遮罩标出的区域';
  return [
    (hasMask ? AROUND_BOX : WHOLE)[spaceType] ?? WHOLE.auto,
    hasMask && `只有${area}允许改动，区域以外的像素必须与图1完全一致：${isPlan ? KEPT_ON_PLAN : KEPT}`,
    hasMask && isMarked && '红色只是标记，不得留在画面中。',
    `本次要${mode === 'replace' ? '换上' : '放入'}的软装：${softPlantItemBrief({ ...item, category: category || (item.name ? '' : '软装') })}。`,
    mode === 'replace' && `用它替换${hasMask ? '该区域内' : '图1中'}${replaced}，原来的不再保留。`,
    note && `位置与尺度：${note}。`,
    material && `材质：${material}。`,
    color && `颜色：${color}。`,
    isPlan
      ? `按${product}中的商品画出这件家具的俯视图例：外形、长宽比例与颜色都要对上，线条与图1中的其它家具一致。`
      : `按${product}中的商品重建这件家具：造型、结构、比例、材质、颜色与可辨识细节都要对上，与同场景家具共用同一地平线和透视，带自然接触阴影。`,
    hasMask ? inBox(qty, isPlan) : inSpace(qty, mode, note),
    isPlan ? '不要新增文字或水印，不要带入商品图的原背景。' : '画面不要出现文字、水印或商品图的原背景。',
  ]
    .filter(Boolean)
    .join('');
}

function inBox(qty: number, isPlan: boolean): string {
  const count = qty > 1 ? `一共放 ${qty} 件，都是这一款，不放其它家具` : '只放这一件';
  return isPlan ? `${count}。` : `${count}，不要因为它是白底图就把它画成贴图或画中画。`;
}

function inSpace(qty: number, mode: SoftPlantConfig['mode'], note = ''): string {
  const count = qty > 1 ? `这款商品一共出现 ${qty} 件` : '这件商品只出现一次';
  const isSettled = mode === 'replace' || note;
  return `${isSettled ? '不得改变' : '位置可以按空间关系合理安排，但不得改变'}户型与既有的硬装；同一空间内${count}。`;
}
