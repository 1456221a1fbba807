import { clamp } from '../../contract/numbers';
import { clonePlain } from '../../contract/plain';
import type { PromptRecipe } from '../../providers/prompts/prompt-recipe';
import { normalizeMode, type ReferenceMode } from '../../providers/registry/model-tuning';
import { BLOCK_DEFS, type RecipeBlocks, WEATHER_CASCADE } from './blocks';
import type { DesignMode } from './design-modes';
import { STYLE_PRESETS, VISUAL_COMPOSITIONS, VISUAL_WHITESPACES } from './style-presets';

/** The engine that works where none has been chosen. */
export const USUAL_ENGINE = 'dazevi';

/** How strictly the structure holds where nobody has set it. 0 counts as not set. */
export const USUAL_STRENGTH = 85;

/** How a picture of a room is to be made anew. */
export interface Recipe {
  designMode: DesignMode;
  visualComposition: string;
  visualWhitespace: string;
  visualPalette: string;
  visualPrompt: string;
  styleId: string;
  /** Any text: a reference picture gives its results a name that is no preset's. */
  styleName: string;
  blocks: RecipeBlocks;
  weather: string;
  /** Somebody has chosen it: a fine one is also what every recipe begins with. */
  weatherChosen: boolean;
  /** What a style reference passes on: its materials, too, or only light and mood. */
  referenceMode: ReferenceMode;
  constraint: string;
  /** How strictly the structure must hold, 0 to 100. */
  strength: number;
  size: string;
  aspect: string;
  engineId: string;
  /** Without one, the engine's configured model. */
  model?: string;
  /** Pictures for each source, 1 to 4. */
  batch: number;
}

/** What a run adds to a recipe for its own prompt. */
interface PromptFlags {
  structureLocked?: boolean;
  styleReferenceFirst?: boolean;
}

/** The recipe that everything begins with. */
export function recipeDefaults(): Recipe {
  const [{ id, name, blocks }] = STYLE_PRESETS;
  return {
    designMode: 'space',
    visualComposition: VISUAL_COMPOSITIONS[0],
    visualWhitespace: VISUAL_WHITESPACES[0],
    visualPalette: '',
    visualPrompt: '',
    styleId: id,
    styleName: name,
    blocks: { ...blocks },
    weather: '晴天',
    weatherChosen: false,
    referenceMode: 'material',
    constraint: '',
    strength: USUAL_STRENGTH,
    size: 'auto',
    aspect: 'auto',
    engineId: USUAL_ENGINE,
    batch: 3,
  };
}

/** How many pictures are wanted of each source. */
export function batchOf({ batch }: Pick<Recipe, 'batch'>): number {
  return clamp(batch || 1, 1, 4);
}

/** A copy of a stored recipe, with the usual where it says nothing. */
export function wholeRecipe(stored: Partial<Recipe>): Recipe {
  const defaults = recipeDefaults();
  return { ...defaults, ...clonePlain(stored), blocks: { ...defaults.blocks, ...stored.blocks } };
}

/** The recipe as prompts read it, with the engine and the size that the run asks for. Results keep it. */
export interface RunRecipe extends PromptRecipe {
  engineId: string;
  size: string;
}

export function curRecipeFrom(recipe: Readonly<Recipe & PromptFlags>): RunRecipe {
  const { engineId, model = '', styleName, blocks, weather, constraint, strength, size, aspect } = recipe;
  return {
    engineId,
    model,
    styleName,
    blocks: BLOCK_DEFS.map(({ key, name }) => ({ key, name, value: blocks[key], on: true })),
    weather,
    constraint,
    strength: strength / 100,
    referenceMode: normalizeMode(recipe.referenceMode),
    structureLocked: !!recipe.structureLocked,
    styleReferenceFirst: !!recipe.styleReferenceFirst,
    size,
    aspect,
  };
}

/** The scene of a style in the weather of a recipe. A fine one leaves it as it is, unless somebody has chosen that. */
export function sceneInWeather<Scene extends Partial<RecipeBlocks>>(
  blocks: Scene,
  { weather = '晴天', weatherChosen }: Partial<Recipe>,
): Scene {
  return { ...blocks, ...((weatherChosen || weather !== '晴天') && WEATHER_CASCADE.get(weather)) };
}

/** Chooses a weather; one that suggests a time and a light brings them along. */
export function applyWeather(recipe: Pick<Recipe, 'weather' | 'weatherChosen' | 'blocks'>, weather: string): void {
  recipe.weather = weather;
  recipe.weatherChosen = true;
  recipe.blocks = { ...recipe.blocks, ...WEATHER_CASCADE.get(weather) };
}
