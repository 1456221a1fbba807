import type { ProjectScope } from '../../canvas/stage/project-scope';
import { asText, parseJSON, recordsIn } from '../../contract/plain';
import type { ProjectRecord } from '../../contract/projects';
import { request, tell } from '../../desktop/seam';
import { afterMove } from '../../orders/ordered-for';

const KEY = 'vd_copilot_conversations_v1';
const MOST = 30;

export interface ConversationMessage {
  role: 'user' | 'assistant';
  text: string;
  /** In milliseconds since 1970. */
  at: number;
  /** Which pictures had which numbers when the user said it. */
  pictures?: string;
}

export interface CopilotConversation {
  id: string;
  startedAt: number;
  updatedAt: number;
  title: string;
  /** The folder of the project that it is about; empty when there was none. */
  projectPath: string;
  /** That project's id: another one can have come into the folder. Earlier versions have not noted it. */
  projectId?: string;
  messages: ConversationMessage[];
}

/** The stored conversations that belong to a project, the newest first; without one, all of them. */
export function conversationsOf(project: ProjectRecord | undefined): CopilotConversation[] {
  const isAbout = ({ path, id }: ProjectRecord, { projectPath, projectId = id }: CopilotConversation) =>
    !projectPath || (projectPath === path && projectId === id);
  return stored()
    .map(readConversation)
    .filter((conversation) => !project || isAbout(project, conversation));
}

/** They come along with a project that lies in another folder now. */
export async function bringConversationsAlong(scope: ProjectScope): Promise<void> {
  const conversations = await afterMove(stored, scope);
  if (conversations) write(conversations);
}

/** Puts a conversation before all others. Where the disk takes no more, the oldest make room, and it goes on unstored. */
export function storeConversation(conversation: CopilotConversation): void {
  if (!conversation.messages.length) return;
  write([conversation, ...stored().filter(({ id }) => id !== conversation.id)]);
}

/** Brings back what a crash has taken from the page's storage. */
export async function restoreConversations(): Promise<void> {
  const kept = recordsIn(parseJSON(await request('conversations:kept')));
  if (!kept.length) return;
  const all = new Map<unknown, object>();
  const byAge = [...stored(), ...kept].map(readConversation).sort((one, other) => one.updatedAt - other.updatedAt);
  // The later state of each has all that was said, and stands before the others.
  for (const conversation of byAge) {
    all.delete(conversation.id);
    all.set(conversation.id, conversation);
  }
  write([...all.values()].reverse());
}

/** The page's own storage reaches the disk up to minutes later: the main process keeps the conversations as well. */
function write(conversations: readonly object[]): void {
  tell('conversations:keep', JSON.stringify(conversations.slice(0, MOST)));
  for (let most = MOST; most > 0; most -= 1) {
    try {
      localStorage.setItem(KEY, JSON.stringify(conversations.slice(0, most)));
      return;
    } catch (failure) {
      if (most === 1) console.warn('[copilot] the conversation is not stored', failure);
    }
  }
}

function stored(): Record<string, unknown>[] {
  return recordsIn(parseJSON(localStorage.getItem(KEY)));
}

function readConversation(record: Record<string, unknown>): CopilotConversation {
  const { id, startedAt, updatedAt, title, projectPath, messages } = record;
  const began = Number(startedAt) || 0;
  return {
    ...record,
    id: String(id ?? ''),
    startedAt: began,
    updatedAt: Number(updatedAt) || began,
    title: asText(title),
    projectPath: asText(projectPath),
    messages: recordsIn(messages).flatMap(({ role, text, at, pictures }) =>
      typeof text === 'string'
        ? {
            role: role === 'user' ? 'user' : 'assistant',
            text,
            at: Number(at) || 0,
            ...(typeof pictures === 'string' && { pictures }),
          }
        : [],
    ),
  };
}
