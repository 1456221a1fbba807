import { number, text } from '../../canvas/cards/record-fields';
import { copyStored, isRecord } from '../../contract/plain';
import { LIGHT_FIXTURE_GROUPS, type LightConfig } from '../../providers/prompts/light';
import { joined } from '../../shell/texts';
import { type Daylight, LIGHT_MODES, LIGHT_PRESETS } from './light-tables';
import { lightExteriorPresetFor } from './window-views';

/** The light of a room, with the view out of its windows. */
export interface LightSettings extends Omit<LightConfig, keyof Daylight>, Daylight {
  /** The ready-made light that it was taken from: `custom` where it is the user's own, `weather` where that has set it. */
  presetId: string;
  weather: string;
  lightingMode: string;
  lightingGroups: string[];
  note: string;
  /** The view also lights the room. */
  exteriorAffectLight: boolean;
  exteriorPreset: string;
  exteriorName: string;
  exteriorPrompt: string;
  /** A picture of the user's own, which then is the view. */
  exterior: WindowPicture | null;
}

export interface WindowPicture {
  /** A stored picture of the project, or an address. */
  src: string;
  name: string;
  /** In pixels; 0 where nobody can tell. */
  w: number;
  h: number;
  /** When it was stored, in milliseconds since 1970. */
  at: number;
  /** How it lights the room; empty when that could not be found out. */
  linkedLight: Partial<LightSettings>;
  /** What it looks like. */
  analysis: unknown;
}

export function defaultLightConfig(): LightSettings {
  const [{ id, name, intensity, temperature, softness, direction, weather }] = LIGHT_PRESETS;
  return {
    presetId: id,
    name,
    intensity,
    temperature,
    softness,
    direction,
    weather,
    lightingMode: 'auto',
    lightingGroups: LIGHT_FIXTURE_GROUPS.map((group) => group.id),
    note: '',
    exteriorAffectLight: true,
    exteriorPreset: 'original',
    exteriorName: '保留原图',
    exteriorPrompt: '',
    exterior: null,
  };
}

type Read = (value: unknown) => unknown;

const READ: Record<Exclude<keyof LightSettings, 'time'>, Read> = {
  presetId: text,
  name: text,
  intensity: number,
  temperature: number,
  softness: number,
  direction: text,
  weather: text,
  lightingMode: text,
  lightingGroups: (value) => (Array.isArray(value) ? value.filter((id) => typeof id === 'string') : undefined),
  note: text,
  exteriorAffectLight: (value) => (typeof value === 'boolean' ? value : undefined),
  exteriorPreset: text,
  exteriorName: text,
  exteriorPrompt: text,
  exterior: (value) => (isRecord(value) && text(value.src) ? { ...value, name: text(value.name) ?? '' } : undefined),
};

/** What a file says of a light. What cannot be one counts as not said; what this version does not know stays. */
export function storedLight(stored: unknown): LightSettings {
  return { ...defaultLightConfig(), ...readFields(stored) };
}

/** How the user's own view lights the room, as far as its record says it. */
export function linkedLightOf({ exterior }: LightSettings): Partial<LightSettings> {
  return readFields(exterior?.linkedLight);
}

function readFields(stored: unknown): Partial<LightSettings> {
  const fields: Record<string, unknown> = isRecord(stored) ? copyStored(stored) : {};
  for (const [name, read] of Object.entries(READ)) {
    const value = read(fields[name]);
    if (value === undefined) delete fields[name];
    else fields[name] = value;
  }
  return fields;
}

/** In kelvin; some files have none. */
export function temperatureOf({ temperature }: LightSettings): number {
  return temperature || 5600;
}

/** The mode of the lamps, which nobody may have set. */
export function lightingModeOf({ lightingMode }: LightSettings): (typeof LIGHT_MODES)[number] {
  return LIGHT_MODES.find(({ id }) => id === lightingMode) ?? LIGHT_MODES[0];
}

/** The lamps that are lit, or would be: never none. */
export function litGroups({ lightingGroups }: LightSettings): string[] {
  const ids = LIGHT_FIXTURE_GROUPS.map(({ id }) => id);
  const lit = ids.filter((id) => lightingGroups.includes(id));
  return lit.length > 0 ? lit : ids;
}

/** What the view is called; empty where everything stays as it is in the picture. */
function viewName({ exterior, exteriorPreset }: LightSettings): string {
  if (exterior) return exterior.name || '自定义外景';
  const { id, name } = lightExteriorPresetFor(exteriorPreset);
  return id === 'original' ? '' : name;
}

/** All of it in one line. */
export function lightSummary({ vdLight: light }: { vdLight: LightSettings }): string {
  const view = viewName(light);
  return joined(
    light.weather,
    light.name || '自然日光',
    lightingModeOf(light).summary,
    `${temperatureOf(light)}K`,
    `强度 ${light.intensity}%`,
    view && `外景 ${view}`,
  );
}

/** The weather that a chosen view is to be seen in, where that is not its own. */
export function otherWeather({ weather, exterior, exteriorPreset }: LightSettings): string {
  const { profile } = lightExteriorPresetFor(exteriorPreset);
  return !exterior && profile && profile.weather !== weather ? weather : '';
}

/** The light as generators take it over. Of a view in another weather they are told only what stands there. */
export function givenLight(light: LightSettings): LightConfig {
  const isOf = ({ id, name }: (typeof LIGHT_PRESETS)[number]) => id === light.presetId || name === light.name;
  const preset = LIGHT_PRESETS.find((each) => isOf(each) && each.weather === light.weather);
  // Set by hand, it is of no certain time: a fine day need not be at its height.
  const time = light.presetId === 'custom' && light.weather === '晴天' ? '' : undefined;
  const weather = otherWeather(light);
  const { scenery } = lightExteriorPresetFor(light.exteriorPreset);
  return structuredClone({
    ...light,
    time: preset ? preset.time : time,
    ...(weather && {
      exteriorName: scenery,
      exteriorPrompt: `窗外为${scenery}，天空、光线和时段与${weather}一致。`,
    }),
  });
}
