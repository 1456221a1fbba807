import { edgesInto, graphInputNodeForPort } from '../../canvas/graph/connected';
import { structureInputCount } from '../../canvas/graph/connection-rules';
import { madeAt } from '../../canvas/graph/results';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { presentNode } from '../../canvas/stage/merged-nodes';
import type { EdgeRecord } from '../../contract/canvas-state';
import { clamp } from '../../contract/numbers';
import { asText, clonePlain, isRecord } from '../../contract/plain';
import type { ColourSummary } from '../../providers/colours/summary';
import type { LightConfig } from '../../providers/prompts/light';
import { normalizeMode, type ReferenceMode } from '../../providers/registry/model-tuning';
import { camerasAt } from '../cameras';
import { materialConnectionRoom } from '../connected';
import { type GeneratorNode, isGeneratorNode } from '../generator/generator-node';
import { generatorSummary } from '../generator/summary';
import { graphParamsDefaults } from '../recipes/defaults';
import { DESIGN_MODE_SPACE, type DesignMode } from '../recipes/design-modes';
import { inMadeSize } from '../recipes/fitting';
import type { GeneratorParams } from '../recipes/generator-params';
import { type RunRecipe, USUAL_ENGINE } from '../recipes/recipe';
import { storedParams } from '../recipes/stored-params';

/** How a result was made: it is stored with the picture, and leads from there to the next ones. */
export interface GenerationContext {
  version: 1;
  designMode: DesignMode;
  generatorId: string;
  /** Shared by all results of one run; empty when it is not known. */
  generationRunId: string;
  /** The style, or that it came from a reference. */
  generatorName: string;
  /** Which of the generator's pictures it shows, and which of the results for that one, counted from 0 and from 1. */
  cameraIndex: number;
  cameraNumber: number;
  variantIndex: number;
  variantNumber: number;
  sourceNodeId: string;
  markNodeId: string;
  markSourceNodeId: string;
  markInstruction: string;
  styleNodeId: string;
  /** What went along as the reference; empty when there was none. */
  referenceKind: '' | 'mark' | 'style';
  referenceMode: ReferenceMode;
  /** From 0 to 1. */
  referenceStrength: number;
  referenceAppearance: ColourSummary | null;
  /** The room was sent in the colours of the reference. */
  styleConditionedCamera: boolean;
  materialRoom: string;
  exteriorReferenceSrc: string;
  exteriorReferenceName: string;
  lightConfig: LightConfig | null;
  engineId: string;
  model: string;
  size: string;
  aspect: string;
  /** Of the picture that it was made from. */
  sourceSize: { w?: number; h?: number };
  /** What was asked of the engine; empty when it is not known. */
  prompt: string;
  /** What of it is about the materials; results of earlier versions do not tell. */
  materialText?: string;
  recipe: RunRecipe | GeneratorParams;
  paramsSnapshot?: GeneratorParams;
  /** For a refined result, the one that it refines. */
  parentResultId: string;
  /** Other results that it was to go with. */
  consistencyReferenceIds: string[];
  refinementRound: number;
  /** As an ISO 8601 text. */
  createdAt: string;
  /** How often the picture has been made anew, and when last. */
  rerollCount?: number;
  lastRerollAt?: string;
  /** Worked out from the graph, for a result that has no record of its own. */
  legacy?: boolean;
}

/** Of a plan, the floor. */
const CAMERA_IN_LABEL = /(?:机位|楼层)\s*(\d+)/;

/** What holds where nothing is known of how a result was made. */
const UNKNOWN: Omit<GenerationContext, 'recipe'> & { recipe: object } = {
  version: 1,
  designMode: DESIGN_MODE_SPACE,
  generatorId: '',
  generationRunId: '',
  generatorName: '',
  cameraIndex: -1,
  cameraNumber: 1,
  variantIndex: 0,
  variantNumber: 1,
  sourceNodeId: '',
  markNodeId: '',
  markSourceNodeId: '',
  markInstruction: '',
  styleNodeId: '',
  referenceKind: '',
  referenceMode: 'material',
  referenceStrength: 0,
  referenceAppearance: null,
  styleConditionedCamera: false,
  materialRoom: '',
  exteriorReferenceSrc: '',
  exteriorReferenceName: '',
  lightConfig: null,
  engineId: '',
  model: '',
  size: '',
  aspect: '',
  sourceSize: {},
  prompt: '',
  recipe: {},
  parentResultId: '',
  consistencyReferenceIds: [],
  refinementRound: 1,
  createdAt: '',
};

/** How a result was made. Null for what is none: it must still be connected to its generator. */
export function generationResultContext(node: CanvasNode | null | undefined): GenerationContext | null {
  const context = seenResultContext(node);
  return context && clonePlain(context);
}

/** How a result was made, to look at only: what is changed in it changes the node. Null for what is none. */
export function seenResultContext(node: CanvasNode | null | undefined): Readonly<GenerationContext> | null {
  if (!node || !['image', 'variant'].includes(node.vdType)) return null;
  const stored = storedContext(node);
  const incoming = incomingTo(node);
  if (stored) return incoming.some(({ from }) => from === stored.generatorId) ? { ...stored, legacy: false } : null;
  // A line that the user has drawn makes no result of a picture that they brought in.
  const generator = presentNode(incoming.find(({ role }) => role === 'result')?.from);
  return isGeneratorNode(generator) ? rebuiltContext(node, generator) : null;
}

/** The record that a result carries, connected or not. It comes from a file, where anything can stand. */
export function storedContext(node: CanvasNode): GenerationContext | null {
  const record = 'vdGenerationContext' in node ? node.vdGenerationContext : null;
  return isRecord(record) && asText(record.generatorId) && 'version' in record ? asContext(record) : null;
}

/** What a record says of how a picture was made, with what is usual where it says nothing. */
export function asContext(record: Record<string, unknown>): GenerationContext {
  const usable = { ...record };
  for (const [name, usual] of Object.entries(UNKNOWN)) if (!isLike(record[name], usual)) usable[name] = usual;
  return usable as unknown as GenerationContext;
}

function isLike(value: unknown, usual: unknown): boolean {
  if (usual === null) return isRecord(value);
  return value !== null && typeof value === typeof usual && Array.isArray(value) === Array.isArray(usual);
}

/** When a result was made, in milliseconds since 1970; 0 when that is not known. */
export function generatedResultTimeMs(node: CanvasNode): number {
  return madeAt(node);
}

/** Which of its generator's pictures a result shows, counted from 0; −1 when that is not known. */
export function generatedResultCameraIndex(node: CanvasNode): number {
  const index = storedContext(node)?.cameraIndex;
  if (typeof index === 'number' && Number.isInteger(index) && index >= 0) return index;
  const number = CAMERA_IN_LABEL.exec(node.vdLabel ?? '')?.[1];
  return number ? Math.max(0, Number(number) - 1) : -1;
}

/** By what a result is made again, or refined. */
export function rerollParamsFromContext(context: GenerationContext): GeneratorParams {
  const earlier = storedParams(context.paramsSnapshot ?? context.recipe);
  return inMadeSize({
    ...graphParamsDefaults(),
    ...earlier,
    engineId: context.engineId || earlier.engineId || USUAL_ENGINE,
    model: context.model || earlier.model,
    size: context.size || earlier.size || 'auto',
    aspect: context.aspect || earlier.aspect || 'auto',
  });
}

/** How the picture was made that is refined with `source`. What the user has brought in is no finished one yet. */
export function refinedParams(source: CanvasNode, base: GenerationContext | null | undefined) {
  return source.vdSourceId || storedContext(source) ? base?.paramsSnapshot : undefined;
}

/** The edges from the nodes whose result this may be. */
function incomingTo(node: CanvasNode): Readonly<EdgeRecord>[] {
  return edgesInto(node).filter(({ port }) => port === 'source');
}

function rebuiltContext(node: CanvasNode, generator: GeneratorNode): GenerationContext {
  const { vdParams: params } = generator;
  const number = Number(CAMERA_IN_LABEL.exec(node.vdLabel ?? '')?.[1] ?? 1);
  const most = structureInputCount(generator);
  const cameraIndex = clamp(number - 1, 0, most - 1);
  const { nodes, markBySource } = camerasAt(generator, 'structure', most);
  const source = nodes[cameraIndex];
  const mark = markBySource.get(source?.vdId ?? '');
  const time = generatedResultTimeMs(node);
  return {
    ...UNKNOWN,
    designMode: params.designMode,
    generatorId: generator.vdId,
    generatorName: generatorSummary(generator),
    cameraIndex,
    cameraNumber: cameraIndex + 1,
    sourceNodeId: source?.vdId ?? '',
    markNodeId: mark?.group.vdId ?? '',
    markSourceNodeId: mark?.camera.sourceId ?? '',
    markInstruction: mark?.camera.instruction ?? '',
    styleNodeId: graphInputNodeForPort(generator, 'style')?.vdId ?? '',
    referenceMode: normalizeMode(params.referenceMode),
    materialRoom: materialConnectionRoom(generator),
    engineId: params.engineId,
    model: params.model ?? '',
    size: params.size,
    aspect: params.aspect,
    recipe: clonePlain(params),
    createdAt: time ? new Date(time).toISOString() : '',
    legacy: true,
  };
}
