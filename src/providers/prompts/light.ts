import { composePromptSections, type PromptSection } from './sections';
import { weatherPromptRule } from './weather';

/** The groups of lamps that a room has, as they are switched. */
export const LIGHT_FIXTURE_GROUPS = [
  { id: 'ceiling', label: '顶面照明', fixtures: '筒灯、射灯和吸顶灯' },
  { id: 'cove', label: '灯带灯槽', fixtures: '天花灯带、柜底灯和洗墙灯' },
  { id: 'decor', label: '装饰灯', fixtures: '落地灯、台灯和壁灯' },
] as const;

/** The light of a room, as the user has set it. It may come from an old record, in which nothing is certain. */
export interface LightConfig {
  name?: string;
  /** In kelvin. */
  temperature?: number;
  /** In percent, as the softness of shadows. */
  intensity?: number;
  softness?: number;
  /** Where the main light comes from. */
  direction?: string;
  weather?: string;
  /** The time of day, where it is another than the weather suggests. */
  time?: string;
  lightingMode?: string;
  /** The ids of the groups that are on. */
  lightingGroups?: string[];
  /** The view out of the windows. */
  exterior?: { src?: string; name?: string } | null;
  /** Whether that view also lights the room. */
  exteriorAffectLight?: boolean;
  exteriorName?: string;
  exteriorPrompt?: string;
  note?: string;
}

/** What is said of a light beside itself. */
interface LightUse {
  /** Some prompts tell the weather elsewhere. */
  includeWeather?: boolean;
  /** The room is built anew: no lamp or window is there yet that could stay. */
  isFree?: boolean;
}

const STEADY = '不同机位必须保持同一灯光开关状态、色温、明暗层次和材质反射。';

/** A prompt that is about the light; empty when there is nothing to say of it. */
export function renderLightPrompt(
  engine: string,
  model: string,
  config: LightConfig | null | undefined,
  { includeWeather = true, isFree = false }: LightUse = {},
): string {
  if (!config) return '';
  const { weather, note = '' } = config;
  const sections: PromptSection[] = [
    {
      title: '天气与自然光',
      priority: 100,
      value: includeWeather ? weatherPromptRule(weather || '晴天', false, !!config.exterior?.src) : '',
    },
    { title: '自然采光', priority: 70, value: daylight(config) },
    { title: '人工灯光', priority: 110, value: isFree ? newLamps(config) : lamps(config) + STEADY },
    isFree ? newExterior(config) : exterior(config),
    // The rules for lamps would forbid what it asks for.
    {
      title: '补充要求',
      priority: 120,
      value: note.trim() && `${note.trim().replace(/[。；]+$/, '')}（优先于其他光影要求）`,
    },
  ];
  return composePromptSections(engine, model, 'light', sections);
}

function daylight({ name, temperature, intensity, softness, direction }: LightConfig): string {
  return `${name || '自然日光'}，色温约${temperature || 5600}K，整体照度${intensity ?? 65}%，阴影柔度${softness ?? 55}%，主光方向为${direction || '窗侧主光'}。`;
}

function lamps({ lightingMode, lightingGroups }: LightConfig): string {
  if (lightingMode === 'off') {
    return '所有人工照明关闭；结构图中已有的灯具实体、数量和位置全部保留，但不得发光、投射光斑、形成灯带辉光或家具底部溢光。室内只保留窗边自然光和少量环境反射，并保持空间细节可辨识。';
  }
  if (lightingMode !== 'on') {
    return '人工照明状态与原图及当前时段自然匹配；原图已明确开启的灯具保持开启，原图未明确的灯具按场景需要适度补光。不得新增、删除、移动或重塑任何灯具。';
  }
  const { lit, dark } = switched(lightingGroups);
  const rest = dark.length > 0 ? `${named(dark)}保持关闭且不产生光照。` : '不得新增灯具或改变灯具位置。';
  return `人工照明开启，只点亮${named(lit)}；${rest}`;
}

function newLamps({ lightingMode, lightingGroups }: LightConfig): string {
  if (lightingMode === 'off') {
    return '所有灯具关闭，不投射光斑，也没有灯带辉光。室内只有窗边自然光和少量环境反射，并保持空间细节可辨识。';
  }
  if (lightingMode !== 'on') return '人工照明与当前时段自然匹配，灯具按空间需要布置。';
  const { lit, dark } = switched(lightingGroups);
  return `人工照明开启，点亮${named(lit)}${dark.length > 0 ? `；${named(dark)}不点亮` : ''}。`;
}

function switched(lightingGroups: unknown) {
  const groups = Array.isArray(lightingGroups) ? lightingGroups : [];
  const chosen = LIGHT_FIXTURE_GROUPS.filter(({ id }) => groups.includes(id));
  const lit = chosen.length > 0 ? chosen : LIGHT_FIXTURE_GROUPS;
  return { lit, dark: LIGHT_FIXTURE_GROUPS.filter((group) => !lit.includes(group)) };
}

function newExterior({ exterior: view, exteriorAffectLight, exteriorPrompt = '' }: LightConfig): PromptSection {
  const lit = exteriorAffectLight === false ? '' : '窗边自然光、室内阴影和环境反射与它一致。';
  return {
    title: '窗外外景',
    priority: 80,
    value: view?.src ? `窗外景物严格参考用户提供的外景图。${lit}` : exteriorPrompt,
  };
}

function exterior({ exterior: view, exteriorAffectLight, exteriorPrompt }: LightConfig): PromptSection {
  const title = '窗外外景';
  if (!view?.src) {
    return {
      title,
      priority: 80,
      value: exteriorPrompt ? `${exteriorPrompt}只替换窗外视野，不改变室内结构、灯具和相机角度。` : '',
    };
  }
  const light =
    exteriorAffectLight === false
      ? '不改变室内自然光、人工灯、阴影和环境反射。'
      : '外景色温、明暗和环境色只影响窗边自然光、室内阴影和环境反射。';
  return {
    title,
    priority: 95,
    value: `严格参考用户提供的外景图替换窗洞外部视野。${light}不得改变门窗、梁柱、吊顶、灯槽、家具位置、灯具参数或相机角度。`,
  };
}

function named(groups: ReadonlyArray<(typeof LIGHT_FIXTURE_GROUPS)[number]>): string {
  return groups.map(({ fixtures }) => fixtures).join('、');
}
