import { composePromptSections } from './sections';

/** Only where a picture of the view goes along. */
const OWN_VIEW = '室外可见景象严格服从用户外景参考；';

/** What a weather makes of the view. Where a picture shows that, it says so itself. */
const SEEN_OUTSIDE = /窗外为积雪景象和|窗外景象、/;

/** What each weather may change, and what it must leave alone. Fine weather needs no rule. */
const RULES = new Map([
  ['阴天', '阴天柔和漫射光，低反差，室内保持干燥且不引入雨雪。'],
  [
    '雨天',
    `阴雨天气形成冷灰天空和柔和漫射天光；不表现雨滴、水珠、雨丝、水幕、积水或湿面。${OWN_VIEW}全部室内区域必须干燥，玻璃隔断也不得出现水珠、水痕或湿反光。天气只改变自然光色温、照度、柔和阴影和环境反射。`,
  ],
  ['雪天', '窗外为积雪景象和清冽自然光；全部室内区域保持干燥，玻璃和室内表面不得出现积雪、飘雪、水珠或融水。'],
  ['黄昏', '黄昏低角度暖光，仅改变窗外景象、自然光色温和室内环境反射，不改变建筑结构。'],
  ['夜晚', '夜间低照度环境，仅改变窗外景象、自然光比例和室内环境反射，不增加天气粒子。'],
]);

const FINE = '晴天';

/** Whether a weather has to be said at all. */
export function isNotable(weather: string | undefined): weather is string {
  return !!weather && weather !== FINE;
}

/** One sentence on the weather. A reference that leads keeps its materials, colours and light. */
export function weatherPromptRule(weather: string, styleReferenceFirst = false, hasExterior = false): string {
  const subject = styleReferenceFirst
    ? '天气指定（仅调整窗外天气、自然光色温和空气氛围，不覆盖参考图确定的室内材质、主色和主光）'
    : '天气氛围';
  const rule = RULES.get(weather) ?? weather;
  return `${subject}：${weather}；${rule.replace(hasExterior ? SEEN_OUTSIDE : OWN_VIEW, '').replace(/[。；]+$/, '')}。`;
}

/** A prompt that is about the weather only; empty for fine weather. */
export function renderWeatherPrompt(engine: string, model: string, weather = '', styleReferenceFirst = false): string {
  if (!isNotable(weather)) return '';
  const title = styleReferenceFirst ? '天气边界' : '天气氛围';
  const value = weatherPromptRule(weather, styleReferenceFirst);
  return composePromptSections(engine, model, 'weather', [{ title, value, priority: 90 }]);
}
