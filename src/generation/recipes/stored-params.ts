import { clamp } from '../../contract/numbers';
import { copyStored, isRecord } from '../../contract/plain';
import { WEATHER_CASCADE } from './blocks';
import type { GeneratorParams } from './generator-params';

type Read = (value: unknown) => unknown;

const words: Read = (value) => (typeof value === 'string' ? value : undefined);
const flag: Read = (value) => (typeof value === 'boolean' ? value : undefined);

/** Some files have their numbers as texts. */
const whole =
  (least = Number.MIN_SAFE_INTEGER, most = Number.MAX_SAFE_INTEGER): Read =>
  (value) => {
    const number = typeof value === 'string' && value.trim() ? Number(value) : value;
    if (typeof number !== 'number' || !Number.isFinite(number)) return undefined;
    return clamp(Math.round(number), least, most);
  };

const scene: Read = (value) =>
  isRecord(value)
    ? Object.fromEntries(Object.entries(value).filter(([, text]) => typeof text === 'string'))
    : undefined;

const READ: Record<keyof GeneratorParams, Read> = {
  designMode: words,
  visualComposition: words,
  visualWhitespace: words,
  visualPalette: words,
  visualPrompt: words,
  styleId: words,
  styleName: words,
  blocks: scene,
  weather: words,
  weatherChosen: flag,
  referenceMode: words,
  constraint: words,
  strength: whole(0, 100),
  size: words,
  aspect: words,
  engineId: (value) => words(value) || undefined,
  model: words,
  batch: whole(1, 4),
  concurrency: whole(1, 4),
  spaceAspect: words,
  spaceStyleId: words,
  spaceStyleName: words,
  visualStyleId: words,
  visualStyleName: words,
  planProjection: words,
  planStyleId: words,
  planPaletteId: words,
  planFollowProject: flag,
  planWallHeight: whole(),
  planCameraAngle: whole(),
  planConstraint: words,
  conceptView: words,
  conceptNote: words,
};

/** What a file says of parameters. What cannot be one counts as not said; what this version does not know stays. */
export function storedParams(stored: unknown): Partial<GeneratorParams> {
  const params: Record<string, unknown> = isRecord(stored) ? copyStored(stored) : {};
  for (const [name, read] of Object.entries(READ)) {
    const value = read(params[name]);
    if (value === undefined) delete params[name];
    else params[name] = value;
  }
  if (params.weather) params.weatherChosen ??= hasItsScene(params);
  return params;
}

/** Earlier versions did not note that a weather was chosen, only the time and the light that come with it: no style has both. */
function hasItsScene({ weather = '', blocks }: Partial<GeneratorParams>): boolean {
  const { time, light } = WEATHER_CASCADE.get(weather) ?? {};
  return !!time && blocks?.time === time && blocks.light === light;
}
