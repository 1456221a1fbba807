import { changeFields } from '../../canvas/editing/history/fields';
import { typeFields } from '../../canvas/editing/history/typing';
import { addTextResultNode } from '../../canvas/kinds/note/add-note';
import { changedContent } from '../../canvas/kinds/note/note-changes';
import { resultKey } from '../../canvas/kinds/note/note-kind';
import { isNote, type NoteNode } from '../../canvas/kinds/note/note-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { type AnswerNode, isAnswerNode } from './answer-node';

export type AnsweringTool = 'reverse' | 'chat';

/** Where an answer belongs: onto a tool's card, or into a note beside the picture that it is about. */
export interface AnswerPlace {
  tool: AnsweringTool;
  /** The card, or the node with the picture. */
  nodeId: string;
  /** It is a card, for which the answer waits while it is deleted or merged. */
  isCard?: boolean;
}

const NOTE_LABELS: Record<AnsweringTool, string> = { reverse: '反推提示词', chat: '对话结果' };

/** The last answer that is there; empty without one. */
export function answerAt({ tool, nodeId }: AnswerPlace): string {
  const node = nodeById(nodeId);
  if (isAnswerNode(node)) return node.vdToolResult;
  return noteAt(tool, nodeId)?.vdText ?? '';
}

function noteAt(tool: AnsweringTool, nodeId: string): NoteNode | undefined {
  const key = resultKey(tool, nodeId);
  return canvasNodes()
    .filter(isNote)
    .find((note) => note.vdResultKey === key);
}

/** Writes what the user makes of an answer in its place, as they type: all of it is one undo step. */
export function typeAnswer({ tool, nodeId }: AnswerPlace, words: string): void {
  const node = nodeById(nodeId);
  const note = noteAt(tool, nodeId);
  if (isAnswerNode(node)) {
    // It is seen again, also where a model was asked for others in vain.
    node.vdFailedAnswer = '';
    typeFields<AnswerNode>(node, { vdToolResult: words });
  } else if (note) typeFields<NoteNode>(note, changedContent(note, { vdText: words }));
}

/** Puts an answer in its place, as one undo step. On a card, generators that are connected with it go by it from now on. */
export function putAnswer({ tool, nodeId }: AnswerPlace, answer: string, asked?: number): void {
  const node = nodeById(nodeId);
  if (!isAnswerNode(node)) {
    addTextResultNode(answer, NOTE_LABELS[tool], nodeId, tool, asked);
    return;
  }
  node.vdFailedAnswer = '';
  changeFields<AnswerNode>(node, { vdToolResult: answer }, undefined, asked);
  afterMutation();
}

/** Fails when the words of a model are not what the tool is for. */
export function checkedAnswer(tool: AnsweringTool, words: string): string {
  const answer = words.trim();
  if (tool === 'chat') return answer;
  if (/!\[[^\]]*\]\([^)]*\)|data:image\//i.test(answer)) {
    throw new Error('视觉模型返回了图片链接而不是提示词，请检查「设置 → 引擎」中的视觉模型配置');
  }
  if (!answer) throw new Error('视觉模型没有返回有效提示词');
  return answer;
}
