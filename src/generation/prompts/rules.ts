/** The rules that stand before and after the design prompt. 图1 is the picture of the camera, 图2 the reference. */
import type { ReferenceMode } from '../../providers/registry/model-tuning';

type Reach = 'plan' | 'room';

/** Where a run makes several pictures: a floor, a camera of one room, kept or made freely, or a free view of a source. */
type CameraOf = Reach | 'free room' | 'concept';

const DIVISION = '参考图空间分工（必须严格执行）：';

// How a plan is looked at is told by its projection.
const PLAN_STRUCTURE = '图1是当前楼层结构、户型布局和物理形态的唯一依据；';

const ROOM_STRUCTURE =
  '图1（并排拼图时为左半图）是结构、相机角度和物理形态的唯一依据，户型布局、墙体、门窗、梁柱、吊顶、灯槽位置、固定家具和家具位置必须与图1逐项一致；';

/** What the picture of the room is for, and what the style reference. */
export const STYLE_DIVISION: Record<Reach, Record<ReferenceMode, string>> = {
  plan: {
    atmosphere: `${DIVISION}${PLAN_STRUCTURE}图2只提供光影、色温、曝光、对比度、环境色和氛围；忽略图2的户型、墙体、门窗位置、房间数量、家具平面和透视，绝不能把图2当作结构图；不得用图2替换图1的材质种类、纹理和表面颜色。`,
    material: `${DIVISION}${PLAN_STRUCTURE}图2只提供材质、表面质感、色彩倾向、灯光氛围和软装的表面气质；忽略图2的户型、墙体、门窗位置、房间数量、家具平面、构图和透视，绝不能把图2当作结构图；不得因图2改变图1的几何与物理构造；如附有其他楼层平面，只用于核对各楼层之间的墙体、楼梯、电梯和外墙；所有几何冲突一律以图1为准。`,
  },
  room: {
    atmosphere: `${DIVISION}${ROOM_STRUCTURE}图2（并排拼图时为右半图）只提供光影、色温、曝光、对比度、环境色和氛围，不得替换图1的材质种类、纹理和表面颜色；图2的相机角度、构图和家具位置不得进入输出。`,
    material: `${DIVISION}${ROOM_STRUCTURE}图2（并排拼图时为右半图）提供材质、表面质感、色彩倾向、灯光氛围和软装的表面气质；图2的相机角度、构图和家具位置不得进入输出，也不得为贴合图2改变图1的几何与构造；最后一张图如为材质参考板，只取其中的材质、色彩和表面质感；所有几何冲突一律以图1为准。`,
  },
};

/** What the picture of the room is for, and what the one on which the user has drawn marks. */
export const MARK_DIVISION =
  '参考图分工（最高优先级，必须严格执行）：图1（并排拼图时为左半图）是当前机位的干净结构图，未标记区域的户型布局、墙体、门窗、梁柱、家具、透视和相机角度必须与图1完全一致；图2（并排拼图时为右半图）是同一机位的标记参考，其中的红色笔迹、方框和箭头只说明哪里需要局部修改，不得画进结果；只修改被标记的物体或区域，未标记区域除后文另有要求外保持原样；如附有材质参考板，只取其材质、色彩和表面质感，不取其构图。';

/**
 * What a picture with marks is for where nothing has been drawn yet that could stay: the rest of the request says what the
 * first picture is for.
 */
export const MARKS_ON_DRAFT =
  '图2（并排拼图时为右半图）是图1的标记参考：其中的红色笔迹、方框和箭头只说明哪里需要修改，不得画进结果，也不是结构或风格的依据。';
/** The materials and the light of the room stand behind it: the user has connected them for all of it. */
export const BESIDE_MARKS = '以下材质与光影用于整个空间，标记区域也以此为准；其余未标记部分保持原样：';

/** Stands behind a change of what is marked, which may say that all else stays as it is. */
export const OUTSIDE_MARKS = '标记以外不受这项修改影响，按其余要求处理。';

/** The user's own words stand among the sections, and the rules around these would forbid what they ask for. */
export const WORDS_FIRST = '用户补充的要求优先于其他限制。';

/** What is marked is to change, and nobody has said how. */
export const UNSAID_CHANGE = '重新设计标记区域内的物体，使它的材质、颜色和光影与整个空间协调。';

export const REFERENCE_PRIORITY: Record<ReferenceMode, string> = {
  atmosphere:
    '【参考方式：仅氛围】只迁移参考图的色温、曝光、对比度、环境色、阴影与高光；图1的材质种类、纹理和表面颜色保持不变；方案预设不生效；天气只作用于窗外景象和空气氛围。',
  material:
    '【参考方式：材质+光影】由参考图接管材质、表面颜色、纹理、灯光和软装的表面气质；明确的材质节点只修正它点名的材质部位；方案预设不生效；天气只作用于窗外景象和空气氛围。',
};

const lockOn = (places: string) =>
  `【物理结构锁定：最高优先级】墙体、门窗、梁柱和吊顶的形态，灯带与灯槽的位置，${places}只来自图1；任何参考方式都不得新增、删除、移动或重塑这些物理结构；参考图中出现的木格栅吊顶、线性灯、造型背景墙或地面拼花等装饰元素，只有图1中同样存在时才保留，绝不移植或凭空添加。`;

export const STRUCTURE_LOCK = lockOn('柜体结构、家具位置和相机角度');
export const PLAN_LOCK = lockOn('柜体结构和家具位置');

/** A plan has neither weather nor lamps, and its surfaces are drawn. */
export const PLAN_REFERENCE: Record<ReferenceMode, string> = {
  atmosphere: '【参考方式：仅氛围】只迁移参考图的色温与环境色；图1的材质种类、纹理和表面颜色保持不变；方案预设不生效。',
  material: '【参考方式：材质+光影】由参考图接管材质、表面颜色和纹理；方案预设不生效。',
};

export const MATERIAL_BOUNDARY =
  '【材质映射边界】按图1已有的物体类别套用图2的外观：沙发取图2的面料与颜色，地面取图2的地面色调，墙面和柜体取图2的板材与饰面，地毯取图2的质感与颜色；不得新增参考图中的吊顶格栅、灯槽、墙面线条或家具造型；地面的铺贴方向和板块布局仍以图1为准。';

/** The same prompt for a picture that is made alone. */
export function withoutCameraLine(prompt: string): string {
  return prompt.replace(/^当前(输出第 \d+ 层|是同一空间的第 \d+ 个机位|是第 \d+ 张来源图的概念图)。.*\n/m, '');
}

/** Which of several pictures this one is, counted from 1. With a reference or marks, the second one is none of them. */
export function cameraLine(of: CameraOf, number: number, isSecondOther = false): string {
  const lines: Record<CameraOf, string> = {
    plan: `当前输出第 ${number} 层。${isSecondOther ? '除图2外，' : ''}每张输入图都是独立的一层；楼梯、电梯、设备井、外墙边界和各层之间的墙体关系保持一致，但绝不能把某一层的户型套用到另一层。`,
    room: `当前是同一空间的第 ${number} 个机位。整组图的整体风格、材质和光影保持一致，但户型布局、墙体、门窗、家具位置和相机角度严格遵循当前机位的结构图。`,
    'free room': `当前是同一空间的第 ${number} 个机位。整组图的整体风格、材质和光影保持一致。`,
    concept: `当前是第 ${number} 张来源图的概念图。整组图的整体风格、材质和光影保持一致。`,
  };
  return lines[of];
}
