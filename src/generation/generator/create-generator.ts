import { beginCreationCapture, commitCreationCapture } from '../../canvas/editing/history/creation';
import { revealPersistentNodePanelIfClipped } from '../../canvas/editing/panels/reveal';
import { select } from '../../canvas/editing/selection/selection';
import { createGraphEdge } from '../../canvas/graph/edge-changes';
import { isMediaConnectionSource } from '../../canvas/graph/node-ports';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { MAX_GENERATOR_CAMERAS, MAX_PLAN_FLOORS } from '../../canvas/stage/constants';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import { freePlaceAt, isTaken, toolNodePlacement } from '../../canvas/stage/view/free-place';
import { clampGraphNodeWorld } from '../../canvas/stage/view/on-screen';
import { centerWorld, type Point } from '../../canvas/stage/view/view';
import { clamp } from '../../contract/numbers';
import { graphParamsDefaults } from '../recipes/defaults';
import { DESIGN_MODE_VISUAL, type DesignMode, designModeOfNode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { buildGeneratorGroup, type GeneratorNode } from './generator-node';
import { newNodeId } from './new-id';
import { generatorSize } from './panel-size';

type Source = CanvasNode | null | undefined;

interface Options {
  /** How many pictures the generator is connected to at most. */
  maxSources?: number;
  /** It may begin without any picture. */
  allowEmpty?: boolean;
  /** The caller ends the change, and tells the user. */
  silentAfter?: boolean;
  /** What is called so in the log. */
  what?: string;
}

const PLAN: Partial<GeneratorParams> = {
  designMode: 'plan',
  planProjection: 'color',
  planStyleId: 'plan-flat',
  planPaletteId: 'ink-caramel',
  planFollowProject: true,
  planCameraAngle: 42,
  planWallHeight: 1200,
  referenceMode: 'material',
  batch: 1,
};

const CONCEPT: Partial<GeneratorParams> = {
  designMode: 'concept',
  conceptView: 'cutaway',
  strength: 25,
  referenceMode: 'atmosphere',
  batch: 1,
};

/**
 * Makes a generator for a picture, and connects the other selected ones, too. It comes to the point, moved into view, or
 * beside the picture.
 */
export function createGeneratorNode(
  source?: Source,
  at?: Point | null,
  override: Partial<GeneratorParams> = {},
  { maxSources, allowEmpty = false, silentAfter = false, what = '生成' }: Options = {},
): GeneratorNode {
  const capture = beginCreationCapture();
  const isVisual = designModeOfNode(source) === DESIGN_MODE_VISUAL;
  const designMode: DesignMode = isVisual ? 'visual' : 'space';
  const params: GeneratorParams = { ...graphParamsDefaults(), designMode, ...override };
  const sources = sourcesFrom(source, maxSources);
  const node = buildGeneratorGroup({
    id: newNodeId('gen'),
    type: 'generator',
    ...placeFor(params, at, source),
    params,
  });
  const connected = sources.filter((each, place) =>
    connectToGenerator(each, node, place === 0 ? 'source' : 'flow'),
  ).length;
  if (!connected && !allowEmpty) say('生成节点未能连接来源图片', true);
  else if (connected < sources.length) say(`生成节点已连接 ${connected} 张，其余未连接`, true);
  if (!silentAfter) {
    const count = connected > 1 ? ` · 接入 ${connected} 张` : '';
    afterMutation(`已创建图片生成节点${count}（${isVisual ? '视觉平面' : '空间渲染'}）`);
  }
  commitCreationCapture(capture, `创建${what}节点`);
  select(node);
  if (!silentAfter) revealPersistentNodePanelIfClipped(node);
  return node;
}

/** Makes a generator that draws floor plans; each connected picture is a floor. */
export function createPlanNode(source?: Source, at?: Point | null): GeneratorNode | null {
  return createDrawing(source, at, PLAN, '平面表现');
}

/** Makes a generator of free views, for which the picture is no more than a starting point. */
export function createConceptNode(source?: Source, at?: Point | null): GeneratorNode | null {
  return createDrawing(source, at, CONCEPT, '概念效果图');
}

/**
 * Makes a generator that needs no picture. Without a point it comes into the middle of the view, or near it. A tool that
 * has found words for it goes on feeding them.
 */
export function createTextToImageNode(
  at?: Point | null,
  from?: { prompt: string; tool: CanvasNode },
): GeneratorNode | null {
  if (!requireProject()) return null;
  const capture = beginCreationCapture();
  const params = graphParamsDefaults();
  const node = buildGeneratorGroup({
    id: newNodeId('txt'),
    type: 'generator',
    ...placeFor(params, at),
    params,
    textOnly: true,
    prompt: from?.prompt,
  });
  if (from && !connectToGenerator(from.tool, node, 'prompt')) say('提示词节点未能连到文生图', true);
  afterMutation(from ? '已创建引用提示词的文生图节点' : '已创建文生图节点');
  commitCreationCapture(capture, '创建文生图节点');
  select(node);
  revealPersistentNodePanelIfClipped(node);
  return node;
}

function createDrawing(
  source: Source,
  at: Point | null | undefined,
  params: Partial<GeneratorParams>,
  name: string,
): GeneratorNode | null {
  if (!requireProject()) return null;
  const maxSources = params.designMode === 'plan' ? MAX_PLAN_FLOORS : MAX_GENERATOR_CAMERAS;
  const node = createGeneratorNode(source, at, params, { silentAfter: true, allowEmpty: true, maxSources, what: name });
  afterMutation(`已创建${name}节点`);
  revealPersistentNodePanelIfClipped(node);
  return node;
}

/** The named picture first, then the selected ones in their order. */
function sourcesFrom(source: Source, most = MAX_GENERATOR_CAMERAS): CanvasNode[] {
  const selected = selection().filter(isMediaConnectionSource);
  const limit = clamp(most || MAX_GENERATOR_CAMERAS, 1, MAX_PLAN_FLOORS);
  return [...new Set(source ? [source, ...selected] : selected)].slice(0, limit);
}

/** Connects a node with a generator; answers whether it could be. */
export function connectToGenerator(source: CanvasNode, generator: GeneratorNode, role: string, port?: string): boolean {
  try {
    return createGraphEdge(source, generator, role, port) !== null;
  } catch {
    // Full, or a circle: the user is told how many have been connected.
    return false;
  }
}

/** The upper left corner of a new generator, with all of it in view unless it would lie on something else then. */
function placeFor(params: GeneratorParams, at?: Point | null, source?: Source): Point {
  const { width, height } = generatorSize(params);
  if (at) {
    const inView = clampGraphNodeWorld(at, width, height);
    return isTaken({ ...inView, width, height }) ? at : inView;
  }
  const [x, y] = centerWorld();
  const wished = source
    ? toolNodePlacement(source, width, height)
    : clampGraphNodeWorld({ x: x - width / 2, y: y - height / 2 }, width, height);
  return freePlaceAt({ ...wished, width, height });
}
