import { clonePlain } from '../../contract/plain';
import { lateWeather, WEATHER_CASCADE, WEATHERS } from '../../generation/recipes/blocks';
import { withStyle } from '../../generation/recipes/changes';
import { graphParamsDefaults } from '../../generation/recipes/defaults';
import type { GeneratorParams } from '../../generation/recipes/generator-params';
import { applyWeather, type Recipe } from '../../generation/recipes/recipe';
import { STYLE_PRESETS } from '../../generation/recipes/style-presets';
import type { Request } from '../intents/read-request';
import { ROOMS } from '../intents/vocabulary';

type Looks = Request['looks'];
type Wished = Pick<Request, 'looks' | 'keep' | 'wishes' | 'said'>;

/**
 * A recipe, and in it what a request wants otherwise. Another style brings a scene of its own; where pictures have been made by
 * the recipe (`isMade`), theirs stays.
 */
export function wishedParams(recipe: Recipe, { looks, keep, wishes, said }: Wished, isMade: boolean): GeneratorParams {
  const { style, size, sharp, weather: _sky, ...scene } = looks;
  const preset = STYLE_PRESETS.find(({ name }) => name === style);
  // One that is no preset has the drawer's.
  const sceneOf = preset?.id ?? (style && !isMade ? graphParamsDefaults().styleId : '');
  const params = { ...clonePlain(recipe), ...(sceneOf && withStyle(recipe, sceneOf)) } as GeneratorParams;
  if (style) params.styleName = style;
  if (isMade) params.blocks = { ...params.blocks, ...recipe.blocks };
  const sky = skyOf(looks, params.weather);
  if (sky) applyWeather(params, sky);
  const light = !sky && [...WEATHER_CASCADE.values()].find(({ time }) => time === scene.time)?.light;
  params.blocks = { ...params.blocks, ...(light && { light }), ...scene };
  params.size = size ?? sharp ?? params.size;
  const isOver = (words: string) => !!(looks.weather ?? looks.time) && words.startsWith(OUTSIDE);
  const before = (params.constraint ?? '').split('；').filter((words) => !isOver(words));
  const asked = [...keep, ...wishes.map(({ text }) => text)];
  const now = said.flatMap(({ text }) => (asked.includes(text) ? text : []));
  const words = [...before, ...now, besideDark(looks)].filter(Boolean);
  const isOtherwise = (each: string, place: number) => words.slice(place + 1).some((later) => isOfSame(each, later));
  params.constraint = words.filter((each, place) => !isOtherwise(each, place)).join('；');
  return params;
}

/** What a wish is for: `客厅的沙发颜色也换成白色`, `两张沙发都去掉`, `去掉沙发`. */
const WISHED_FOR = /去掉(.+)$|^(?:.*张图?|[把将])?(.+?)(?:的?颜色)?(?:都|也|还是)*(?:[换改刷]|保持|去掉)/;

/** `沙发换成白色` takes the place of `客厅沙发换成墨绿色`, and the other way round. */
function isOfSame(words: string, later: string): boolean {
  const things = [words, later].map((each) => WISHED_FOR.exec(each)?.slice(1).join('') ?? '');
  const names = things.map((thing) => thing.replace(/的|(?<=墙)面/g, ''));
  const [name = '', longer = ''] = names.toSorted((one, other) => one.length - other.length);
  const isNamed = name && longer.endsWith(name) && ['', ...ROOMS].includes(longer.slice(0, -name.length));
  return words === later || !!isNamed;
}

/**
 * Dusk and night are weathers, too, with rules of their own, which go before those of a grey day. By daylight, an earlier one
 * of them no longer holds.
 */
function skyOf({ weather, time }: Looks, before: string): string | undefined {
  const isOfDay = (each: string) => (WEATHERS as readonly string[]).includes(each);
  const isBright = before === '阴天' && time === WEATHER_CASCADE.get(WEATHERS[0])?.time;
  return lateWeather(time) ?? weather ?? (isBright || (time && !isOfDay(before)) ? WEATHERS[0] : undefined);
}

const OUTSIDE = '窗外正在下';

/** How other rooms are made alike: without what was wished for one, but in its weather. */
export function mannerOf(params: GeneratorParams): GeneratorParams {
  const weather = (params.constraint ?? '').split('；').filter((words) => words.startsWith(OUTSIDE));
  return { ...params, constraint: weather.join('；') };
}

/** A night is a weather of its own: that it rains or snows then is said in words. */
function besideDark({ weather, time = '' }: Looks): string {
  return weather && /^[雨雪]/.test(weather) && /夜晚|黄昏/.test(time) ? `${OUTSIDE}${weather.charAt(0)}` : '';
}
