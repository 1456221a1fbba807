import type { OwnStep } from '../../canvas/editing/writing/own-step';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { pushUndoCommand } from '../../canvas/stage/history/history';
import { nodeById } from '../../canvas/stage/node-list';
import { registerWords, type WordsPlace } from '../../orders/answers-in-words';
import { bookStep } from '../books/card/book-step';
import { changeBook } from '../books/card/connected-items';
import { isLayoutNode } from '../books/card/layout-node';
import type { LayoutConfig, LayoutItem } from '../books/config/layout-config';
import { presentLayout } from '../books/plan/book';
import { keyOf, type PageWords, withCopyFor, wordsAmongAll } from '../books/plan/page-copy';
import { conceptIn, parseLayoutPageCopyAnswer } from './read-copy';

export const COPY_JOB = '版式文案';
export const COPY_STEP = 'book-copy';

/** One of a page's pictures: what is written for the page belongs to them. */
type PagePicture = Pick<LayoutItem, 'sourceNodeId' | 'src'>;

/** Where a text belongs that a model has been asked for: to a page or, without a picture, to the whole book. */
export interface CopyPlace extends WordsPlace {
  bookId: string;
  /** What is written in one go is one undo step. */
  run: string;
  picture?: PagePicture;
  others?: PagePicture[];
  /** What the page is called so far. */
  title?: string;
}

type Copy = { concept: string } | { page: PageWords };

/** A book as it was, and as it is with a further text. */
type BookChange = [was: LayoutConfig, is: LayoutConfig];

/** What is written in one go, by its name: each further text belongs to the same undo step, until that is undone. */
const written = new Map<string, { step: OwnStep<LayoutConfig>; texts: BookChange[] }>();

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

/** What was written in one go, text by text. */
export function textsOf(run: string): readonly BookChange[] {
  return written.get(run)?.texts ?? [];
}

function putCopy(place: CopyPlace, copy: Copy, asked?: number): void {
  const { bookId, run } = place;
  const node = nodeById(bookId);
  if (!isLayoutNode(node)) return;
  const { vdLayout: before } = node;
  const after = withCopy(before, presentLayout(node), place, copy);
  // None of the page's pictures is left.
  if (after === before) return;
  changeBook(node, after);
  const earlier = written.get(run);
  if (earlier?.step.isDone) {
    earlier.step.add(before, after);
    earlier.texts.push([before, after]);
  } else {
    const step = bookStep(bookId, before, after);
    written.set(run, { step, texts: [[before, after]] });
    pushUndoCommand(step, asked);
  }
  afterMutation();
}

/**
 * The book with a text in its place, and with who has written it. It belongs to the pictures that the model has seen: the book
 * can have other pages by now. Where all of them have gone from it, it is as it was.
 */
function withCopy(
  before: LayoutConfig,
  shown: LayoutConfig,
  { picture, others = [], cost }: CopyPlace,
  copy: Copy,
): LayoutConfig {
  const book = { ...before, ...(cost && { visionEngine: cost.engineId, visionModel: cost.model }) };
  if ('concept' in copy) return { ...book, concept: copy.concept };
  const pictures = [picture, ...others].flatMap((each) => (each ? keyOf(each) : []));
  const isThere = before.items.some((item) => pictures.includes(keyOf(item)));
  if (!isThere) return before;
  const pageCopy = withCopyFor(shown, pictures, copy.page);
  return { ...book, pageCopy: wordsAmongAll(before, { ...shown, pageCopy }) };
}
