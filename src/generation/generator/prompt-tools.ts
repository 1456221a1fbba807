import { graphInputNodeForPort } from '../../canvas/graph/connected';
import { followMutations } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes } from '../../canvas/stage/node-list';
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

/** The generators that go by the words of a tool have them, also after an undo: they stay when the line is cut. */
export function followPromptTools(): void {
  followMutations('labels', () => {
    for (const node of canvasNodes()) {
      const isWorded = isGeneratorNode(node) && node.vdTextOnly;
      const words = isWorded && promptTextFromTool(graphInputNodeForPort(node, 'prompt'));
      if (words) node.vdPrompt = words;
    }
  });
}
