import { afterMutation } from '../../canvas/stage/after-mutation';
import { type HistoryCommand, isNewestChange, pushUndoCommand } from '../../canvas/stage/history/history';
import { nodeById } from '../../canvas/stage/node-list';
import { followersOf } from '../../contract/followers';
import { registerWords, type WordsPlace } from '../../orders/answers-in-words';
import { changeBook } from '../books/card/connected-items';
import { isLayoutNode, type LayoutNode } from '../books/card/layout-node';
import type { LayoutConfig, LayoutItem } from '../books/config/layout-config';
import { presentLayout } from '../books/plan/book';
import { type PageWords, setLayoutPageCopy, wordsAmongAll } from '../books/plan/page-copy';
import { layoutMediaPages } from '../books/plan/page-plan';
import { conceptIn, parseLayoutPageCopyAnswer } from './answers';

export const COPY_JOB = '版式文案';
export const COPY_STEP = 'book-copy';

/** The picture with which a page begins: what is written for the page belongs to it. */
export type FirstPicture = Pick<LayoutItem, 'sourceNodeId' | 'src'>;

/** Where a text belongs that a model has been asked for: to a page or, without a picture, to the whole book. */
export interface CopyPlace extends WordsPlace {
  bookId: string;
  /** What is written in one go is one undo step. */
  run: string;
  picture?: FirstPicture;
  /** What the page is called so far. */
  title?: string;
}

type Copy = { concept: string } | { page: PageWords };

/** What a book says, beside its pictures, and who has written it last. */
type Words = Pick<LayoutConfig, 'concept' | 'pageCopy' | 'visionEngine' | 'visionModel'>;

interface WritingStep extends HistoryCommand {
  run: string;
  after: Words;
}

let latest: WritingStep | undefined;

const followers = followersOf<[place: CopyPlace, copy: Copy]>('the copy of books');

/** `run` is told of each text that a book's node has got: an editor has a copy of the book. */
export const followWrittenCopy = followers.follow;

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

/** The book with a text in its place, and with who has written it; as it was where the page's first picture has gone. */
export function withCopy(
  before: LayoutConfig,
  { picture, cost }: Pick<CopyPlace, 'picture' | 'cost'>,
  copy: Copy,
): LayoutConfig {
  const book = { ...before, ...(cost && { visionEngine: cost.engineId, visionModel: cost.model }) };
  if ('concept' in copy) return { ...book, concept: copy.concept };
  const start = book.items.findIndex((item) => picture && isSamePicture(item, picture));
  if (start < 0) return before;
  const page = layoutMediaPages(book).find((each) => each.start === start);
  const others = book.pageCopy.filter((each) => each.start !== start);
  const changed = { ...book, pageCopy: page ? book.pageCopy : [...others, { start, ...copy.page }] };
  if (page) setLayoutPageCopy(changed, page, copy.page);
  return changed;
}

/** What a book says in the place of such a text; undefined when nobody has written anything there. */
export function writtenFor({ items, concept, pageCopy }: LayoutConfig, picture?: FirstPicture): Copy | undefined {
  if (!picture) return concept.trim() ? { concept } : undefined;
  const place = items.findIndex((item) => isSamePicture(item, picture));
  const page = pageCopy.find(({ start }) => start === place);
  return page && { page };
}

export function isSamePicture(one: FirstPicture, other: FirstPicture): boolean {
  return one.sourceNodeId === other.sourceNodeId && (!!one.sourceNodeId || one.src === other.src);
}

function putCopy(place: CopyPlace, copy: Copy): void {
  const { bookId, run } = place;
  const node = nodeById(bookId);
  if (!isLayoutNode(node)) return;
  const before = wordsOf(node.vdLayout);
  const after = wordsOf(written(node, place, copy));
  write(bookId, after);
  if (latest?.run === run && isNewestChange(latest)) latest.after = after;
  else {
    const step = { run, after, undo: () => write(bookId, before), redo: () => write(bookId, step.after) };
    latest = step;
    pushUndoCommand(step);
  }
  afterMutation();
  followers.tell(place, copy);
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

function write(bookId: string, words: Words): void {
  const node = nodeById(bookId);
  if (isLayoutNode(node)) changeBook(node, { ...node.vdLayout, ...words });
}

function wordsOf({ concept, pageCopy, visionEngine, visionModel }: LayoutConfig): Words {
  return { concept, pageCopy, visionEngine, visionModel };
}
