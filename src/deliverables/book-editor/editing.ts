import { changeFields } from '../../canvas/editing/history/fields';
import { followMutations } from '../../canvas/stage/after-mutation';
import { nodeNow } from '../../canvas/stage/node-list';
import { cancelNodeWork, followNodeWork, workOn } from '../../canvas/stage/node-work/node-work';
import { say } from '../../canvas/stage/say';
import { clamp } from '../../contract/numbers';
import { asRecord, isRecord } from '../../contract/plain';
import type { VisionTarget } from '../../providers/vision';
import { bookName, showPage } from '../books/card/layout-card';
import type { LayoutNode } from '../books/card/layout-node';
import { type LayoutConfig, type LayoutItem, storedLayoutConfig } from '../books/config/layout-config';
import { type Book, presentLayout, takeBook } from '../books/plan/book';
import { type PageWords, setLayoutPageCopy, withItems } from '../books/plan/page-copy';
import { type LayoutPage, layoutMediaPages, layoutPagePlan } from '../books/plan/page-plan';
import { generateLayoutBookCopy, isWritingCopy } from '../copywriting/write-book';
import { type FirstPicture, followWrittenCopy, isSamePicture, withCopy, writtenFor } from '../copywriting/written';
import { softVisionTarget } from '../furnishing/vision-choices';

type Tone = 'hint' | 'done' | 'failed';

/** A book as it is being edited: a copy, which the node gets in the end. */
export interface BookEditing {
  readonly layout: LayoutConfig;
  readonly book: Book;
  readonly plan: readonly LayoutPage[];
  /** The page in view, from 0. */
  readonly page: number;
  readonly told: { words: string; tone: Tone };
  /** Who writes the texts; null when nobody can. */
  readonly target: VisionTarget | null;
  /** A model is writing: order and texts stay as they are until it has ended. */
  readonly isWriting: boolean;
  change(fields: Partial<LayoutConfig>): void;
  changeWords(words: PageWords): void;
  /** Gives a picture another place in the book, or takes it out. */
  move(item: LayoutItem, by: -1 | 1): void;
  remove(item: LayoutItem): void;
  turn(by: number): void;
  /** Has all texts written, or ends that. */
  write(): Promise<void>;
}

/** What is kept of an editor until its node has it. */
interface Draft {
  layout: LayoutConfig;
  /** The texts that a model was still to write: they reach the node by themselves. Null stands for what the book is about. */
  awaited: (FirstPicture | null)[];
}

/** `draw` is called whenever there is something else to see, `changed` after each change of the book. */
export function editBook(node: LayoutNode, { draw, changed }: { draw(): void; changed(): void }) {
  const { vdId: nodeId } = node;
  const live = () => nodeNow(node);
  let layout = presentLayout(node);
  let awaited: Draft['awaited'] = [];
  let page = node.vdLayoutDesiredPage;
  let told: BookEditing['told'] = { words: '', tone: 'hint' };
  let isOpen = true;
  /** What is drawn, until the book changes. */
  let taken: { book: Book; plan: LayoutPage[] } | undefined;

  const look = () => {
    const book = taken?.book ?? takeBook(live(), layout);
    taken ??= { book, plan: layoutPagePlan(book.layout, book.softs) };
    return taken;
  };
  const take = (next: LayoutConfig) => {
    layout = next;
    taken = undefined;
    changed();
    draw();
  };
  const tell = (words: string, tone: Tone) => {
    told = { words, tone };
    if (isOpen) draw();
    // A model writes on when its editor is closed.
    else say(`「${layout.title.trim() || bookName(layout.designMode)}」${words}`, tone === 'failed');
  };

  const editing: BookEditing = {
    get layout() {
      return layout;
    },
    get book() {
      return look().book;
    },
    get plan() {
      return look().plan;
    },
    get page() {
      return clamp(page, 0, look().plan.length - 1);
    },
    get told(): BookEditing['told'] {
      const words = isWritingCopy(live()) && workOn(live())?.words;
      return words ? { words, tone: 'hint' } : told;
    },
    get target() {
      const { visionEngine: engineId, visionModel: model } = layout;
      return softVisionTarget({ engineId, model });
    },
    get isWriting() {
      return isWritingCopy(live());
    },
    change: (fields) => take({ ...layout, ...fields }),
    changeWords(words) {
      const next = { ...layout };
      const shown = editing.plan[editing.page];
      if (shown) setLayoutPageCopy(next, shown, words);
      take(next);
    },
    move(item, by) {
      const from = layout.items.indexOf(item);
      const to = from + by;
      if (from < 0 || to < 0 || to >= layout.items.length) return;
      take(withItems(layout, layout.items.toSpliced(from, 1).toSpliced(to, 0, item)));
    },
    remove(item) {
      const left = layout.items.filter((other) => other !== item);
      const { sourceNodeId } = item;
      // Where its generator is connected, that would bring it again.
      const dropped = sourceNodeId ? [...(layout.dropped ?? []), sourceNodeId] : layout.dropped;
      take({ ...withItems(layout, left), dropped });
    },
    turn(by) {
      page = clamp(editing.page + by, 0, editing.plan.length - 1);
      showPage(live(), page);
      draw();
    },
    async write() {
      if (editing.isWriting) {
        cancelNodeWork(nodeId);
        return;
      }
      const { target } = editing;
      if (!target) {
        tell('没有可用的视觉模型，请先完成引擎设置。', 'failed');
        return;
      }
      const pages = layoutMediaPages(layout).flatMap(({ items: [first] }) => first ?? []);
      awaited = [null, ...pages.map(({ sourceNodeId, src }) => ({ sourceNodeId, src }))];
      take(layout);
      const { ending, failed, message } = await generateLayoutBookCopy(live(), target, { layout });
      awaited = [];
      tell(message, ending === 'made' && !failed ? 'done' : 'failed');
    },
  };

  const unfollowCopy = followWrittenCopy((place, copy) => {
    if (place.bookId !== nodeId) return;
    awaited = awaited.filter((each) => !isAwaited(each, place.picture));
    take(withCopy(layout, place, copy));
  });
  const unfollowWork = followNodeWork((work) => work.nodeId === nodeId && draw());
  // Furnishing can be found, and pictures made, while the book is being edited.
  const unfollowCanvas = followMutations('overlays', () => {
    taken = undefined;
    draw();
  });

  return {
    editing,
    content: (): Draft => ({ layout, awaited }),
    held: (): Draft => ({ layout: presentLayout(live()), awaited }),
    resume(content: unknown) {
      const left = asRecord(content);
      const now = live().vdLayout;
      const pictures = Array.isArray(left.awaited) ? left.awaited : [];
      let resumed = storedLayoutConfig(left.layout);
      for (const each of pictures) {
        const picture = isRecord(each)
          ? { sourceNodeId: textOr(each.sourceNodeId), src: textOr(each.src) ?? '' }
          : undefined;
        const copy = writtenFor(now, picture);
        if (copy) resumed = withCopy(resumed, { picture }, copy);
      }
      take(resumed);
    },
    save() {
      const message = '版式输出已更新';
      if (JSON.stringify(layout) === JSON.stringify(presentLayout(live()))) say(message);
      else changeFields<LayoutNode>(live(), { vdLayout: layout }, message);
      showPage(live(), editing.page);
    },
    end() {
      isOpen = false;
      unfollowCopy();
      unfollowWork();
      unfollowCanvas();
    },
  };
}

function isAwaited(each: FirstPicture | null, picture: FirstPicture | undefined): boolean {
  return each && picture ? isSamePicture(each, picture) : !each && !picture;
}

function textOr(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}
