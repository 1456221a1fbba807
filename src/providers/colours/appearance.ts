import type { ColourSummary } from './summary';

/** What a reference picture looks like, and how a prompt asks for the same look. */
export interface ReferenceAppearance extends ColourSummary {
  /** For a reference whose materials are wanted too. */
  prompt: string;
  /** For one that gives only its light and its mood. */
  atmospherePrompt: string;
}

export function withPrompts(colours: ColourSummary): ReferenceAppearance {
  const { summary, cooling } = colours;
  const surfaces = cooling
    ? '参考图带有明显的冷色环境光，必须覆盖墙面、顶面、家具暗部、地面反射和室内阴影，不能只让窗户或室外变蓝。'
    : '参考图的整体明暗、高光位置和色温必须进入室内表面，不能只停留在窗外背景。';
  const light = cooling
    ? '冷色以环境光和阴影颜色进入室内，不得通过改变墙面或家具的材质来伪造。'
    : '图1的材质保持自身颜色，只改变受光后的明度、反射和环境色。';
  return {
    ...colours,
    prompt: `参考图外观量化（必须落实到当前机位的室内表面）：${summary}。图1只用于确定结构和几何，它自身的色温、灯光、表面颜色和明暗关系不得作为外观依据，必须按参考图重新布光和着色。${surfaces}`,
    atmospherePrompt: `参考图光影量化（只接管光影与氛围）：${summary}。把参考图的色温、曝光、对比、环境色、阴影和高光应用到当前机位，不得替换图1材质的种类、纹理和表面颜色。${light}`,
  };
}
