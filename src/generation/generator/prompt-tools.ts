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

/** The words that generators have taken over, by their ids, and the tool that has found them. */
const taken = new Map<string, { words: string; from: string }>();

/**
 * A generator without words of its own takes over those of its tool, as these are now: they stay when the line is cut. What the
 * user has typed there is never written over, nor what another tool has found, and counts again without the tool.
 */
export function followPromptTools(): void {
  followMutations('labels', () => {
    for (const node of canvasNodes()) {
      if (!isGeneratorNode(node) || !node.vdTextOnly) continue;
      const tool = graphInputNodeForPort(node, 'prompt');
      if (!tool) continue;
      const [words, earlier] = [promptTextFromTool(tool), taken.get(node.vdId)];
      const isOwn = node.vdPrompt !== '' && node.vdPrompt !== (earlier?.from === tool.vdId ? earlier.words : words);
      if (isOwn) {
        taken.delete(node.vdId);
      } else {
        node.vdPrompt = words;
        taken.set(node.vdId, { words, from: tool.vdId });
      }
    }
  });
}
