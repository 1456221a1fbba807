import { tryConnect } from '../../canvas/editing/connecting/pairs';
import { makeNode } from '../../canvas/editing/making/make-node';
import { roomWorkedIn } from '../../canvas/graph/connected';
import { isMediaConnectionSource } from '../../canvas/graph/node-ports';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { MAX_GENERATOR_CAMERAS, MAX_PLAN_FLOORS } from '../../canvas/stage/constants';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import type { Point } from '../../canvas/stage/view/view';
import { clamp } from '../../contract/numbers';
import { graphParamsDefaults } from '../recipes/defaults';
import { DESIGN_MODE_VISUAL, type DesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { originOf } from '../results/origin';
import { buildGeneratorGroup, type GeneratorNode } from './generator-node';

const GENERATOR = { type: 'generator', build: buildGeneratorGroup };

type Source = CanvasNode | null | undefined;

interface Options {
  /** What it is connected to, whatever is selected. */
  sources?: readonly CanvasNode[];
  /** Without a point it comes there or, where something lies already, near it. */
  near?: Point;
  /** How many pictures the generator is connected to at most. */
  maxSources?: number;
  /** It may begin without any picture. */
  allowEmpty?: boolean;
  /** The caller ends the change, and tells the user. */
  silentAfter?: boolean;
  /** What is called so in the log. */
  what?: string;
  /** What the user is told, in place of what has been connected. */
  message?: string;
}

/** What a generator that needs no picture begins with, and what the user is told of it. */
interface TextToImageOptions {
  params?: Partial<GeneratorParams>;
  prompt?: string | undefined;
  message?: string;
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
  { sources: named, near, maxSources, allowEmpty = false, silentAfter = false, what = '生成', message }: Options = {},
): GeneratorNode {
  const isVisual = !!source && isForDesign(source);
  const designMode: DesignMode = isVisual ? 'visual' : 'space';
  const sources = named ?? sourcesFrom(source, maxSources);
  return makeNode(GENERATOR, {
    record: { params: { ...graphParamsDefaults(), designMode, ...override }, room: '' },
    prefix: 'gen',
    at,
    ...(near && { near }),
    beside: source,
    step: `创建${what}节点`,
    made(node) {
      const connected = sources.filter((each, place) => tryConnect(each, node, place === 0 ? 'source' : 'flow')).length;
      if (!connected && !allowEmpty) say('生成节点未能连接来源图片', true);
      else if (connected < sources.length) say(`生成节点已连接 ${connected} 张，其余未连接`, true);
      if (silentAfter || message) return message;
      const count = connected > 1 ? ` · 接入 ${connected} 张` : '';
      return `已创建图片生成节点${count}（${isVisual ? '视觉平面' : '空间渲染'}）`;
    },
  });
}

/** Whether what follows is graphic design, too. Marks say what is to change in a picture, and that would make a new one. */
export function isForDesign(source: CanvasNode): boolean {
  const hasMarks = !!nodeKind(source.vdType)?.graph?.cameras?.(source);
  return !hasMarks && originOf(source).mode === DESIGN_MODE_VISUAL;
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
  { params, prompt = from?.prompt, message = '已创建文生图节点' }: TextToImageOptions = {},
): GeneratorNode | null {
  if (!requireProject()) return null;
  return makeNode(GENERATOR, {
    // Nobody has said of which room the words are, whatever the user works in.
    record: {
      params: { ...graphParamsDefaults(), ...params },
      textOnly: true,
      prompt,
      room: from ? roomWorkedIn(from.tool) : '',
    },
    prefix: 'txt',
    at,
    step: '创建文生图节点',
    made(node) {
      if (from && !tryConnect(from.tool, node, 'prompt')) say('提示词节点未能连到文生图', true);
      return from ? '已创建引用提示词的文生图节点' : message;
    },
  });
}

function createDrawing(
  source: Source,
  at: Point | null | undefined,
  params: Partial<GeneratorParams>,
  name: string,
): GeneratorNode | null {
  if (!requireProject()) return null;
  const maxSources = params.designMode === 'plan' ? MAX_PLAN_FLOORS : MAX_GENERATOR_CAMERAS;
  const message = `已创建${name}节点`;
  return createGeneratorNode(source, at, params, { allowEmpty: true, maxSources, what: name, message });
}

/** The named picture first, then those that are selected with it, in their order; without one, all that are selected. */
function sourcesFrom(source: Source, most = MAX_GENERATOR_CAMERAS): CanvasNode[] {
  const selected = !source || selection().includes(source) ? selection().filter(isMediaConnectionSource) : [];
  const limit = clamp(most || MAX_GENERATOR_CAMERAS, 1, MAX_PLAN_FLOORS);
  return [...new Set(source ? [source, ...selected] : selected)].slice(0, limit);
}
