import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { analyze, conditionImage } from '../../providers/colours/reference-analysis';
import { normalizeMode, type ReferenceMode, referenceStrength } from '../../providers/registry/model-tuning';
import type { SentMaterials } from '../inputs';
import type { ConsistencyContext } from '../prompts/consistency-prompt';
import { cameraPrompt, isFreeView, materialsFor, type RunFacts, runRecipe } from '../prompts/run-prompt';
import { DESIGN_MODE_CONCEPT, type DesignMode, isDrawing } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import type { RunRecipe } from '../recipes/recipe';
import type { GenerationContext } from '../results/generation-context';
import type { SentLight } from '../sent-light';
import { referenceEdge } from '../sent-pictures';
import type { CameraInput, RunInputs } from './run-inputs';

/** The colours of a larger picture would take seconds to change. */
const LARGEST_CONDITIONED = 2048;

/** One camera, as the engine is asked for it. Pictures are data URLs, and empty where there is none. */
export interface ReadyCamera {
  input: CameraInput;
  /** In pixels; 0 where nobody can tell. */
  size: { w: number; h: number };
  /** As it was read, and as it is sent. */
  picture: string;
  sent: string;
  reference: string;
  referenceKind: '' | 'mark' | 'style';
  prompt: string;
  /** What of it is about the materials. */
  materialText: string;
  /** It was to have a style reference that could not be read. */
  isStyleMissing: boolean;
  /** The room may be built anew in the picture. */
  isFreeView: boolean;
}

/** What the requests of a run have in common. */
export interface ReadyRun {
  params: GeneratorParams;
  mode: DesignMode;
  inputs: RunInputs;
  recipe: RunRecipe;
  cameras: ReadyCamera[];
  /** Those that could not be read. */
  skipped: CameraInput[];
  referenceMode: ReferenceMode;
  referenceStrength: number;
  appearance: ReferenceAppearance | null;
  materials: SentMaterials;
  exterior: string;
  /** Other results of the same group. */
  siblings: string[];
  /** How long the materials were waited for, in milliseconds. */
  materialTime: number;
}

/** Waits for all that a run works from, and words its requests. Without any picture of a room it has no cameras. */
export async function prepareRun(params: GeneratorParams, mode: DesignMode, inputs: RunInputs): Promise<ReadyRun> {
  const all = await Promise.all(
    inputs.cameras.map(async (input) => ({
      input,
      size: await input.size,
      picture: await input.picture,
      markPicture: await input.markPicture,
    })),
  );
  const readable = all.filter(({ picture }) => picture);
  // A picture of the room can be the style of the others, but not its own.
  const isOwnStyle = ({ source }: CameraInput) => source.vdId === inputs.style?.id;
  // What is marked does not go by it, but is called by it. A drawing has the chosen style all the same.
  const isAllMarked = !isDrawing(mode) && readable.every(({ markPicture }) => markPicture);
  const isStyleNeeded = isAllMarked || readable.some(({ input, markPicture }) => !markPicture && !isOwnStyle(input));
  const style = (isStyleNeeded && (await inputs.style?.picture)) || '';
  const referenceMode = normalizeMode(params.referenceMode);
  const strength = referenceStrength(params.engineId, params.model, referenceMode);
  const edge = Math.min(LARGEST_CONDITIONED, referenceEdge(params.size));
  const [appearance, conditioned, siblings, light] = await Promise.all([
    analyze(style).catch(() => null),
    Promise.all(
      readable.map(({ input, picture, markPicture }) =>
        style && !markPicture && !isOwnStyle(input)
          ? conditionImage(picture, style, { maxEdge: edge, strength }).catch(() => '')
          : '',
      ),
    ),
    inputs.siblings,
    inputs.sentLight,
  ]);
  const started = performance.now();
  const materials = await inputs.materials;
  const materialTime = performance.now() - started;

  const facts: RunFacts = {
    params,
    mode,
    cameras: readable.map(({ input, size, markPicture }) => ({
      size,
      sourceIndex: input.sourceIndex,
      hasMarkPicture: markPicture !== '',
      markInstruction: input.mark?.camera.instruction,
      // What a free view is made from has no look yet.
      isStyle: style !== '' && isOwnStyle(input) && mode !== DESIGN_MODE_CONCEPT,
    })),
    hasStyleReference: style !== '',
    appearance,
    lightWeather: inputs.light?.weather,
    light,
    materials,
    siblings: inputs.base && {
      context: litBy(light, inputs.base),
      made: inputs.base.paramsSnapshot,
      count: siblings.length,
    },
    projectLook: inputs.projectLook,
    hasExterior: light.exterior !== '',
    hasMaterialSheet: materials.sheet !== '',
  };
  const recipe = runRecipe(facts);
  return {
    params,
    mode,
    inputs,
    recipe,
    cameras: readable.map(({ input, size, picture, markPicture }, place) => {
      const ownStyle = markPicture || isOwnStyle(input) ? '' : style;
      const own = { ...facts, hasStyleReference: ownStyle !== '', refines: input.refines };
      const camera = facts.cameras[place] ?? { sourceIndex: input.sourceIndex };
      return {
        input,
        size,
        picture,
        sent: conditioned[place] || picture,
        reference: markPicture || ownStyle,
        referenceKind: markPicture ? 'mark' : ownStyle ? 'style' : '',
        ...wordsFor(own, runRecipe(own), camera),
        isStyleMissing: !!inputs.style && !style && !markPicture && !isOwnStyle(input),
        isFreeView: isFreeView(own),
      };
    }),
    skipped: all.filter(({ picture }) => !picture).map(({ input }) => input),
    referenceMode,
    referenceStrength: strength,
    appearance,
    materials,
    exterior: light.exterior,
    siblings,
    materialTime,
  };
}

function wordsFor(facts: RunFacts, recipe: RunRecipe, camera: RunFacts['cameras'][number]) {
  return { prompt: cameraPrompt(facts, recipe, camera), materialText: materialsFor(facts, camera) };
}

/** A picture that goes with others can have a light of its own. */
function litBy({ config }: SentLight, base: GenerationContext): ConsistencyContext {
  const isLitAnew = !!config && JSON.stringify(config) !== JSON.stringify(base.lightConfig);
  return { ...base, lightConfig: config, isLitAnew };
}
