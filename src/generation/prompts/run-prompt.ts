import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { structureLockLevel } from '../../providers/prompts/recipe';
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
import { refinedPrompt } from './refined-prompt';
import { isDrawnAlike } from './refinement-changes';
import { cameraLine, MARK_DIVISION } from './rules';
import { styleRules } from './style-rules';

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
  /** Of the rooms of the project, for a plan that is to go with them. */
  projectLook?: string;
  /** The user's own view out of the windows goes along, and a sheet of the room's materials. */
  hasExterior?: boolean;
  hasMaterialSheet?: boolean;
  /** How an earlier picture was made that is refined. */
  refines?: Partial<GeneratorParams>;
}

interface CameraFacts {
  /** Its place among all that are connected, also those that could not be read. */
  sourceIndex: number;
  /** There is a picture with the user's marks on it. */
  hasMarkPicture?: boolean;
  markInstruction?: string;
  /** It is the style reference of the others, and has none itself. */
  isStyle?: boolean;
}

/** The recipe of a run, which its results keep. */
export function runRecipe(run: RunFacts): RunRecipe {
  const { params, mode, hasStyleReference, lightWeather, hasExterior, hasMaterialSheet } = run;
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
  return {
    ...recipe,
    weather: lightWeather || recipe.weather,
    ...(hasExterior && { hasExterior }),
    ...((hasExterior || hasMaterialSheet) && { isAmongOthers: true }),
  };
}

/** What is asked of the engine for one camera. */
export function cameraPrompt(run: RunFacts, recipe: RunRecipe, camera: CameraFacts): string {
  const { params, mode, hasStyleReference, siblings, refines } = run;
  const style = hasStyleReference ? styleRules(mode, normalizeMode(params.referenceMode), run.appearance) : [];
  // With marks, the second picture is no style reference.
  const rules = camera.hasMarkPicture ? [MARK_DIVISION] : style;
  const materials = materialsFor(run, camera);
  const changes = [materials, run.lightText, camera.markInstruction];
  if (camera.isStyle && !camera.hasMarkPicture) {
    return refinedPrompt({ mode, params, hasStyleReference: false, isStyle: true, changes });
  }
  if (isRefinedDrawing(run)) {
    return [...rules, refinedPrompt({ mode, params, hasStyleReference, changes })].filter(Boolean).join('\n');
  }
  // A light of its own brings its weather along.
  const isInOtherWeather = !siblings?.context.isLitAnew && refines && refines.weather !== recipe.weather;
  const asked = siblings?.count
    ? [
        rerollConsistencyPrompt(
          {
            ...siblings.context,
            markInstruction: camera.markInstruction || siblings.context.markInstruction,
            recipe: params,
            changedWeather: isInOtherWeather ? recipe.weather : '',
          },
          siblings.count,
          materials,
        ),
      ]
    : [
        run.cameras.length > 1 && cameraLine(cameraOf(run, recipe), camera.sourceIndex + 1, hasStyleReference),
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

/** Whether the room may be built anew in a picture. */
export function isFreeView(run: RunFacts): boolean {
  return run.mode === DESIGN_MODE_CONCEPT && !isRefinedDrawing(run);
}

/** A plan or a free view is refined in the way in which it was drawn. */
function isRefinedDrawing({ mode, refines, params }: RunFacts): boolean {
  const isDrawing = mode === DESIGN_MODE_PLAN || mode === DESIGN_MODE_CONCEPT;
  return isDrawing && !!refines && isDrawnAlike(refines, params);
}

function cameraOf({ mode }: RunFacts, { strength, structureLocked }: RunRecipe): Parameters<typeof cameraLine>[0] {
  if (mode === DESIGN_MODE_PLAN || mode === DESIGN_MODE_CONCEPT) return mode;
  return structureLockLevel(strength, structureLocked) === 'free' ? 'free room' : 'room';
}

function designPrompt(run: RunFacts, recipe: RunRecipe): string {
  const { params, mode, hasStyleReference: referenceTakesOver, projectLook, lightText } = run;
  if (mode === DESIGN_MODE_PLAN) {
    return planPromptText(params, planStyleFor(params), { referenceTakesOver, projectLook });
  }
  if (mode === DESIGN_MODE_CONCEPT) {
    return conceptPromptText(params, findStylePreset(params.styleId, mode), { referenceTakesOver, isLit: !!lightText });
  }
  return renderPrompt(params.engineId, recipe);
}
