import { startAnswersInWords } from './answers-in-words';
import { startHistoryList } from './log/history-list';
import { followOrders } from './orders';
import { startPendingVisuals } from './pending/pending-visuals';
import { startRecovery } from './retrying/recovery';
import { startErrorCards } from './retrying/start-error-cards';
import { startUndoneList } from './undone/undone-list';

/** Brings all that engines make for the user into its project, and keeps what has been paid for. */
export function startOrders(): void {
  startErrorCards();
  followOrders();
  startAnswersInWords();
  startRecovery();
  startPendingVisuals();
  startHistoryList();
  startUndoneList();
}
