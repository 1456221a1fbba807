import type { ProjectScope } from '../../canvas/stage/project-scope';
import { followersOf } from '../../contract/followers';
import { askAndLog } from '../../orders/log/logged-words';
import { chat } from '../../providers/requests/chat';
import { lasting } from '../../shell/lasting-work';
import { ASKING_JOB, askAbout } from './paid-answers';
import { type ChatMessage, type TalkedAbout, userMessage, whyUnanswered } from './vision-question';

const ASSISTANT = '你是岚筑 VIRDA Studio 的室内设计助理。回答简洁、具体，优先给可直接执行的改图或建模建议。';

/** A question of the user's, and what has come of it: neither while the model thinks. */
export interface ChatTurn {
  /** Empty for an answer of which nothing else is known. */
  question: string;
  /** The picture that went with it. */
  picture?: { key: string; url: string };
  answer?: string;
  failure?: string;
}

interface Talker {
  engineId: string;
  model: string;
}

const followers = followersOf('the conversations');

/** `run` is called whenever a question has been asked, or answered. */
export const followConversations = followers.follow;

/** What has been said about each project, as long as the window is open. */
const conversations = new WeakMap<ProjectScope, ChatTurn[]>();

export function conversationOf(scope: ProjectScope): ChatTurn[] {
  const known = conversations.get(scope) ?? [];
  conversations.set(scope, known);
  return known;
}

/** What was asked elsewhere is a part of the conversation from now on. */
export function addTurn(scope: ProjectScope, turn: ChatTurn): void {
  conversationOf(scope).push(turn);
  followers.tell();
}

/** Asks the next question, with the picture that it is about unless it is what was last talked about. Ends when the turn has ended. */
export async function askNext(
  scope: ProjectScope,
  question: string,
  { engineId, model }: Talker,
  about: TalkedAbout | null,
): Promise<void> {
  const turns = conversationOf(scope);
  const before = turns.filter(({ answer }) => answer !== undefined);
  const turn: ChatTurn = { question };
  addTurn(scope, turn);
  const ask = async (delivery: string) => {
    const last = before.findLast(({ picture }) => picture)?.picture;
    if (about && last?.key !== about.key) turn.picture = { key: about.key, url: await about.read() };
    return chat(engineId, { model, messages: messagesFor(before, turn), delivery });
  };
  const answering = about
    ? askAbout(scope, { tool: 'chat', nodeId: about.nodeId }, { engineId, model }, ask)
    : askAndLog({ engineId, model, what: ASKING_JOB }, ask);
  try {
    turn.answer = await lasting({ scope, running: 1, job: ASKING_JOB }, answering);
  } catch (failure) {
    turn.failure = whyUnanswered(failure);
  }
  followers.tell();
}

function messagesFor(before: readonly ChatTurn[], { question, picture }: ChatTurn): ChatMessage[] {
  const said = before.flatMap(({ question, picture, answer = '' }): ChatMessage[] => [
    userMessage(question || '请谈谈这张图片。', picture?.url),
    { role: 'assistant', content: answer },
  ]);
  return [{ role: 'system', content: ASSISTANT }, ...said, userMessage(question, picture?.url)];
}
