/*
 * Lists the stored conversations of the open project in a popup and begins new ones. Picking an
 * entry or starting anew replaces what the current session shows, so both refuse with the same
 * message while that session is busy.
 */
import { say } from '../../canvas/stage/say';
import { clearPictures, followNewSelection } from '../context/image-context';
import { currentSession, loadConversation, startNewConversation } from '../conversation/sessions';
import { conversationsOf } from '../conversation/stored-conversations';
import { togglePopup } from './popup';

export const WAIT_FOR_RUN = '请先等待当前群组结束或停止运行';

const TIME = new Intl.DateTimeFormat('zh-CN', {
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hour12: false,
});

/** Lists what was said about the open project before. */
export function toggleHistory({ currentTarget }: MouseEvent): void {
  const project = currentSession()?.scope.project;
  togglePopup(currentTarget as HTMLElement, {
    id: 'copilot-history-list',
    label: '历史对话',
    side: 'below',
    empty: '还没有历史对话',
    entries: conversationsOf(project).map((conversation) => {
      const { title, updatedAt, messages } = conversation;
      // An empty title falls back too, which `??` would let through.
      return {
        label: title || '新对话',
        detail: `${TIME.format(updatedAt)} · ${messages.length} 条`,
        run() {
          // Asked for again at the click: a run can have begun while the list stood open.
          const session = currentSession();
          if (session?.isBusy) say(WAIT_FOR_RUN, true);
          else if (session) loadConversation(session, conversation);
        },
      };
    }),
  });
}

export function beginAnew(): void {
  const session = currentSession();
  if (!session) return;
  if (session.isBusy) {
    say(WAIT_FOR_RUN, true);
    return;
  }
  startNewConversation(session);
  clearPictures();
  followNewSelection();
}
