/*
 * Joins the rules for a reference into one text: what it takes over, what stays with the structure
 * picture, then its measured colours, if there are any.
 */
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import type { ReferenceMode } from '../../providers/registry/model-tuning';

const TAKING: Record<ReferenceMode, string> = {
  material:
    '【参考方式：材质+光影】由参考图接管材质、表面颜色、纹理、灯光和软装的表面气质；明确的材质节点只修正它点名的材质部位；物理结构、吊顶和灯槽仍严格来自结构图。',
  atmosphere: '【参考方式：仅氛围】参考图只接管色温、曝光、环境色和光影氛围；结构图的材质、纹理和表面颜色保持不变。',
};

const REROLL_STRUCTURE_LOCK =
  '【物理结构锁定：最高优先级】墙体、门窗、梁柱、吊顶、灯带与灯槽位置、柜体与家具位置和相机角度只来自结构图，任何参考方式都不得改变；参考图中的吊顶格栅、线性灯、墙面线条或地面拼花绝不移植。';

const REROLL_MATERIAL_BOUNDARY =
  '【材质映射边界】参考图的材质只按结构图已有的物体类别套用，不新增参考图中的建筑造型或家具造型；地面的铺贴方向仍以结构图为准。';

/** What a reference of the user's own passes on to a single result that is made anew. */
export function referenceRules(taking: ReferenceMode, appearance: ReferenceAppearance | null): string {
  // Without an appearance this is undefined, and the filter below drops the line.
  const colours = taking === 'material' ? appearance?.prompt : appearance?.atmospherePrompt;
  // The boundary speaks of mapping materials, which 'atmosphere' leaves as they are.
  return [TAKING[taking], REROLL_STRUCTURE_LOCK, taking === 'material' && REROLL_MATERIAL_BOUNDARY, colours]
    .filter(Boolean)
    .join('\n');
}
