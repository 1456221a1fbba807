import { pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { MAX_GENERATOR_CAMERAS, MAX_PLAN_FLOORS } from '../../canvas/stage/constants';
import { readMediaNodeSize } from '../../canvas/stage/media/outputs';
import { presentNode } from '../../canvas/stage/merged-nodes';
import type { LightConfig } from '../../providers/prompts/light';
import { camerasAt, type MarkInfo, styleInput } from '../cameras';
import { materialConnectionRoom, materialsOf } from '../connected';
import type { ContinuationContext } from '../generator/continuation';
import { effectiveGeneratorLight } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import type { SentMaterials } from '../inputs';
import { weatherOf } from '../recipes/blocks';
import { DESIGN_MODE_PLAN, DESIGN_MODE_SPACE, type DesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { type GenerationContext, generationResultContext, refinedParams } from '../results/generation-context';
import { projectLook } from '../results/project-look';
import { readSiblings, refinementSiblingNodes } from '../results/siblings';
import { lightToSend, type SentLight } from '../sent-light';
import { readPicture, referenceEdge } from '../sent-pictures';

/** What is seen of a room, and is to be seen in the results made from it. */
export interface CameraInput {
  /** Its place among all that are connected, also those that cannot be read. */
  sourceIndex: number;
  source: CanvasNode;
  label: string;
  size: ReturnType<typeof readMediaNodeSize>;
  mark?: MarkInfo;
  /** How it was made, where it is refined; not so what the user has brought in, and connected beside it. */
  refines?: GeneratorParams;
  /** Pictures are data URLs, and empty when they cannot be read. */
  picture: Promise<string>;
  markPicture: Promise<string>;
}

/** All that is connected to a generator, as it is when the run begins: the canvas can be another one soon after. */
export interface RunInputs {
  cameras: CameraInput[];
  style?: { id: string; picture: Promise<string> };
  light?: LightConfig;
  sentLight: Promise<SentLight>;
  materialRoom: string;
  materials: Promise<SentMaterials>;
  /** For a generator that refines a result: which one, how that was made, and what the next one is to go with. */
  baseId: string;
  base?: GenerationContext;
  refinementRound: number;
  siblingIds: string[];
  siblings: Promise<string[]>;
  /** Of the rooms of the project, for a plan that is to go with them. */
  projectLook: string;
}

export function structureLimit(mode: DesignMode): number {
  return mode === DESIGN_MODE_PLAN ? MAX_PLAN_FLOORS : MAX_GENERATOR_CAMERAS;
}

/** The pictures of rooms, or the floor plans, that a generator works from. */
export function structureInputs(generator: GeneratorNode, mode: DesignMode) {
  return camerasAt(generator, 'structure', structureLimit(mode));
}

/** Begins to read what a generator works from. Nothing of the canvas is asked for after this step. */
export function takeInputs(generator: GeneratorNode, params: GeneratorParams, mode: DesignMode): RunInputs {
  const isPlan = mode === DESIGN_MODE_PLAN;
  const edge = referenceEdge(params.size);
  const { nodes, markBySource } = structureInputs(generator, mode);
  const { vdContinuationContext: continuation } = generator;
  const { base, siblings } = refinement(continuation, params, mode);
  const cameras = nodes.map((source, sourceIndex): CameraInput => {
    const mark = markBySource.get(source.vdId);
    const [picture, marked] = [readPicture(source, edge), mark?.camera.markedPicture() ?? emptyPicture];
    return {
      sourceIndex,
      source,
      label: pictureName(source) || '图片',
      size: readMediaNodeSize(source),
      mark,
      refines: refinedParams(source, base),
      // Without what is marked on it, another picture would be made than was asked for.
      picture: marked.then(
        () => picture,
        () => '',
      ),
      markPicture: orNothing(marked),
    };
  });
  const style = styleInput(generator);
  const materialRoom = isPlan ? '' : materialConnectionRoom(generator);
  // What goes with others is lit as they are, unless told otherwise. A drawn plan has neither lamps nor windows to look out of.
  const isInWeather = weatherOf(base?.paramsSnapshot ?? params) === weatherOf(params);
  const lit =
    effectiveGeneratorLight(generator) ?? ((siblings.length > 0 && isInWeather && base?.lightConfig) || undefined);
  const light = isPlan ? undefined : lit;
  return {
    cameras,
    style: style && { id: style.vdId, picture: readPicture(style, edge) },
    light,
    sentLight: lightToSend(light, params),
    materialRoom,
    materials: materialsOf(materialRoom),
    baseId: continuation?.baseResultId ?? '',
    base,
    refinementRound: continuation?.refinementRound ?? 1,
    siblingIds: siblings.map(({ vdId }) => vdId),
    siblings: readSiblings(siblings),
    projectLook: isPlan ? projectLook() : '',
  };
}

/** What the user is told when a run does without its style reference. */
export const NO_STYLE = '风格参考图读取失败，本次生成没有参照它';

const emptyPicture = Promise.resolve('');

function orNothing(picture: Promise<string>): Promise<string> {
  return picture.catch(() => '');
}

function refinement(continuation: ContinuationContext | null, { styleId }: GeneratorParams, mode: DesignMode) {
  const result = presentNode(continuation?.baseResultId);
  const base = result && generationResultContext(result);
  if (!continuation || !base) return { siblings: [] };
  const { consistencyReferenceIds } = continuation;
  // Floor plans and free views are no further cameras of one room, and in another style it does not go with the others.
  const areRooms = mode === DESIGN_MODE_SPACE && base.designMode === DESIGN_MODE_SPACE;
  const isInStyle = (base.paramsSnapshot?.styleId ?? styleId) === styleId;
  return {
    base,
    siblings: areRooms && isInStyle ? refinementSiblingNodes(result, { ...base, consistencyReferenceIds }) : [],
  };
}
