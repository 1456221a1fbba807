import type { ImageSize } from '../../contract/image-header';
import { composePromptSections } from '../../providers/prompts/sections';
import { normalizeMode, type ReferenceMode } from '../../providers/registry/model-tuning';
import type { RecipeBlocks } from '../recipes/blocks';
import { type ConceptView, normalizeConceptView } from '../recipes/concept-views';
import type { GeneratorParams } from '../recipes/generator-params';
import { STYLE_PRESETS, type StylePreset } from '../recipes/style-presets';

const CAMERAS: Record<ConceptView, string> = {
  cutaway:
    '以剖透视机位表达：切掉靠近镜头一侧的外墙与天花，用略高的斜俯视角同时看见地面、主要家具和两面内墙，让人一眼读懂空间关系。',
  interior:
    '以室内人视机位表达：镜头位于空间内部、约成年人眼高，横向构图，呈现真实层高、进深与家具尺度，可以用前景家具形成框架。',
  aerial: '以低角度鸟瞰机位表达：镜头略高于墙顶向下俯看，保留户型走向，同时能看清室内分区与家具布置。',
  auto: '由你选择最能表达这个空间关系的机位与构图，优先保证空间可读性。',
};

/** What a free view takes from its reference. */
export const CONCEPT_REFERENCE: Record<ReferenceMode, string> = {
  atmosphere:
    '图2（并排拼图时为右半图）只提供光影、色温与环境氛围；不要取用它的材质，不要复制它的户型、房间数量、家具布局或构图角度。',
  material:
    '图2（并排拼图时为右半图）只提供材质、配色、灯光氛围与软装气质；不要复制它的户型、房间数量、家具布局或构图角度。',
};
interface Takeover {
  /** A reference decides what everything looks like. */
  referenceTakesOver?: boolean;
  /** A light of its own is described elsewhere. */
  isLit?: boolean;
  /** Of the picture whose shape the view follows, in pixels. */
  source?: Partial<ImageSize>;
}

/** Where nobody knows better, a view lies. */
function isLying(aspect: string, { w = 0, h = 0 }: Partial<ImageSize> = {}): boolean {
  const [across = 0, down = 0] = aspect.includes(':') ? aspect.split(':').map(Number) : [w, h];
  return across > down || !across;
}

/** What is asked of a concept generator: the plan is only a hint, everything else is free. */
export function conceptPromptText(
  params: GeneratorParams,
  preset: StylePreset = STYLE_PRESETS[0],
  { referenceTakesOver = false, isLit = false, source }: Takeover = {},
): string {
  const reference = referenceTakesOver && normalizeMode(params.referenceMode);
  const look = mood(preset.name, { ...preset.blocks, ...params.blocks }, reference);
  const note = params.conceptNote?.trim() ?? '';
  const camera = CAMERAS[normalizeConceptView(params.conceptView)];
  return composePromptSections(params.engineId, params.model ?? '', 'concept', [
    {
      title: '任务',
      priority: 130,
      value:
        '把图1转成一张概念室内效果图。图1只作为户型布局、房间位置与比例关系的参考，不要求逐一对齐墙体、门窗洞口和家具位置。',
    },
    { title: '机位', priority: 120, value: isLying(params.aspect, source) ? camera : camera.replace('横向构图，', '') },
    {
      title: '结构自由',
      priority: 110,
      value:
        '可以按需要重新组织墙体开口、调整层高、增删家具与软装，把它做成一个成立的真实空间；不得出现穿模、悬空家具、无法站立的层高或互相矛盾的墙体。',
    },
    // What the user has written may be of another light or style.
    { title: '风格', priority: 80, value: note ? `补充要求没有写明时，${look}` : look },
    {
      title: '光影与材质',
      priority: 75,
      value: `${reference || isLit ? '' : '自然光与室内灯光混合照明，'}明确主光方向、明暗层次与材质反射；材质真实、有细节，不要塑料感。`,
    },
    { title: '参考边界', priority: 100, value: reference ? CONCEPT_REFERENCE[reference] : '' },
    { title: '补充要求', priority: 105, value: note },
    {
      title: '输出定位',
      priority: 40,
      value: '这是一张方案概念表达图，不是施工依据。不要生成尺寸标注、面积数字、房间文字、指北针、品牌或水印。',
    },
  ]);
}

/** A reference decides on time and light, and may decide on the style. */
function mood(
  name: string,
  { time, view, people, light }: Partial<RecipeBlocks>,
  reference: ReferenceMode | false,
): string {
  const guests = people && people !== '无' ? `，画面中可以有${people}` : '';
  const style = reference === 'material' ? '整体气质跟随图2' : `整体气质向「${name}」靠拢`;
  const scene = [
    !reference && time !== '' && `时段${time || '午后 · 慵懒'}`,
    view !== '' && `外景${view || '无外景'}`,
    !reference && `光影${light || '自然柔光'}`,
  ];
  return `${[style, scene.filter(Boolean).join('，')].filter(Boolean).join('：')}${guests}。`;
}
