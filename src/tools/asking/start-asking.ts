/*
 * Registers the two asking tools with the parts of the program that use them: generators, tool
 * editors, notes, the store of paid answers and the menus. Cards and notes lead to the same two
 * dialogs, but a reverse card holds its own answer, while a reverse note leaves it to the
 * picture's node.
 */
import { editNote } from '../../canvas/kinds/note/note-editor';
import { registerAnsweringTools } from '../../canvas/kinds/note/note-kind';
import type { NoteNode } from '../../canvas/kinds/note/note-node';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { registerGeneratorInputs } from '../../generation/inputs';
import { registerTool, registerToolEditor } from '../tools';
import { isAnswerNode } from './answer-node';
import { chatTool, reverseTool } from './answer-tools';
import { openChat } from './chat-dialog';
import { startPaidAnswers } from './paid-answers';
import { offerPromptSources } from './prompt-sources';
import { openReversePrompt } from './reverse-dialog';

/** Lets the user ask about pictures, and have them put into words that generators go by. */
export function startAsking(): void {
  registerTool(reverseTool);
  registerTool(chatTool);
  // A failed question is kept apart in `vdFailedAnswer`, so generators go on with the last good
  // answer and never take an error text for a prompt.
  registerGeneratorInputs({ prompt: (tool) => (isAnswerNode(tool) ? tool.vdToolResult : '') });
  // The card goes in as `holder`, so what is typed or answered in the dialog is stored under the
  // card's id and not under the picture's.
  registerToolEditor(reverseTool.kind, (card, source) => openReversePrompt(source, card));
  registerToolEditor(chatTool.kind, (card, source) => openChat(source, isAnswerNode(card) ? card.vdToolResult : ''));
  registerAnsweringTools(openAnswer);
  startPaidAnswers();
  offerPromptSources();
}

/** Opens the tool that has written a note, for the picture that the note is about. */
function openAnswer(note: NoteNode): void {
  const { vdToolKind: toolKind, vdSourceId, vdText } = note;
  // A chat opens even when its picture is gone, with null and the note's text. A reverse note
  // needs the picture to ask again, so without it the plain note editor opens. The message at the
  // end is left for other kinds whose picture is still there.
  const picture = nodeById(vdSourceId) ?? null;
  if (toolKind === chatTool.kind) openChat(picture, vdText);
  else if (toolKind === reverseTool.kind && picture) openReversePrompt(picture);
  else if (!picture) editNote(note);
  else say('这个工作台节点类型暂不支持打开', true);
}
