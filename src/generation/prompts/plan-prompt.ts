/*
 * Puts together the prompt for a plan from a generator's parameters and a style. The projection is
 * normalized first and decides on the wording for walls, surfaces and camera. Wall height and
 * angle are brought into their ranges before they enter the text. Who decides on the look is
 * settled separately: a reference, the chosen style with its palette, or the project.
 */
import { clamp } from '../../contract/numbers';
import { composePromptSections } from '../../providers/prompts/sections';
import type { GeneratorParams } from '../recipes/generator-params';
import {
  normalizePlanProjection,
  type PlanProjection,
  type PlanStyle,
  planColorPresetFor,
} from '../recipes/plan-presets';

/**
 * Used where no finite height is given: the first for the flat colour plan, the second for the
 * raised projections.
 */
const COLOR_WALL = 1200;
const RAISED_WALL = 2800;
export const PLAN_WALL_RANGE = { least: 1200, most: 3500 };

const USUAL_ANGLE = 42;
export const PLAN_ANGLE_RANGE = { least: 20, most: 55 };

const TASK =
  '生成一张室内设计平面表现图。图1是唯一几何参考，户型布局、墙体、梁柱、门窗、门洞、固定家具、活动家具的数量与位置、家具朝向、空间边界和文字位置都必须与图1逐一对应。';

const FLAT_WALLS =
  '彩平图仍必须是严格的正交顶视二维图，只用平面墙厚、黑色或灰色墙芯以及门窗开口线表达结构，不得出现墙体立面、家具厚度、三维体块、透视高度、投影或长阴影。';

const RAISED_WALLS = '不得新增、删除、移动或重排任何空间结构、家具和固定设施。不得改变房间连通关系。';

const SURFACES: Record<'flat' | 'raised', string> = {
  flat: '只做平面配色、二维材质纹理、线宽层级和轻量明暗区分；不要生成3D材质高光、体积光或场景纵深。',
  raised: '只做配色、材质、表面质感、体块高度和柔和光影表现。',
};

const NO_LETTERING = '不要自行生成尺寸线、面积数字、指北针、动线箭头、房间文字、品牌或水印；这些信息由后续标注层添加。';

/** How high the walls of a plan are drawn, in millimetres. */
export function planWallHeight({ planWallHeight: height, planProjection }: Partial<GeneratorParams>): number {
  // Only a missing or non-finite height falls back to the usual one. A zero is finite, so it is
  // clamped to 1200 even where 2800 is usual; 9000 becomes 3500.
  const usual = normalizePlanProjection(planProjection) === 'color' ? COLOR_WALL : RAISED_WALL;
  return clamp(Number.isFinite(height) ? Number(height) : usual, PLAN_WALL_RANGE.least, PLAN_WALL_RANGE.most);
}

/** How steeply a bird's eye view looks down, in degrees. */
export function planCameraAngle({ planCameraAngle: angle }: Partial<GeneratorParams>): number {
  // Unlike the wall height, a zero counts as not given here and yields 42, while 10 is raised to
  // 20.
  return clamp(Number(angle) || USUAL_ANGLE, PLAN_ANGLE_RANGE.least, PLAN_ANGLE_RANGE.most);
}

interface Look {
  referenceTakesOver?: boolean;
  /** Of the rooms of the project, in words; empty when nothing is known of it. */
  projectLook?: string;
}

/** What is asked of a plan generator. A style reference takes the place of style and palette. */
export function planPromptText(
  params: GeneratorParams,
  style: PlanStyle,
  { referenceTakesOver = false, projectLook = '' }: Look = {},
): string {
  const projection = normalizePlanProjection(params.planProjection);
  const isFlat = projection === 'color';
  const height = planWallHeight(params);
  const palette = planColorPresetFor(params);
  // Following the project is the default: the parameter has to be exactly false, and undefined
  // still follows. The palette hangs on this too, so it is asked for only along with the chosen
  // style.
  const isOwnLook = !referenceTakesOver && params.planFollowProject === false;
  const look = isOwnLook
    ? `外观使用「${style.name}」：${style.prompt}`
    : projectLook
      ? `外观优先跟随当前项目的空间风格、材质、色板和光影：${projectLook}；项目未明确的表面使用中性、低饱和设计表达。`
      : '外观使用中性、低饱和设计表达。';
  const colours = `流行配色「${palette.name}」：${palette.prompt} 以这些颜色为配色基准：${palette.swatches.join('、')}。`;
  // The list is not sorted by priority. The user's own words have 100, above style and palette but
  // below task, projection and walls.
  return composePromptSections(params.engineId, params.model ?? '', 'plan', [
    { title: '任务', priority: 120, value: TASK },
    { title: '投影', priority: 110, value: projectionRule(projection, planCameraAngle(params)) },
    {
      title: '墙体与高度',
      priority: 105,
      value: isFlat ? `设计墙体高度设定为${height}毫米；${FLAT_WALLS}` : `墙体统一抬高约${height}毫米；${RAISED_WALLS}`,
    },
    { title: '风格', priority: 70, value: referenceTakesOver ? '' : look },
    { title: '配色', priority: 65, value: isOwnLook ? colours : '' },
    { title: '表面表现', priority: 80, value: SURFACES[isFlat ? 'flat' : 'raised'] + NO_LETTERING },
    { title: '补充要求', priority: 100, value: params.planConstraint ?? '' },
    { title: '输出定位', priority: 40, value: '这是一张方案概念表达图，不冒充施工图。' },
  ]);
}

function projectionRule(projection: PlanProjection, angle: number): string {
  if (projection === 'color') return '输出必须是严格的正交顶视彩平图，相机垂直向下，不出现透视、立面、天空或鸟瞰倾斜。';
  if (projection === 'axonometric') {
    return '输出为纯平行投影轴测图，不出现透视消失点；按约45度轴测方向表达墙体和家具体块。';
  }
  // What remains is the bird's eye view, the one projection whose text uses the angle.
  return `输出为轻微透视的俯视鸟瞰图，镜头俯角约${angle}度，透视克制，不夸张广角。`;
}
