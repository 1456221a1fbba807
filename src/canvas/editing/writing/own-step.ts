import type { HistoryCommand } from '../../stage/history/history';
import { type Merge, merged } from './merged';

/** An undo step that takes back one change alone: what others have made of the same thing since then stays. */
export interface OwnStep<Content> extends HistoryCommand {
  /** It has not been undone. */
  isDone: boolean;
  /** Has a further change, from what was to what is, belong to it. */
  add(was: Content, is: Content): void;
}

/** `write` changes what is there now. */
export function ownStep<Content>(
  before: Content,
  after: Content,
  write: (change: (now: Content) => Content) => void,
  merge: Merge<Content> = merged,
): OwnStep<Content> {
  let end = after;
  const step: OwnStep<Content> = {
    isDone: true,
    add(was, is) {
      end = merge(was, end, is);
    },
    undo() {
      step.isDone = false;
      write((now) => merge(end, now, before));
    },
    redo() {
      step.isDone = true;
      write((now) => merge(before, now, end));
    },
  };
  return step;
}
