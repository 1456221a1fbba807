import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { renderPrompt } from '../../providers/prompts/render-prompt';
import { normalizeMode } from '../../providers/registry/model-tuning';
import type { SentMaterials } from '../inputs';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN, type DesignMode, findStylePreset } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { planStyleFor } from '../recipes/plan-presets';
import { curRecipeFrom, type RunRecipe, USUAL_STRENGTH } from '../recipes/recipe';
import { conceptPromptText } from './concept-prompt';
import { type ConsistencyContext, rerollConsistencyPrompt } from './consistency-prompt';
import { planPromptText } from './plan-prompt';
import {
  BESIDE_MARKS,
  cameraLine,
  MARK_DIVISION,
  MATERIAL_BOUNDARY,
  REFERENCE_PRIORITY,
  STRUCTURE_LOCK,
  STYLE_DIVISION,
  UNSAID_CHANGE,
} from './rules';

/** What one run knows before its first prompt. */
export interface RunFacts {
  params: GeneratorParams;
  /** Never the visual one, which has its own run. */
  mode: DesignMode;
  /** The pictures of rooms or floors that could be read. */
  cameras: CameraFacts[];
  hasStyleReference: boolean;
  /** The colours of the style reference; none when they could not be found out. */
  appearance?: ReferenceAppearance | null;
  /** Of the light that is connected; empty without any. */
  lightWeather?: string;
  lightText?: string;
  /** Of the room that is connected. */
  materials?: Pick<SentMaterials, 'text'>;
  /** For one more picture of a group: how the others were made, and how many of them go along. */
  siblings?: { context: ConsistencyContext; count: number };
}

interface CameraFacts {
  /** Its place among all that are connected, also those that could not be read. */
  sourceIndex: number;
  /** There is a picture with the user's marks on it. */
  hasMarkPicture?: boolean;
  markInstruction?: string;
}

/** The recipe of a run, which its results keep. */
export function runRecipe({ params, mode, hasStyleReference, lightWeather }: RunFacts): RunRecipe {
  const preset = mode === DESIGN_MODE_PLAN ? planStyleFor(params) : findStylePreset(params.styleId, mode);
  const presetBlocks = 'blocks' in preset ? preset.blocks : undefined;
  const styleName = mode === DESIGN_MODE_PLAN ? preset.name : params.styleName || preset.name;
  const recipe = curRecipeFrom({
    ...params,
    styleName: hasStyleReference ? '参考图风格' : styleName,
    blocks: { ...presetBlocks, ...params.blocks },
    strength: params.strength || USUAL_STRENGTH,
    structureLocked: hasStyleReference,
    styleReferenceFirst: hasStyleReference,
  });
  return { ...recipe, weather: lightWeather || recipe.weather };
}

/** What is asked of the engine for one camera. */
export function cameraPrompt(run: RunFacts, recipe: RunRecipe, camera: CameraFacts): string {
  const { siblings } = run;
  const materials = materialsFor(run, camera);
  const change = camera.markInstruction || (camera.hasMarkPicture ? UNSAID_CHANGE : '');
  const asked = () => {
    if (siblings?.count) {
      const markInstruction = change || siblings.context.markInstruction;
      return [rerollConsistencyPrompt({ ...siblings.context, markInstruction }, siblings.count, materials)];
    }
    // The rest of the picture stays: the design of the whole room is not asked for.
    if (camera.hasMarkPicture) {
      const connected = [materials, run.lightText].filter(Boolean);
      return [ownWords(run), ...(connected.length > 0 ? [BESIDE_MARKS, ...connected] : []), change];
    }
    return [
      run.cameras.length > 1 && cameraLine(reachOf(run), camera.sourceIndex + 1),
      designPrompt(run, recipe),
      materials,
      run.hasStyleReference && run.lightText ? `【光影：以此为准，高于参考图的灯光】${run.lightText}` : run.lightText,
      change && `以下修改优先于以上限制：${change}`,
    ];
  };
  // With marks, the second picture is no style reference, and what is marked may well go.
  const rules = camera.hasMarkPicture ? [MARK_DIVISION] : styleRules(run);
  return [...rules, ...asked()].filter(Boolean).join('\n');
}

function styleRules(run: RunFacts) {
  if (!run.hasStyleReference) return [];
  const taking = normalizeMode(run.params.referenceMode);
  const colours = taking === 'atmosphere' ? run.appearance?.atmospherePrompt : run.appearance?.prompt;
  return [
    STYLE_DIVISION[reachOf(run)][taking],
    STRUCTURE_LOCK,
    taking === 'material' && MATERIAL_BOUNDARY,
    [REFERENCE_PRIORITY[taking], colours].filter(Boolean).join('\n'),
  ];
}

function reachOf({ mode }: RunFacts): 'plan' | 'room' {
  return mode === DESIGN_MODE_PLAN ? 'plan' : 'room';
}

/** What the user has written into the generator's panel. */
function ownWords({ params, mode }: RunFacts): string {
  const { constraint, planConstraint, conceptNote } = params;
  const words =
    { [DESIGN_MODE_PLAN]: planConstraint, [DESIGN_MODE_CONCEPT]: conceptNote }[mode as string] ?? constraint;
  return words?.trim() ? `【补充要求】${words.trim()}` : '';
}

/** What a result remembers of the materials in its prompt, for the next one: they may be others then. */
export function materialsFor(run: RunFacts, { hasMarkPicture = false }: CameraFacts): string {
  const { params, mode, hasStyleReference, siblings } = run;
  if (mode === DESIGN_MODE_PLAN) return '';
  const { engineId, model } = params;
  const isMood = hasStyleReference && normalizeMode(params.referenceMode) === 'atmosphere';
  const keepsOthers = !siblings?.count && (hasMarkPicture || isMood);
  return run.materials?.text({ engineId, model, keepsOthers, isFree: mode === DESIGN_MODE_CONCEPT }) ?? '';
}

function designPrompt(
  { params, mode, hasStyleReference: referenceTakesOver, lightText }: RunFacts,
  recipe: RunRecipe,
): string {
  if (mode === DESIGN_MODE_PLAN) return planPromptText(params, planStyleFor(params), { referenceTakesOver });
  if (mode === DESIGN_MODE_CONCEPT) {
    return conceptPromptText(params, findStylePreset(params.styleId, mode), { referenceTakesOver, isLit: !!lightText });
  }
  return renderPrompt(params.engineId, recipe);
}
