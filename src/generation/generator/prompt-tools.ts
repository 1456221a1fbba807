import { graphStore } from '../../canvas/graph/open-graph';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import type { Point } from '../../canvas/stage/view/view';
import { promptTextFromTool } from '../connected';
import { createTextToImageNode } from './create-generator';
import { type GeneratorNode, isGeneratorNode } from './generator-node';

/** What a tool shows in the place of its words while it has none. */
const NO_WORDS = /^(处理中|请求失败)/;

/** Makes a generator that goes by the words of a tool, now and whenever that finds others. */
export function createTextToImageFromPrompt(tool: CanvasNode, at: Point): GeneratorNode | null {
  if (tool.vdType !== 'tool') return null;
  const prompt = promptTextFromTool(tool);
  if (!prompt || NO_WORDS.test(prompt)) {
    say('先点「分析图片」生成提示词，再连接到文生图', true);
    return null;
  }
  return createTextToImageNode(at, { prompt, tool });
}

/** A tool has found other words: the generators that go by them take them over. */
export function syncPromptConsumerNodes(tool: CanvasNode): void {
  const prompt = promptTextFromTool(tool);
  if (tool.vdType !== 'tool' || !prompt) return;
  const { edges, outgoing } = graphStore();
  for (const id of outgoing.get(tool.vdId) ?? []) {
    const edge = edges.get(id);
    const consumer = edge?.port === 'prompt' ? nodeById(edge.to) : undefined;
    if (isGeneratorNode(consumer) && consumer.vdTextOnly) consumer.vdPrompt = prompt;
  }
  afterMutation();
}
