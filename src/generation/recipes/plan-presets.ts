/** One way to show a plan, or to look at a concept. An empty badge shows none. */
export interface ViewChoice {
  id: string;
  name: string;
  badge: string;
  description: string;
}

/**
 * The ids stay literal types here, so PlanProjection follows from the rows. The first row is also
 * the fallback of planProjectionFor; it has to remain 'color' to agree with
 * normalizePlanProjection.
 */
export const PLAN_PROJECTIONS = [
  { id: 'color', name: '彩平图', badge: '推荐', description: '正交顶视 · 结构不变' },
  { id: 'axonometric', name: '轴测图', badge: '实验', description: '平行投影 · 空间拆解' },
  { id: 'perspective', name: '轻透视鸟瞰', badge: '实验', description: '低角度 · 空间纵深' },
] as const satisfies readonly ViewChoice[];

/**
 * A new projection makes PLAN_STYLE_PRESETS fail to compile until it has styles of its own.
 */
export type PlanProjection = (typeof PLAN_PROJECTIONS)[number]['id'];

/** What a plan looks like; the prompt takes the sentence over. */
export interface PlanStyle {
  id: string;
  name: string;
  prompt: string;
}

/**
 * Each list holds at least one style by its type, so index 0 can serve as fallback without a
 * check. The order matters: whichever style stands first is used for unknown ids. Renaming an id
 * sends parameters that were stored with it to that first style.
 */
export const PLAN_STYLE_PRESETS: Readonly<Record<PlanProjection, readonly [PlanStyle, ...PlanStyle[]]>> = {
  color: [
    {
      id: 'plan-clean',
      name: '极简灰白',
      prompt: '低饱和灰白配色，浅灰地面，白色和浅木家具，细线轮廓，整体克制干净。',
    },
    {
      id: 'plan-flat',
      name: '扁平建筑图',
      prompt:
        '纯二维建筑扁平彩平图：承重墙与墙芯用清晰的黑色或深灰实心色块表示，门洞、窗线和家具轮廓保持清楚；家具与软装用低饱和灰、白、浅木和少量赭石色的平面色块，表面只保留克制的二维纹理；整体像建筑事务所的方案图。禁止墙体拉高、墙体立面、家具厚度、投影、体积光、三维材质高光和任何透视。',
    },
    {
      id: 'plan-cream',
      name: '奶油暖调',
      prompt: '米白、奶油白和浅木色为主，暖中性光，柔软的低对比材质，家具轮廓圆润。',
    },
    {
      id: 'plan-wood',
      name: '自然木色',
      prompt: '突出浅木地板、木饰面和绿植，中性暖白墙面，自然材质纹理清楚，色彩克制。',
    },
    { id: 'plan-dark', name: '深色高级', prompt: '深木、深灰石材和金属点缀，高明暗层次，材质纹理细腻，整体沉稳高级。' },
  ],
  axonometric: [
    { id: 'axo-line', name: '线稿淡彩', prompt: '保留清楚建筑线稿，使用低饱和淡彩填充，墙体切口简洁，适合方案汇报。' },
    {
      id: 'axo-material',
      name: '材质写实',
      prompt: '真实木地板、石材、布艺和金属材质，柔和环境光，体块清晰但不过度写实。',
    },
    { id: 'axo-wabi', name: '低饱和侘寂', prompt: '米灰、陶土和浅木色，低对比柔和光影，保留手作质感和自然肌理。' },
    {
      id: 'axo-commercial',
      name: '商业表现',
      prompt: '清晰高对比商业表现，重点家具和材质更突出，背景克制，适合客户汇报。',
    },
  ],
  perspective: [
    { id: 'bird-day', name: '自然日光', prompt: '明亮自然日光，柔和阴影，窗面通透，室内外光线关系自然。' },
    { id: 'bird-dusk', name: '黄昏暖光', prompt: '低角度暖色夕阳，室内重点灯光开启，窗外天空由暖橙过渡到冷蓝。' },
    { id: 'bird-overcast', name: '冷调阴天', prompt: '冷白漫射光，低对比阴影，空间层次通过材质和灯光区分。' },
    {
      id: 'bird-showroom',
      name: '样板间精修',
      prompt: '完整商业样板间表现，材质细腻，灯光层次丰富，家具和软装精致但保持原布局。',
    },
  ],
};

/** A palette for plans, its colours from the lightest to the darkest. */
interface PlanPalette extends PlanStyle {
  swatches: readonly string[];
}

/**
 * The first palette is what a plan gets when it names none, or one that is not listed.
 */
export const PLAN_COLOR_PRESETS: readonly [PlanPalette, ...PlanPalette[]] = [
  {
    id: 'ink-caramel',
    name: '黑白焦糖',
    swatches: ['#F5F3EF', '#D9D7D1', '#858681', '#222321', '#C49A68'],
    prompt: '暖白底色、浅灰空间、黑色墙体与结构线、深灰家具，焦糖木色只用于少量家具和软装点缀。',
  },
  {
    id: 'cream-oak',
    name: '奶油原木',
    swatches: ['#F7F0E4', '#E6D6BF', '#CDAF85', '#9A7656', '#4B4037'],
    prompt: '奶油白与米杏色为主，浅橡木、蜂蜜木色和少量深棕压住画面，整体柔和温暖但保持扁平。',
  },
  {
    id: 'greige-wabi',
    name: '灰米侘寂',
    swatches: ['#ECE8DF', '#D7D1C7', '#B4ACA0', '#82786C', '#4A4540'],
    prompt: '灰米、骨白、蘑菇灰和深胡桃色组成低饱和中性色盘，对比克制，表面纹理简单自然。',
  },
  {
    id: 'sage-sand',
    name: '鼠尾草绿',
    swatches: ['#F0EEE5', '#D8DDD0', '#A9B59C', '#7D8A70', '#584F43'],
    prompt: '鼠尾草绿、灰橄榄、燕麦色和少量深木色搭配，自然安静，用于卧室、书房和休闲空间都克制耐看。',
  },
  {
    id: 'mist-blue',
    name: '雾霾蓝灰',
    swatches: ['#F1F3F3', '#D4DCDE', '#A8B8BE', '#6F8590', '#3E4A50'],
    prompt: '暖白底搭配雾霾蓝、灰蓝和深岩灰，少量自然木色中和冷感，适合现代、科技和极简空间。',
  },
  {
    id: 'mocha-cocoa',
    name: '摩卡可可',
    swatches: ['#F3ECE4', '#DED0C1', '#B89B82', '#755845', '#332B26'],
    prompt: '摩卡棕、可可色、拿铁米色和深咖啡色为主，配少量暖金或陶土色，整体沉稳有质感。',
  },
];

/**
 * Compares strictly, so a value that is no string matches no row. A match narrows the unknown
 * value to the id type of the rows, which lets it index a record without a cast.
 */
const isOneOf = <Id extends string>(rows: readonly { id: Id }[], value: unknown): value is Id =>
  rows.some(({ id }) => id === value);

export function normalizePlanProjection(value: unknown): PlanProjection {
  return isOneOf(PLAN_PROJECTIONS, value) ? value : 'color';
}

/**
 * Gives the whole row for display, where normalizePlanProjection gives only the id.
 */
export function planProjectionFor(projection: unknown): ViewChoice {
  return PLAN_PROJECTIONS.find(({ id }) => id === projection) ?? PLAN_PROJECTIONS[0];
}

/**
 * Normalizing first guarantees an existing key: 'unknown' reads the styles of 'color' instead of
 * undefined.
 */
export function planStylePresetsFor(projection: unknown): readonly [PlanStyle, ...PlanStyle[]] {
  return PLAN_STYLE_PRESETS[normalizePlanProjection(projection)];
}

/** The style of a plan; the first one of its projection when it names none of these. */
export function planStyleFor({
  planProjection,
  planStyleId,
}: {
  planProjection?: unknown;
  planStyleId?: unknown;
}): PlanStyle {
  // The projection is settled before the style, as a style id counts only within its own
  // projection.
  const styles = planStylePresetsFor(planProjection);
  // With 'axonometric' and 'plan-flat' only the axo styles are searched, so 'axo-line' results.
  // With an unknown projection and 'plan-wood' the color styles are searched, and 'plan-wood' is
  // found.
  return styles.find(({ id }) => id === planStyleId) ?? styles[0];
}

/** A palette by its id, or the one that a plan's parameters name. */
export function planColorPresetFor(from: string | { planPaletteId?: unknown } | undefined): PlanPalette {
  // A plain id and undefined pass through as they are; undefined then matches nothing and ends at
  // the first palette. Null must not be passed, since typeof counts it as an object, too.
  const wanted = typeof from === 'object' ? from.planPaletteId : from;
  return PLAN_COLOR_PRESETS.find(({ id }) => id === wanted) ?? PLAN_COLOR_PRESETS[0];
}
