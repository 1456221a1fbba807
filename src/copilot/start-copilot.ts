import { guarded } from '../shell/guarded';
import { startReplies } from './chat/chat-reply';
import { restoreConversations } from './conversation/stored-conversations';
import { startLauncher } from './launcher/launcher';
import { startPanel } from './panel/panel';
import { publishCopilot } from './window-objects';

/** Lets the user say in a sentence what is to be done on the canvas. */
export function startCopilot(): void {
  publishCopilot();
  startReplies();
  startPanel(startLauncher);
  void guarded(restoreConversations);
}
