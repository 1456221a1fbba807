import { readMediaNodeSize } from '../../canvas/stage/media/outputs';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { analyze, conditionImage } from '../../providers/colours/reference-analysis';
import { normalizeMode, referenceStrength } from '../../providers/registry/model-tuning';
import type { GenerateOptions } from '../../providers/requests/generate-options';
import { materialSheetOf, materialTextOf } from '../connected';
import { generatorInputs } from '../inputs';
import { rerollConsistencyPrompt } from '../prompts/consistency-prompt';
import { designPromptFor, referenceRules } from '../prompts/reroll-prompt';
import { MARK_DIVISION } from '../prompts/rules';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN, DESIGN_MODE_SPACE } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import type { GenerationContext } from '../results/generation-context';
import { rerollConsistencyReferenceURLs } from '../results/siblings';
import { composeRefs, readPicture } from '../sent-pictures';

const REFERENCE_EDGE = 2048;

/** All that one request for a single result asks for. */
export interface RerollRequest {
  asked: GenerateOptions;
  /** How many others of its group go along. */
  siblings: number;
  strength: number;
  appearance: ReferenceAppearance | null;
  /** The room is sent in the colours of the reference. */
  isConditioned: boolean;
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
  const [sourceSize, picture, { reference, isMarked }, siblings] = await Promise.all([
    context.sourceSize.w ? context.sourceSize : readMediaNodeSize(source),
    readPicture(source, size === '4K' ? 3072 : REFERENCE_EDGE),
    readReference(context),
    // Floor plans and free views are no further cameras of one room.
    isSpace ? rerollConsistencyReferenceURLs(result, context) : [],
  ]);
  if (!picture) return null;

  const isOwnReference = !!context.styleNodeId && !context.markNodeId && reference !== '';
  const taking = normalizeMode(params.referenceMode);
  const takesMaterials = isOwnReference && taking === 'material';
  const strength = referenceStrength(engineId, model, takesMaterials ? 'material' : 'atmosphere');
  const room = takesMaterials ? '' : context.materialRoom;
  const materials = materialTextOf(room, engineId, model);
  const appearance = isOwnReference ? await analyze(reference).catch(() => null) : null;
  const conditioned = isOwnReference
    ? await conditionImage(picture, reference, { maxEdge: REFERENCE_EDGE, strength }).catch(() => '')
    : '';
  const sent = conditioned || picture;

  const asSibling = siblings.length > 0 && rerollConsistencyPrompt(context, siblings.length, materials);
  const inGroup = asSibling && isMarked ? `${MARK_DIVISION}\n${asSibling}` : asSibling;
  const asStored = inGroup || context.prompt.trim() || designPromptFor(params, materials);
  const prompt =
    isOwnReference && isSpace
      ? `${inGroup || designPromptFor(params, materials, true)}\n${referenceRules(taking, appearance)}`
      : asStored;
  return {
    asked: {
      prompt,
      imageDataURL: sent,
      styleReferenceDataURL: reference,
      referenceIsMarked: isMarked,
      composedReferenceDataURL: reference && (await composeRefs(sent, reference).catch(() => '')),
      materialReferenceDataURL: await materialSheetOf(room),
      additionalReferenceDataURLs: siblings,
      planMode: context.designMode === DESIGN_MODE_PLAN,
      conceptMode: context.designMode === DESIGN_MODE_CONCEPT,
      size,
      aspect,
      model,
      sourceSize,
    },
    siblings: siblings.length,
    strength,
    appearance,
    isConditioned: conditioned !== '',
  };
}

/** The picture with the user's marks that the result was made by, else the one whose style it was to have. */
async function readReference({ markNodeId, markSourceNodeId, styleNodeId }: GenerationContext) {
  const mark = nodeById(markNodeId);
  const cameras = (mark && generatorInputs().markCameras?.(mark)) ?? [];
  const camera = cameras.find(({ sourceId }) => sourceId === markSourceNodeId);
  const marked = await camera?.markedPicture().catch(() => '');
  const style = nodeById(styleNodeId);
  if (marked) return { reference: marked, isMarked: true };
  return { reference: style ? await readPicture(style, REFERENCE_EDGE) : '', isMarked: false };
}
