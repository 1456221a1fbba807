import { graphInputNodeForPort, graphInputNodesForPort } from '../../canvas/graph/connected';
import { isGroupNode } from '../../canvas/kinds/groups/group-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { StepWishes } from '../../canvas/stage/node-steps';
import { awaitedInput } from '../cameras';
import { promptTextFromTool } from '../connected';
import { effectiveGeneratorParams } from '../generator/effective-params';
import { type GeneratorNode, isGeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_VISUAL, normalizeDesignMode } from '../recipes/design-modes';
import { structureInputs } from './run-inputs';

/**
 * What a generator lacks, so that it could make nothing; empty when it has all. What is carried out `along` with it, or comes
 * back from a merged card, is there by its turn.
 */
export function missingInput(node: GeneratorNode, { along }: StepWishes = {}): string {
  const isComing = (source: CanvasNode | undefined) =>
    !!source && (isGroupNode(source) || (!!along?.has(source.vdId) && !lacksAnything(source, { along })));
  if (node.vdTextOnly) {
    const tool = graphInputNodeForPort(node, 'prompt');
    return wordsOf(node) || isComing(tool) ? '' : '请先在节点面板填写提示词';
  }
  const awaited = awaitedInput(node, isComing);
  if (awaited) return awaited;
  const { designMode, visualPrompt } = effectiveGeneratorParams(node);
  const mode = normalizeDesignMode(designMode);
  const connected = graphInputNodesForPort(node, 'structure');
  if (mode === DESIGN_MODE_VISUAL) {
    return connected.length || visualPrompt?.trim() ? '' : '视觉平面模式至少需要主体参考图或视觉要求';
  }
  return connected.some(isComing) || structureInputs(node, mode).nodes.length ? '' : '生成节点左侧还没有连接图片';
}

/** What pictures are made from that are made from words alone: those of a connected tool, or the generator's own. */
export function wordsOf(node: GeneratorNode): string {
  return promptTextFromTool(graphInputNodeForPort(node, 'prompt')) || node.vdPrompt.trim();
}

function lacksAnything(source: CanvasNode, wishes: StepWishes): boolean {
  return isGeneratorNode(source) && missingInput(source, wishes) !== '';
}
