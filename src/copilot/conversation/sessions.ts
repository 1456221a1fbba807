import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { followersOf } from '../../contract/followers';
import { clonePlain } from '../../contract/plain';
import { numberedPictures } from '../context/image-context';
import type { Plan, PlanWork } from '../plans/plan';
import { type ConversationMessage, type CopilotConversation, storeConversation } from './stored-conversations';

const UNTITLED = '新对话';
const LONGEST_TITLE = 28;

/** What is seen in a conversation, from top to bottom. */
export type ThreadEntry =
  | ({ kind: 'message' } & Pick<ConversationMessage, 'role' | 'text'>)
  /** Something is on its way; it is not stored. */
  | { kind: 'progress'; text: string }
  | { kind: 'plan'; work: PlanWork }
  /** A plan that would have been shown, did the user not only want to talk. It can be shown once. */
  | { kind: 'offer'; text: string; plan: Plan; request: string; isTaken: boolean };

/** What is said and done in the assistant for one project. Other projects know nothing of it. */
export interface Session {
  readonly scope: ProjectScope;
  conversation: CopilotConversation;
  thread: ThreadEntry[];
  /** A plan is being put on the canvas, or carried out. */
  isBusy: boolean;
  /** What `好的` or `继续` would be said to now. */
  last: LastSaid;
  /** The last order, while it lacks something that the user was asked for; empty otherwise. */
  unanswered: string;
}

/**
 * What was said last to the user: a plan was shown, or how one goes on that is `held`, a model has answered, or could not
 * (`trouble`), or there were only words.
 */
type LastSaid = 'plan' | 'held' | 'answer' | 'trouble' | 'words';

const sessions = new Map<ProjectScope, Session>();
const followers = followersOf('the conversations');

/** `run` is called whenever something in a conversation has changed. */
export const followSessions = followers.follow;
export const tellOfConversation = followers.tell;

/** That of the open project; null without one. */
export function currentSession(): Session | null {
  const scope = projectScope();
  if (!scope) return null;
  const session = sessions.get(scope) ?? {
    scope,
    conversation: newConversation(scope),
    thread: [],
    isBusy: false,
    last: 'words' as const,
    unanswered: '',
  };
  sessions.set(scope, session);
  return session;
}

/** Adds something that is seen, and is not stored. */
export function showEntry(session: Session, entry: ThreadEntry): void {
  session.thread = [...session.thread, entry];
  if (entry.kind !== 'message' || entry.role === 'assistant') session.last = entry.kind === 'plan' ? 'plan' : 'words';
  followers.tell();
}

/** Says how something gets on that is still to come; `end` takes it away. */
export function showProgress(session: Session, text: string) {
  const entry = { kind: 'progress' as const, text };
  showEntry(session, entry);
  return {
    say(words: string) {
      entry.text = words;
      followers.tell();
    },
    end() {
      session.thread = session.thread.filter((each) => each !== entry);
      followers.tell();
    },
  };
}

/** Says something in a conversation. It comes there, whatever is open by now. */
export function appendMessage(
  session: Session,
  role: ConversationMessage['role'],
  text: string,
  to = session.conversation,
) {
  if (!text) return;
  const isOpen = isShown(session, to);
  record(isOpen ? session.conversation : to, role, text);
  if (isOpen) showEntry(session, { kind: 'message', role, text });
}

/** Puts a model's answer below its question, once: it also comes by itself after a crash. */
export function putAnswer(session: Session, text: string, to: CopilotConversation, askedAt: number): void {
  const { messages } = isShown(session, to) ? session.conversation : to;
  const isThere = messages.some(
    (message) => message.role === 'assistant' && message.at >= askedAt && message.text === text,
  );
  if (!isThere) appendMessage(session, 'assistant', text, to);
}

/** Whether a conversation is the one that is open: still, or again as it was stored. */
export function isShown({ conversation }: Session, { id }: CopilotConversation): boolean {
  return conversation.id === id;
}

/** Keeps a message that is seen in another way, such as a plan. */
export function record(conversation: CopilotConversation, role: ConversationMessage['role'], text: string): void {
  const at = Date.now();
  const pictures = role === 'user' ? numberedPictures().join('、') : '';
  conversation.messages.push({ role, text, at, ...(pictures && { pictures }) });
  conversation.updatedAt = at;
  if (role === 'user' && conversation.title === UNTITLED) {
    conversation.title = text.trim().replace(/\s+/g, ' ').slice(0, LONGEST_TITLE);
  }
  storeConversation(conversation);
}

export function startNewConversation(session: Session): void {
  session.conversation = newConversation(session.scope);
  session.thread = [];
  session.last = 'words';
  session.unanswered = '';
  followers.tell();
}

/** Goes on with a stored conversation. Its plans come back as what was said of them. */
export function loadConversation(session: Session, stored: CopilotConversation): void {
  if (isShown(session, stored)) return;
  session.conversation = clonePlain(stored);
  session.last = 'words';
  session.unanswered = '';
  session.thread = stored.messages.map(({ role, text }) => ({ kind: 'message', role, text }));
  followers.tell();
}

function newConversation({ project }: ProjectScope): CopilotConversation {
  const now = Date.now();
  return {
    id: `conv-${now.toString(36)}`,
    startedAt: now,
    updatedAt: now,
    title: UNTITLED,
    projectPath: project.path,
    projectId: project.id,
    messages: [],
  };
}
