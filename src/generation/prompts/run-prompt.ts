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
  cameraLine,
  MARK_DIVISION,
  MATERIAL_BOUNDARY,
  REFERENCE_PRIORITY,
  STRUCTURE_LOCK,
  STYLE_DIVISION,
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
  isMarked?: boolean;
  /** There is a picture with the user's marks on it. */
  hasMarkPicture?: boolean;
  markInstruction?: string;
}

/** The recipe of a run, which its results keep. */
export function runRecipe({ params, mode, cameras, hasStyleReference, lightWeather }: RunFacts): RunRecipe {
  const preset = mode === DESIGN_MODE_PLAN ? planStyleFor(params) : findStylePreset(params.styleId, mode);
  const presetBlocks = 'blocks' in preset ? preset.blocks : undefined;
  const styleName = mode === DESIGN_MODE_PLAN ? preset.name : params.styleName || preset.name;
  const recipe = curRecipeFrom({
    ...params,
    styleName: hasStyleReference ? '参考图风格' : styleName,
    blocks: { ...presetBlocks, ...params.blocks },
    strength: params.strength || USUAL_STRENGTH,
    structureLocked: hasStyleReference || cameras.some(({ isMarked }) => isMarked),
    styleReferenceFirst: hasStyleReference,
  });
  return { ...recipe, weather: lightWeather || recipe.weather };
}

/** What is asked of the engine for one camera. */
export function cameraPrompt(run: RunFacts, recipe: RunRecipe, camera: CameraFacts): string {
  const { mode, hasStyleReference, siblings } = run;
  const reach = mode === DESIGN_MODE_PLAN ? 'plan' : 'room';
  const taking = normalizeMode(run.params.referenceMode);
  const colours = taking === 'atmosphere' ? run.appearance?.atmospherePrompt : run.appearance?.prompt;
  const rules = [
    camera.hasMarkPicture ? MARK_DIVISION : hasStyleReference && STYLE_DIVISION[reach][taking],
    hasStyleReference && STRUCTURE_LOCK,
    hasStyleReference && taking === 'material' && MATERIAL_BOUNDARY,
    hasStyleReference && [REFERENCE_PRIORITY[taking], colours].filter(Boolean).join('\n'),
  ];
  const materials = materialsFor(run, camera);
  const asked = siblings?.count
    ? [
        rerollConsistencyPrompt(
          { ...siblings.context, markInstruction: camera.markInstruction || siblings.context.markInstruction },
          siblings.count,
          materials,
        ),
      ]
    : [
        run.cameras.length > 1 && cameraLine(reach, camera.sourceIndex + 1),
        designPrompt(run, recipe),
        materials,
        hasStyleReference && run.lightText ? `【光影：以此为准，高于参考图的灯光】${run.lightText}` : run.lightText,
        camera.markInstruction,
      ];
  return [...rules, ...asked].filter(Boolean).join('\n');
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
