import type { ImageSize } from '../../contract/image-header';
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { structureLockLevel } from '../../providers/prompts/prompt-recipe';
import { renderPrompt } from '../../providers/prompts/render-prompt';
import { normalizeMode, type ReferenceMode } from '../../providers/registry/model-tuning';
import type { SentMaterials } from '../inputs';
import { weatherOf } from '../recipes/blocks';
import {
  DESIGN_MODE_CONCEPT,
  DESIGN_MODE_PLAN,
  DESIGN_MODE_SPACE,
  type DesignMode,
  findStylePreset,
  isDrawing,
} from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { planStyleFor } from '../recipes/plan-presets';
import { curRecipeFrom, type RunRecipe, USUAL_STRENGTH } from '../recipes/recipe';
import type { SentLight } from '../sent-light';
import { conceptPromptText } from './concept-prompt';
import { type ConsistencyContext, rerollConsistencyPrompt } from './consistency-prompt';
import { planPromptText } from './plan-prompt';
import { refinedPrompt } from './refined-prompt';
import { isDrawnAlike } from './refinement-changes';
import {
  BESIDE_MARKS,
  cameraLine,
  MARK_DIVISION,
  MARKS_ON_DRAFT,
  OUTSIDE_MARKS,
  UNSAID_CHANGE,
  WORDS_FIRST,
} from './rules';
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
  light?: Pick<SentLight, 'text'>;
  /** Of the room that is connected. */
  materials?: Pick<SentMaterials, 'text'>;
  /** For one more picture of a group: how the others were made, by which parameters, and how many of them go along. */
  siblings?: { context: ConsistencyContext; made?: Partial<GeneratorParams>; count: number };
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
  /** All stays as it is but for what is to change. */
  isKept?: boolean;
  /** In pixels; 0 where nobody can tell. */
  size?: Partial<ImageSize>;
}

/** The recipe of a run, which its results keep. */
export function runRecipe(run: RunFacts): RunRecipe {
  const { params, mode, hasStyleReference, lightWeather, hasExterior, hasMaterialSheet, refines } = run;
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
    ...(refines && { isRefined: true }),
    ...((hasExterior || hasMaterialSheet) && { isAmongOthers: true }),
  };
}

/**
 * What is asked of the engine for one camera. What comes later holds over what comes before: first how the room is drawn, then its
 * materials and its light, then the user's own words, and last what is marked. `ownRules` say in their own way what the pictures
 * are for.
 */
export function cameraPrompt(run: RunFacts, recipe: RunRecipe, camera: CameraFacts, ownRules?: string[]): string {
  const { params, mode, hasStyleReference, siblings } = run;
  const { hasMarkPicture, isStyle, isKept } = camera;
  const materials = materialsFor(run, camera);
  const change = camera.markInstruction || (hasMarkPicture ? UNSAID_CHANGE : '');
  const taking = normalizeMode(params.referenceMode);
  const style = hasStyleReference ? styleRules(mode, taking, run.appearance) : [];
  // A plan or a free view that is still to be drawn has no rest that could stay.
  const isDraft = isDrawing(mode) && !isRefinedDrawing(run);
  // Beside a reference, the design would leave the light of the room to that, whatever the weather.
  const tellsWeather = mode !== DESIGN_MODE_SPACE || hasStyleReference;
  const light = run.light?.text({ tellsWeather, isFree: isFreeView(run) || isFreeRoom(run) });
  const reference = hasStyleReference && (mode === DESIGN_MODE_CONCEPT ? 'material' : taking);
  const asked = () => {
    if (!hasMarkPicture && (isStyle || isKept || isRefinedDrawing(run))) {
      const connected = connectedInputs(materials, run.light?.text({ tellsWeather: true }), reference);
      const changes = [connected, ownWords(run, '：优先于以上限制'), overLimits(change)];
      return [refinedPrompt({ mode, params, hasStyleReference, isFinished: !!run.refines, isStyle, changes })];
    }
    if (siblings?.count) {
      const { made = {} } = siblings;
      const weather = weatherOf({ ...params, weather: recipe.weather });
      // A light of its own brings its weather along.
      const isInOtherWeather =
        !hasMarkPicture && !siblings.context.isLitAnew && made.weather && weatherOf(made) !== weather;
      const { markInstruction: earlier = '' } = siblings.context;
      // There are no marks any more of which it could speak.
      const done =
        earlier && !earlier.includes('标记') ? `图1中已经做过这项修改，保持图1的样子，不再重做：${earlier}` : '';
      const context = {
        ...siblings.context,
        markInstruction: change || done,
        // What has been changed in it before, the others are without.
        keepsLook: hasMarkPicture || (!hasStyleReference && (change || earlier) !== ''),
        hasStyleReference,
        recipe: { constraint: params.constraint, weather: made.weather },
        changedWeather: isInOtherWeather ? weather : '',
      };
      return [rerollConsistencyPrompt(context, siblings.count, materials)];
    }
    // The rest of the picture stays: the design of the whole room is not asked for.
    if (hasMarkPicture && !isDraft) {
      const connected = [materials, run.light?.text({ tellsWeather: true })].filter(Boolean);
      const words = ownWords(run, '：未标记处也适用，优先于以上限制');
      if (connected.length === 0 && !words) return [change];
      return [connected.length > 0 && BESIDE_MARKS, ...connected, words, overLimits(change, hasMarkPicture)];
    }
    return [
      run.cameras.length > 1 && cameraLine(cameraOf(run), camera.sourceIndex + 1, hasStyleReference || hasMarkPicture),
      designPrompt(run, light && tellsWeather ? { ...recipe, weather: '' } : recipe, camera),
      connectedInputs(materials, light, reference),
      ownWords(run) && WORDS_FIRST,
      overLimits(change, hasMarkPicture),
    ];
  };
  // With marks, the second picture is no style reference, and what is marked may well go.
  const rules = ownRules ?? (hasMarkPicture ? [isDraft ? MARKS_ON_DRAFT : MARK_DIVISION] : style);
  return [...rules, ...asked()].filter(Boolean).join('\n');
}

/** What is asked for the materials and the light that are connected: the user has chosen them over what a reference gives. */
function connectedInputs(materials = '', light = '', reference: ReferenceMode | false = false): string {
  return [
    materials && reference === 'atmosphere' ? `【明确材质：高于图1的原有材质】${materials}` : materials,
    light && reference ? `【光影：以此为准，高于参考图的灯光】${light}` : light,
  ]
    .filter(Boolean)
    .join('\n');
}

/**
 * Materials and light forbid to take away lamps and furniture, and these may be what the user wants gone. What is said of a part
 * of the picture (`isMarked`) leaves all else as it was asked for.
 */
function overLimits(change: string, isMarked = false): string {
  return change && `以下修改优先于以上限制：${change}${isMarked ? `\n${OUTSIDE_MARKS}` : ''}`;
}

/** What the user has written into the generator's panel. */
function ownWords({ params, mode }: Pick<RunFacts, 'params' | 'mode'>, reach = ''): string {
  const { constraint, planConstraint, conceptNote } = params;
  const words = mode === DESIGN_MODE_PLAN ? planConstraint : mode === DESIGN_MODE_CONCEPT ? conceptNote : constraint;
  return words?.trim() ? `【补充要求${reach}】${words.trim()}` : '';
}

/** What a result remembers of the materials in its prompt, for the next one: they may be others then. */
export function materialsFor(run: RunFacts, { hasMarkPicture, isKept }: CameraFacts): string {
  const { params, mode, hasStyleReference, siblings } = run;
  if (mode === DESIGN_MODE_PLAN) return '';
  const { engineId, model } = params;
  const isMood = hasStyleReference && normalizeMode(params.referenceMode) === 'atmosphere';
  // What a free view is made from has no materials yet.
  const keepsRoom = !!hasMarkPicture || !!isKept;
  const keepsOthers = !siblings?.count && !isFreeView(run) && (keepsRoom || (isMood && mode !== DESIGN_MODE_CONCEPT));
  const isFree = mode === DESIGN_MODE_CONCEPT || (!keepsRoom && !siblings?.count && isFreeRoom(run));
  return run.materials?.text({ engineId, model, keepsOthers, isFree }) ?? '';
}

/** Whether the room may be built anew in a picture. */
export function isFreeView(run: RunFacts): boolean {
  return run.mode === DESIGN_MODE_CONCEPT && !isRefinedDrawing(run);
}

/** Of a room that may change boldly, only the composition stays: its materials and its light must not hold furniture and lamps. */
function isFreeRoom({
  mode,
  params,
  hasStyleReference,
}: Pick<RunFacts, 'mode' | 'params' | 'hasStyleReference'>): boolean {
  const strength = (params.strength || USUAL_STRENGTH) / 100;
  return mode === DESIGN_MODE_SPACE && structureLockLevel(strength, hasStyleReference) === 'free';
}

/** A plan or a free view is refined in the way in which it was drawn. */
function isRefinedDrawing({ mode, refines, params }: RunFacts): boolean {
  return isDrawing(mode) && !!refines && isDrawnAlike(refines, params);
}

function cameraOf(run: RunFacts): Parameters<typeof cameraLine>[0] {
  if (isDrawing(run.mode)) return run.mode;
  return isFreeRoom(run) ? 'free room' : 'room';
}

function designPrompt(run: RunFacts, recipe: RunRecipe, { size: source }: CameraFacts): string {
  const { params, mode, hasStyleReference: referenceTakesOver, projectLook, light } = run;
  if (mode === DESIGN_MODE_PLAN) {
    return planPromptText(params, planStyleFor(params), { referenceTakesOver, projectLook });
  }
  if (mode === DESIGN_MODE_CONCEPT) {
    return conceptPromptText(params, findStylePreset(params.styleId, mode), {
      referenceTakesOver,
      isLit: !!light?.text(),
      source,
    });
  }
  return renderPrompt(params.engineId, recipe);
}
