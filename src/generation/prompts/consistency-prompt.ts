import { type LightConfig, renderLightPrompt } from '../../providers/prompts/light';
import { isNotable, weatherPromptRule } from '../../providers/prompts/weather';
import { USUAL_ENGINE } from '../recipes/recipe';

/** What a result remembers of how it was made, as far as its siblings' prompt needs it. */
export interface ConsistencyContext {
  markInstruction?: string;
  /** The picture has the look that it is to have, but for what is to change. Without it, that comes from the others. */
  keepsLook?: boolean;
  /** A further picture gives a look, too: over that, the user's own materials and light hold as well. */
  hasStyleReference?: boolean;
  engineId?: string;
  model?: string;
  lightConfig?: LightConfig | null;
  /** The light is not that of the others: then it brings its weather, too. */
  isLitAnew?: boolean;
  recipe?: { constraint?: string; weather?: string } | null;
  /** Where it is not that of the others. */
  changedWeather?: string;
}

const GROUP = '【同组一致性：高于预设，低于用户明确参考】';

/** Whether a prompt speaks of other results that go along. */
export function isOfGroup(prompt: string): boolean {
  return prompt.includes(GROUP);
}

/** Asks for one more picture of a group; `count` of the others go along. `materials` is the text of the room's materials. */
export function rerollConsistencyPrompt(context: ConsistencyContext, count: number, materials = ''): string {
  const mark = context.markInstruction?.trim();
  const { keepsLook, hasStyleReference } = context;
  const others = hasStyleReference ? '参考图与同组参考' : '同组参考';
  const light =
    context.lightConfig &&
    renderLightPrompt(context.engineId || USUAL_ENGINE, context.model ?? '', context.lightConfig, {
      includeWeather: context.isLitAnew || isNotable(context.lightConfig.weather),
    });
  const constraint = context.recipe?.constraint?.trim();
  const { changedWeather } = context;
  // The others are in that weather, too.
  const weather = changedWeather || (!light && isNotable(context.recipe?.weather) && context.recipe.weather);
  const changes = [mark && '当前局部修改', constraint && '硬装约束写明的修改'].filter(Boolean).join('和');
  // Then the others say nothing of the rest.
  const alike = keepsLook
    ? '修改后的部分要与这些结果的材质、配色、色温和软装气质协调，其余部分不因它们而改变。'
    : '墙板、柜体、地面、沙发、窗帘、灯具、主配色、色温、时段、软装气质和画面质感都要延续这些结果。';
  return [
    `【结构优先级：最高】图1是当前机位结构和相机角度的唯一依据，户型布局、墙体、门窗、固定家具、透视和物体位置必须与图1一致${changes && `，${changes}除外`}。`,
    mark && `【当前局部修改：高于参考图对应区域】${mark}`,
    materials && `【明确材质：高于${others}】${materials}`,
    light &&
      `【灯光状态：${context.isLitAnew ? `以此为准，高于${others}` : `必须延续${hasStyleReference ? '，高于参考图的灯光' : ''}`}】${light}`,
    `${GROUP}额外提供的 ${count} 张结果图来自同一项目、同一生成批次。${alike}`,
    weather && `【天气：${changedWeather ? '以此为准，高于同组参考' : '必须延续'}】${weatherPromptRule(weather)}`,
    '同组参考只用于统一外观，空间结构、家具布局和相机角度只来自图1；明确的材质节点、用户的风格参考或当前局部修改与同组参考冲突时，以前者为准。',
    constraint && `【硬装约束】${constraint}`,
    `【冲突处理】${changes && `${changes}优先于以上关于材质、灯具和家具的限制；`}${mark && keepsLook ? '当前局部修改不影响其他部分；' : ''}忽略通用风格预设${weather || light ? '' : '、天气预设'}和预设配色；未明确修改的区域${keepsLook ? '与图1一致' : '保持图1结构并延续同组外观'}；输出为真实室内摄影，材质细节清晰，光线自然，没有渲染感。`,
  ]
    .filter(Boolean)
    .join('\n');
}
