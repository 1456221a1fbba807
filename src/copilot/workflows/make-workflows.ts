import { makeOffered } from '../../canvas/editing/making/offer-new-nodes';
import { setSelection } from '../../canvas/editing/selection/selection';
import { isMediaConnectionSource } from '../../canvas/graph/node-ports';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { MAX_GENERATOR_CAMERAS, NODE_CARD_H } from '../../canvas/stage/constants';
import { nodeById } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { bringIntoView } from '../../canvas/stage/view/fitting';
import type { Point } from '../../canvas/stage/view/view';
import { MOST_SOURCES } from '../../deliverables/furnishing/sources';
import { createGeneratorNode } from '../../generation/generator/create-generator';
import { generatorSize } from '../../generation/generator/panel-size';
import { graphParamsDefaults } from '../../generation/recipes/defaults';
import { DESIGN_MODE_VISUAL } from '../../generation/recipes/design-modes';
import type { GeneratorParams } from '../../generation/recipes/generator-params';
import { batchOf } from '../../generation/recipes/recipe';
import { originOf } from '../../generation/results/origin';
import { resultsSize } from '../../generation/runs/result-places';
import { portionsOf } from '../../shell/portions';
import { nodeInfo } from '../context/image-context';

/** From the pictures to what works with them, and from one of these nodes to the next, in world units. */
const ASIDE = 150;
const BELOW = 90;

interface RenderOptions {
  /** Where the generators are to be, in their order; beside the pictures otherwise. */
  positions?: readonly Point[];
  /** The caller ends the change, and tells the user. */
  silent?: boolean;
}

/**
 * Makes generators for these pictures, each for as many as it takes, and selects them. `params` are settings that differ from
 * those of a new generator. Throws when nothing can be made.
 */
export function createRenderWorkflowFromIds(
  sourceIds: readonly string[],
  params: Partial<GeneratorParams> = {},
  { positions = [], silent = false }: RenderOptions = {},
): { generatorIds: string[]; sourceCount: number; batchCount: number } {
  if (!projectScope()) throw new Error('请先打开项目');
  const sources = picturesAmong(sourceIds);
  if (!sources.length) throw new Error('没有可用的图片节点');
  const batches = renderBatches(sources);
  const settings = { ...graphParamsDefaults(), ...params };
  const places = columnBeside(
    sources,
    batches.map((batch) => heightWithResults(batch.length, settings)),
    generatorSize(settings).height,
  );
  const generators = batches.map((batch, index) =>
    createGeneratorNode(batch[0], positions[index], params, { sources: batch, near: places[index], silentAfter: true }),
  );
  setSelection(generators, true);
  bringIntoView(generators);
  const batchCount = generators.length;
  if (!silent) {
    afterMutation(`Copilot 已创建 ${batchCount} 个生成批次 · 共接入 ${sources.length} 张图片`);
  }
  return { generatorIds: generators.map(({ vdId }) => vdId), sourceCount: sources.length, batchCount };
}

/** Pictures as generators take them: of several that are graphic design, one generator would make a single picture. */
export function renderBatches(pictures: readonly CanvasNode[]): CanvasNode[][] {
  const isVisual = (picture: CanvasNode) => originOf(picture).mode === DESIGN_MODE_VISUAL;
  const rooms = pictures.filter((picture) => !isVisual(picture));
  return [...portionsOf(rooms, MAX_GENERATOR_CAMERAS), ...portionsOf(pictures.filter(isVisual), 1)];
}

/** Makes furnishing nodes for these pictures: for each room its own, so that no list mixes two. Throws when nothing can be made. */
export async function createSoftWorkflowFromIds(
  sourceIds: readonly string[],
): Promise<{ softIds: string[]; sourceCount: number; batchCount: number }> {
  const sources = picturesAmong(sourceIds);
  if (!sources.length) throw new Error('没有可用于软装提取的图片');
  // `客厅看餐厅` is of one room.
  const roomOf = (source: CanvasNode) => source.vdRoom || (nodeInfo(source)?.room.split(' ')[0] ?? '');
  const rooms = new Set(sources.map(roomOf));
  const batches = [...rooms].flatMap((room) =>
    portionsOf(
      sources.filter((source) => roomOf(source) === room),
      MOST_SOURCES,
    ),
  );
  const places = columnBeside(
    sources,
    batches.map(() => NODE_CARD_H),
  );
  const made: CanvasNode[] = [];
  for (const [index, batch] of batches.entries()) {
    const node = await makeOffered('soft', {
      from: batch,
      near: places[index],
      message: undefined,
    });
    if (node) made.push(node);
  }
  if (!made.length) throw new Error('未能创建软装提取节点');
  setSelection(made, true);
  bringIntoView(made);
  afterMutation();
  return { softIds: made.map(({ vdId }) => vdId), sourceCount: sources.length, batchCount: made.length };
}

/** Makes a book of these pictures and of what these furnishing nodes list. Throws when it cannot be made. */
export async function createLayoutWorkflowFromIds(
  sourceIds: readonly string[],
  softIds: readonly string[] = [],
): Promise<{ layoutId: string; sourceCount: number; softCount: number }> {
  const sources = picturesAmong(sourceIds);
  const furnishing = liveNodes(softIds).filter(({ vdType }) => vdType === 'soft');
  const from = [...sources, ...furnishing];
  if (!from.length) throw new Error('没有可用于排版的图片或软装数据');
  const [near] = columnBeside(sources.length ? sources : furnishing, [NODE_CARD_H]);
  const layout = await makeOffered('layout', { from, near, message: undefined });
  if (!layout) throw new Error('未能创建版式输出节点');
  bringIntoView([layout]);
  afterMutation();
  return { layoutId: layout.vdId, sourceCount: sources.length, softCount: furnishing.length };
}

/** What a generator makes comes beside it, and can be higher than itself. */
function heightWithResults(cameras: number, params: GeneratorParams): number {
  const results = resultsSize(cameras * batchOf(params), { width: 0, height: NODE_CARD_H });
  return Math.max(generatorSize(params).height, results.height);
}

function liveNodes(ids: readonly string[]): CanvasNode[] {
  return [...new Set(ids)].flatMap((id) => nodeById(id) ?? []);
}

function picturesAmong(ids: readonly string[]): CanvasNode[] {
  return liveNodes(ids).filter(isMediaConnectionSource);
}

/**
 * The upper left corners of nodes, to the right of what they work with: the first one beside its middle, the others below.
 * `heights` is the room that each needs, `first` the height of the node itself.
 */
function columnBeside(sources: readonly CanvasNode[], heights: readonly number[], first = NODE_CARD_H): Point[] {
  const boxes = sources.map(fastVisualNodeRect);
  const x = Math.max(...boxes.map((box) => box.x + box.width)) + ASIDE;
  const middle = boxes.reduce((sum, box) => sum + box.y + box.height / 2, 0) / boxes.length;
  const down = (count: number) => heights.slice(0, count).reduce((sum, height) => sum + height + BELOW, 0);
  const top = middle - first / 2;
  return heights.map((_, place) => ({ x, y: top + down(place) }));
}
