import { readMediaNodeSize } from '../../canvas/stage/media/outputs';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { analyze, conditionImage } from '../../providers/colours/reference-analysis';
import { normalizeMode, referenceStrength } from '../../providers/registry/model-tuning';
import type { GenerateOptions } from '../../providers/requests/generate-options';
import { materialsOf } from '../connected';
import { generatorInputs } from '../inputs';
import { rerollConsistencyPrompt } from '../prompts/consistency-prompt';
import { designPromptFor, referenceRules } from '../prompts/reroll-prompt';
import { MARK_DIVISION } from '../prompts/rules';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN, DESIGN_MODE_SPACE } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import type { GenerationContext } from '../results/generation-context';
import { projectLook } from '../results/project-look';
import { rerollConsistencyReferenceURLs } from '../results/siblings';
import { lightToSend } from '../sent-light';
import { composeRefs, readPicture } from '../sent-pictures';

const REFERENCE_EDGE = 2048;

/** What the user is told before a result is made anew without what it was made by. */
const NO_REFERENCE = {
  mark: '标记图已不在或读取失败，本次重绘没有参照它',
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
  const look = projectLook();
  const [light, presentSize, picture, { reference, kind }, siblings] = await Promise.all([
    lightToSend(context.lightConfig, params),
    // It can have been turned since.
    readMediaNodeSize(source),
    readPicture(source, size === '4K' ? 3072 : REFERENCE_EDGE),
    readReference(context),
    // Floor plans and free views are no further cameras of one room.
    isSpace ? rerollConsistencyReferenceURLs(result, context) : [],
  ]);
  if (!picture) return null;

  const sourceSize = presentSize.w ? presentSize : context.sourceSize;
  const [isOwnReference, isMarked] = [kind === 'style', kind === 'mark'];
  const isReferenceGone = context.referenceKind !== '' && kind !== context.referenceKind;
  if (isReferenceGone) say(NO_REFERENCE[context.referenceKind || 'style'], true);
  const taking = normalizeMode(params.referenceMode);
  const takesMaterials = isOwnReference && taking === 'material';
  const strength = referenceStrength(engineId, model, takesMaterials ? 'material' : 'atmosphere');
  const hasMaterials = !takesMaterials && context.designMode !== DESIGN_MODE_PLAN;
  const { sheet, text } = await materialsOf(hasMaterials ? context.materialRoom : '');
  const materials = text({
    engineId,
    model,
    keepsOthers: !siblings.length && reference !== '' && (isMarked || context.designMode !== DESIGN_MODE_CONCEPT),
    isFree: context.designMode === DESIGN_MODE_CONCEPT,
  });
  const lit = { ...context, lightConfig: light.config };
  const appearance = isOwnReference ? await analyze(reference).catch(() => null) : null;
  const conditioned = isOwnReference
    ? await conditionImage(picture, reference, { maxEdge: REFERENCE_EDGE, strength }).catch(() => '')
    : '';
  const sent = conditioned || picture;

  const asSibling = siblings.length > 0 && rerollConsistencyPrompt(lit, siblings.length, materials);
  const inGroup = asSibling && isMarked ? `${MARK_DIVISION}\n${asSibling}` : asSibling;
  // The stored one speaks of a picture that does not go along any more.
  const isIncomplete = isReferenceGone || (!!context.exteriorReferenceSrc && !light.exterior);
  const inputs = [materials, light.text].filter(Boolean).join('\n');
  const asStored =
    inGroup ||
    (!isIncomplete && withMaterials(context, materials)) ||
    designPromptFor(params, inputs, { projectLook: look });
  const prompt =
    isOwnReference && isSpace
      ? `${inGroup || designPromptFor(params, inputs, { styleReferenceFirst: true })}\n${referenceRules(taking, appearance)}`
      : asStored;
  return {
    asked: {
      prompt,
      imageDataURL: sent,
      styleReferenceDataURL: reference,
      isMoodReference: isOwnReference && taking === 'atmosphere',
      referenceIsMarked: isMarked,
      composedReferenceDataURL: reference && (await composeRefs(sent, reference).catch(() => '')),
      exteriorReferenceDataURL: light.exterior,
      materialReferenceDataURL: sheet,
      additionalReferenceDataURLs: siblings,
      planMode: context.designMode === DESIGN_MODE_PLAN,
      // One that refines another keeps what that shows.
      conceptMode: context.designMode === DESIGN_MODE_CONCEPT && !isMarked && !context.parentResultId,
      size,
      aspect,
      model,
      sourceSize,
    },
    siblings: siblings.length,
    strength,
    appearance,
    isConditioned: conditioned !== '',
    materialText: materials,
  };
}

/** The prompt that a result was made by, with the materials of today; empty when none is known. */
function withMaterials({ prompt, materialText: earlier = '' }: GenerationContext, materials: string): string {
  if (!prompt.trim()) return '';
  const place = earlier ? prompt.indexOf(earlier) : -1;
  const [before, after] = place < 0 ? [prompt, ''] : [prompt.slice(0, place), prompt.slice(place + earlier.length)];
  return [before.trim(), materials, after.trim()].filter(Boolean).join('\n');
}

interface Reference {
  /** As a data URL; empty without any. */
  reference: string;
  kind: GenerationContext['referenceKind'];
}

/** The picture with the user's marks that the result was made by, else the one whose style it was to have. */
async function readReference({ markNodeId, markSourceNodeId, styleNodeId }: GenerationContext): Promise<Reference> {
  const mark = nodeById(markNodeId);
  const cameras = (mark && generatorInputs().markCameras?.(mark)) ?? [];
  const camera = cameras.find(({ sourceId }) => sourceId === markSourceNodeId);
  const marked = await camera?.markedPicture().catch(() => '');
  const style = nodeById(styleNodeId);
  if (marked) return { reference: marked, kind: 'mark' };
  const reference = style ? await readPicture(style, REFERENCE_EDGE) : '';
  return { reference, kind: reference ? 'style' : '' };
}
