import { editNote } from '../../canvas/kinds/note/note-editor';
import { registerAnsweringTools } from '../../canvas/kinds/note/note-kind';
import { isNote } from '../../canvas/kinds/note/note-node';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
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
  registerGeneratorInputs({ prompt: (tool) => (isAnswerNode(tool) ? tool.vdToolResult : '') });
  registerToolEditor(reverseTool.kind, (card, source) => openReversePrompt(source, card));
  registerToolEditor(chatTool.kind, (_, source) => openChat(source));
  registerAnsweringTools(openAnswer);
  startPaidAnswers();
  offerPromptSources();
}

/** Opens the tool that has written a note, for the picture that the note is about. */
function openAnswer(toolKind: string): void {
  const [selected] = selection();
  const picture = selected && !isNote(selected) ? selected : null;
  if (toolKind === chatTool.kind) openChat(picture);
  else if (toolKind === reverseTool.kind && picture) openReversePrompt(picture);
  else if (isNote(selected)) editNote(selected);
  else say('这个工作台节点类型暂不支持打开', true);
}
