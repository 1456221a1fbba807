import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { readMediaNodeSize } from '../../canvas/stage/media/outputs';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { say } from '../../canvas/stage/say';
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { analyze, conditionImage } from '../../providers/colours/reference-analysis';
import { normalizeMode, referenceStrength } from '../../providers/registry/model-tuning';
import type { GenerateOptions } from '../../providers/requests/generate-options';
import { materialsOf } from '../connected';
import { generatorInputs } from '../inputs';
import { isOfGroup, rerollConsistencyPrompt } from '../prompts/consistency-prompt';
import { referenceRules } from '../prompts/reroll-prompt';
import { MARK_DIVISION, UNSAID_CHANGE, withoutCameraLine } from '../prompts/rules';
import { cameraPrompt, isFreeView, materialsFor, type RunFacts, runRecipe } from '../prompts/run-prompt';
import { weatherOf } from '../recipes/blocks';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN, DESIGN_MODE_SPACE } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { type GenerationContext, refinedParams, storedContext } from '../results/generation-context';
import { projectLook } from '../results/project-look';
import { rerollConsistencyReferenceURLs } from '../results/siblings';
import { lightToSend } from '../sent-light';
import { composeRefs, readPicture } from '../sent-pictures';

const REFERENCE_EDGE = 2048;

/** What the user is told before a result is made anew without what it was made by. */
const NO_REFERENCE = {
  mark: '标记图已不在或读取失败，本次重绘只按文字修改',
  style: '风格参考图已不在或读取失败，本次重绘没有参照它',
};

/** All that one request for a single result asks for. */
export interface RerollRequest {
  asked: GenerateOptions;
  /** How many others of its group go along. */
  siblings: number;
  strength: number;
  appearance: ReferenceAppearance | null;
  /** The room is sent in the colours of the reference. */
  isConditioned: boolean;
  /** What of the prompt is about the materials. */
  materialText: string;
  /** What is to be changed where the user has marked something: as it is said now. */
  markInstruction: string;
}

/** Null when the picture of the room cannot be read. */
export async function rerollRequest(
  result: CanvasNode,
  source: CanvasNode,
  context: GenerationContext,
  params: GeneratorParams,
): Promise<RerollRequest | null> {
  const { engineId, model, size, aspect } = params;
  const isSpace = context.designMode === DESIGN_MODE_SPACE;
  const isPlan = context.designMode === DESIGN_MODE_PLAN;
  // The others of its run go by its look, and it keeps that.
  const isOwnStyle = context.styleNodeId === source.vdId;
  const look = projectLook();
  // The one that the user went on from can be gone, where others were refined with it.
  const parent = context.parentResultId && (presentNode(context.parentResultId) ?? source);
  const refines = parent ? refinedParams(source, storedContext(parent)) : undefined;
  const [light, presentSize, picture, { reference, kind, instruction }, siblings] = await Promise.all([
    lightToSend(isPlan ? null : context.lightConfig, params),
    // It can have been turned since.
    readMediaNodeSize(source),
    readPicture(source, size === '4K' ? 3072 : REFERENCE_EDGE),
    readReference(context, isOwnStyle),
    // Floor plans and free views are no further cameras of one room.
    isSpace && !isOwnStyle ? rerollConsistencyReferenceURLs(result, context) : [],
  ]);
  if (!picture) return null;
  const isMarkGone = context.referenceKind === 'mark' && kind !== 'mark';
  if (isMarkGone && !saysWhat(instruction)) throw new Error('标记图已不在或读取失败，没有下单');

  const sourceSize = presentSize.w ? presentSize : context.sourceSize;
  const [isOwnReference, isMarked] = [kind === 'style', kind === 'mark'];
  const isReferenceGone = context.referenceKind !== '' && kind !== context.referenceKind;
  if (isReferenceGone) say(NO_REFERENCE[context.referenceKind || 'style'], true);
  const taking = normalizeMode(params.referenceMode);
  const strength = referenceStrength(engineId, model, isOwnReference ? taking : 'atmosphere');
  const [materials, appearance] = await Promise.all([
    materialsOf(isPlan ? '' : context.materialRoom),
    isOwnReference ? analyze(reference).catch(() => null) : null,
  ]);
  const wasMarked = context.referenceKind === 'mark';
  const facts: RunFacts = {
    params,
    mode: context.designMode,
    cameras: [],
    hasStyleReference: isOwnReference,
    appearance,
    lightWeather: light.config?.weather,
    light,
    materials,
    projectLook: look,
    hasExterior: light.exterior !== '',
    hasMaterialSheet: materials.sheet !== '',
    refines,
  };
  const camera = {
    sourceIndex: context.cameraIndex,
    hasMarkPicture: isMarked,
    markInstruction: instruction,
    isStyle: isOwnStyle && context.designMode !== DESIGN_MODE_CONCEPT,
    isKept: isMarkGone && isSpace,
    size: sourceSize,
  };
  const group = siblings.length > 0 ? { context, count: siblings.length } : undefined;
  const materialText = materialsFor({ ...facts, siblings: group }, camera);
  const conditioned = isOwnReference
    ? await conditionImage(picture, reference, { maxEdge: REFERENCE_EDGE, strength }).catch(() => '')
    : '';
  const sent = conditioned || picture;

  const weather = weatherOf(params);
  const now = {
    ...context,
    lightConfig: light.config,
    // The user chose another one than the others have. A light brings its own.
    changedWeather: refines && !light.config && weatherOf(refines) !== weather ? weather : '',
    markInstruction: instruction,
    keepsLook: wasMarked || (!isOwnReference && instruction !== '' && context.parentResultId !== ''),
    hasStyleReference: isOwnReference,
  };
  const ownRules = isOwnReference && isSpace ? [referenceRules(taking, appearance)] : undefined;
  const rules = ownRules ?? (isMarked ? [MARK_DIVISION] : []);
  const inGroup = group && [...rules, rerollConsistencyPrompt(now, group.count, materialText)].join('\n');
  const recipe = runRecipe(facts);
  // The stored one speaks of what does not go along any more, or has no place for what does now.
  const isOutdated =
    isReferenceGone ||
    (!!context.exteriorReferenceSrc && !light.exterior) ||
    !materialText !== !context.materialText ||
    // What the only picture is called says nothing among others.
    isAmongOthers(context.recipe) !== isAmongOthers(recipe) ||
    isOfGroup(context.prompt);
  const prompt =
    inGroup ||
    (!isOutdated && !ownRules && withoutCameraLine(asToday(context, materialText, instruction))) ||
    cameraPrompt(facts, recipe, camera, ownRules);
  return {
    asked: {
      prompt,
      imageDataURL: sent,
      styleReferenceDataURL: reference,
      isMoodReference: isOwnReference && taking === 'atmosphere',
      referenceIsMarked: isMarked,
      composedReferenceDataURL: reference && (await composeRefs(sent, reference).catch(() => '')),
      exteriorReferenceDataURL: light.exterior,
      materialReferenceDataURL: materials.sheet,
      additionalReferenceDataURLs: siblings,
      planMode: isPlan,
      conceptMode: isFreeView(facts),
      size,
      aspect,
      model,
      sourceSize,
    },
    siblings: siblings.length,
    strength,
    appearance,
    isConditioned: conditioned !== '',
    materialText,
    markInstruction: instruction,
  };
}

function isAmongOthers(recipe: object): boolean {
  return 'isAmongOthers' in recipe && recipe.isAmongOthers === true;
}

/** Whether a change can be made without the marks that it was asked for with. */
function saysWhat(change: string): boolean {
  return change.trim() !== '' && !change.includes('标记');
}

/** The prompt that a result was made by, with the materials and the change of today; empty when none is known. */
function asToday(
  { prompt: made, materialText: earlier = '', markInstruction }: GenerationContext,
  materials: string,
  instruction: string,
): string {
  if (!made.trim()) return '';
  const prompt = made.replace(markInstruction || UNSAID_CHANGE, () => instruction || UNSAID_CHANGE);
  const place = earlier ? prompt.indexOf(earlier) : -1;
  const [before, after] = place < 0 ? [prompt, ''] : [prompt.slice(0, place), prompt.slice(place + earlier.length)];
  return [before.trim(), materials, after.trim()].filter(Boolean).join('\n');
}

interface Reference {
  /** As a data URL; empty without any. */
  reference: string;
  kind: GenerationContext['referenceKind'];
  /** What is to be changed where something is marked. */
  instruction: string;
}

/** The picture with the user's marks that the result was made by, or the one whose style it was to have. */
async function readReference(
  { markNodeId, markSourceNodeId, markInstruction, styleNodeId, referenceKind, legacy }: GenerationContext,
  isOwnStyle: boolean,
): Promise<Reference> {
  // What is marked since then is for other pictures.
  const mark = referenceKind === 'mark' ? presentNode(markNodeId) : undefined;
  const cameras = (mark && generatorInputs().markCameras?.(mark)) ?? [];
  const camera = cameras.find(({ sourceId }) => sourceId === markSourceNodeId);
  const marked = await camera?.markedPicture().catch(() => '');
  const style = referenceKind === 'mark' || isOwnStyle ? undefined : presentNode(styleNodeId);
  // Both go together: the marks can be others than the result was made by.
  if (marked) return { reference: marked, kind: 'mark', instruction: camera?.instruction ?? '' };
  const reference = style ? await readPicture(style, REFERENCE_EDGE) : '';
  return { reference, kind: reference ? 'style' : '', instruction: legacy ? '' : markInstruction };
}
