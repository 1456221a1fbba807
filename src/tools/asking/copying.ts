import { say } from '../../canvas/stage/say';
import type { AnswerNode } from './answer-node';

/** Copies a card's answer: the last one that there was, whatever has failed since. */
export function copyInlineResult({ vdToolResult }: AnswerNode): Promise<void> {
  return copyPrompt(vdToolResult, '复制失败，请双击节点打开编辑器后复制');
}

/** `refused` is said when the clipboard takes nothing. */
export async function copyPrompt(words: string, refused: string): Promise<void> {
  const prompt = words.trim();
  if (!prompt) {
    say('还没有可复制的提示词', true);
    return;
  }
  try {
    await navigator.clipboard.writeText(prompt);
    say('提示词已复制');
  } catch {
    say(refused, true);
  }
}
