import type { OwnStep } from '../../canvas/editing/writing/own-step';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { pushUndoCommand } from '../../canvas/stage/history/history';
import { nodeById } from '../../canvas/stage/node-list';
import { registerWords, type WordsPlace } from '../../orders/answers-in-words';
import { bookStep } from '../books/card/book-step';
import { changeBook } from '../books/card/connected-items';
import { isLayoutNode, type LayoutNode } from '../books/card/layout-node';
import type { LayoutConfig, LayoutItem } from '../books/config/layout-config';
import { presentLayout } from '../books/plan/book';
import { inOrder, keyOf, type PageWords, wordsAmongAll } from '../books/plan/page-copy';
import { conceptIn, parseLayoutPageCopyAnswer } from './read-copy';

export const COPY_JOB = '版式文案';
export const COPY_STEP = 'book-copy';

/** The picture with which a page begins: what is written for the page belongs to it. */
type FirstPicture = Pick<LayoutItem, 'sourceNodeId' | 'src'>;

/** Where a text belongs that a model has been asked for: to a page or, without a picture, to the whole book. */
export interface CopyPlace extends WordsPlace {
  bookId: string;
  /** What is written in one go is one undo step. */
  run: string;
  picture?: FirstPicture;
  /** The page's other pictures, for when the first one has gone from the book by then. */
  others?: FirstPicture[];
  /** What the page is called so far. */
  title?: string;
}

type Copy = { concept: string } | { page: PageWords };

/** What is being written now: each further text belongs to the same undo step, until that is undone. */
let latest: { run: string; step: OwnStep<LayoutConfig> } | undefined;

/** What models write for books gets there through crashes, too. */
export function startCopywriting(): void {
  registerWords<CopyPlace, Copy>(COPY_STEP, {
    job: COPY_JOB,
    read: (words, { picture, title = '' }) =>
      picture ? { page: parseLayoutPageCopyAnswer(words, title) } : { concept: conceptIn(words) },
    owner: ({ bookId }) => bookId,
    put: putCopy,
  });
}

function putCopy(place: CopyPlace, copy: Copy, asked?: number): void {
  const { bookId, run } = place;
  const node = nodeById(bookId);
  if (!isLayoutNode(node)) return;
  const { vdLayout: before } = node;
  const after = written(node, place, copy);
  // None of the page's pictures is left.
  if (after === before) return;
  changeBook(node, after);
  if (latest?.run === run && latest.step.isDone) latest.step.add(before, after);
  else {
    latest = { run, step: bookStep(bookId, before, after) };
    pushUndoCommand(latest.step, asked);
  }
  afterMutation();
}

/** Where pictures have gone, the pages are others, and their words are not to be hidden by earlier ones. */
function written(node: LayoutNode, place: CopyPlace, copy: Copy): LayoutConfig {
  const { vdLayout: all } = node;
  const shown = presentLayout(node);
  const changed = withCopy(shown, place, copy);
  // A page whose own picture has gone can come back.
  if ('concept' in copy || changed === shown) return withCopy(all, place, copy);
  return { ...changed, items: all.items, pageCopy: wordsAmongAll(all, changed) };
}

/**
 * The book with a text in its place, and with who has written it. It stands at the page's own picture: the book can have other
 * pages by now. Where that has gone from it, all is as it was.
 */
function withCopy(before: LayoutConfig, { picture, others = [], cost }: CopyPlace, copy: Copy): LayoutConfig {
  const book = { ...before, ...(cost && { visionEngine: cost.engineId, visionModel: cost.model }) };
  if ('concept' in copy) return { ...book, concept: copy.concept };
  const keys = before.items.map(keyOf);
  const start = [picture, ...others].map((each) => (each ? keys.indexOf(keyOf(each)) : -1)).find((place) => place >= 0);
  if (start === undefined) return before;
  const kept = book.pageCopy.filter((each) => each.start !== start);
  return { ...book, pageCopy: inOrder([...kept, { start, ...copy.page }]) };
}
