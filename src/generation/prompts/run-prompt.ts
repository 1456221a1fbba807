import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { renderPrompt } from '../../providers/prompts/render-prompt';
import { normalizeMode } from '../../providers/registry/model-tuning';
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
  /** Of the light that is connected, and of the room's materials; empty without them. */
  lightWeather?: string;
  lightText?: string;
  materialText?: string;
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
  const { mode, hasStyleReference, siblings } = run;
  const reach = mode === DESIGN_MODE_PLAN ? 'plan' : 'room';
  const taking = normalizeMode(run.params.referenceMode);
  const colours = taking === 'atmosphere' ? run.appearance?.atmospherePrompt : run.appearance?.prompt;
  const styleRules = hasStyleReference && [
    STYLE_DIVISION[reach][taking],
    STRUCTURE_LOCK,
    taking === 'material' && MATERIAL_BOUNDARY,
    [REFERENCE_PRIORITY[taking], colours].filter(Boolean).join('\n'),
  ];
  // The second picture is the marked one then, and what is marked may well go.
  const rules = camera.hasMarkPicture ? [MARK_DIVISION] : styleRules || [];
  const materials = reach === 'plan' ? '' : run.materialText;
  const asked = siblings?.count
    ? [
        rerollConsistencyPrompt(
          { ...siblings.context, markInstruction: camera.markInstruction || siblings.context.markInstruction },
          siblings.count,
          materials,
        ),
      ]
    : camera.hasMarkPicture
      ? localChange(run, materials, camera)
      : [
          run.cameras.length > 1 && cameraLine(reach, camera.sourceIndex + 1),
          designPrompt(run, recipe),
          materials,
          run.lightText,
          camera.markInstruction && `以下修改优先于以上限制：${camera.markInstruction}`,
        ];
  return [...rules, ...asked].filter(Boolean).join('\n');
}

/** For a picture with marks on it, the design of the whole room is not asked for. */
function localChange({ params, mode }: RunFacts, materials: string | undefined, { markInstruction }: CameraFacts) {
  const notes = { plan: params.planConstraint, concept: params.conceptNote, space: params.constraint };
  const note = mode in notes ? notes[mode as keyof typeof notes]?.trim() : '';
  return [note && `【补充要求】${note}`, materials, markInstruction || UNSAID_CHANGE];
}

function designPrompt({ params, mode, hasStyleReference: referenceTakesOver }: RunFacts, recipe: RunRecipe): string {
  if (mode === DESIGN_MODE_PLAN) return planPromptText(params, planStyleFor(params), { referenceTakesOver });
  if (mode === DESIGN_MODE_CONCEPT) {
    return conceptPromptText(params, findStylePreset(params.styleId, mode), { referenceTakesOver });
  }
  return renderPrompt(params.engineId, recipe);
}
