import { isSame } from '../../canvas/editing/writing/merged';
import { type OwnStep, ownStep } from '../../canvas/editing/writing/own-step';
import { afterMutation, followMutations } from '../../canvas/stage/after-mutation';
import { nodeNow } from '../../canvas/stage/node-list';
import { beginOrCancel, followNodeWork, workOn } from '../../canvas/stage/node-work/node-work';
import { say } from '../../canvas/stage/say';
import { clamp } from '../../contract/numbers';
import { asRecord } from '../../contract/plain';
import type { VisionTarget } from '../../providers/vision';
import type { Command } from '../../shell/keys/commands';
import { isEditableActiveElement } from '../../shell/keys/focus';
import { rewriteBook } from '../books/card/book-step';
import { bookName, showPage } from '../books/card/layout-card';
import type { LayoutNode } from '../books/card/layout-node';
import { withCurrentItems } from '../books/config/items';
import { type LayoutConfig, type LayoutItem, storedLayoutConfig } from '../books/config/layout-config';
import { type Book, presentLayout, takeBook } from '../books/plan/book';
import { mergedBook } from '../books/plan/merged-book';
import {
  type PageWords,
  seenWith,
  setLayoutPageCopy,
  withItems,
  withKnownWords,
  wordsAmongAll,
} from '../books/plan/page-copy';
import { type LayoutPage, layoutPagePlan } from '../books/plan/page-plan';
import { generateLayoutBookCopy, isWritingCopy } from '../copywriting/write-book';
import { textsOf } from '../copywriting/written';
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
  changeWords(page: LayoutPage, words: PageWords): void;
  /** Gives a picture another place in the book, or takes it out. */
  move(item: LayoutItem, by: -1 | 1): void;
  remove(item: LayoutItem): void;
  turn(by: number): void;
  /** Has all texts written, or ends that. */
  write(): Promise<void>;
}

/** So many texts are for the whole book. */
const OF_WHOLE = 4;

function textsIn({ title, subtitle, studio, concept, pageCopy }: LayoutConfig): string[] {
  return [title, subtitle, studio, concept, ...pageCopy.map((copy) => `${copy.title} ${copy.body}`).toSorted()];
}

/** `draw` is called whenever there is something else to see, `changed` after each change of the book. */
export function editBook(node: LayoutNode, { draw, changed }: { draw(): void; changed(): void }) {
  const { vdId: nodeId } = node;
  const live = () => nodeNow(node);
  let layout = presentLayout(node);
  let page = node.vdLayoutDesiredPage;
  let told: BookEditing['told'] = { words: '', tone: 'hint' };
  let isOpen = true;
  /** What Ctrl+Z takes back here, one by one: pictures that were moved or taken out, and what a model has written. */
  let steps: OwnStep<LayoutConfig>[] = [];
  /** Those of pictures, each with what the book said then. */
  const arranged = new Map<OwnStep<LayoutConfig>, readonly string[]>();
  /** Since then, the user has typed: in a field, Ctrl+Z takes that back. */
  let isTyping = false;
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
  /** Takes back what was typed last, if that is newer than what the book `said`. Answers whether it was. */
  const takeBackTyped = (said: readonly string[]) => {
    const before = layout;
    const texts = textsIn(before);
    if (isSame(said, texts)) return false;
    document.execCommand('undo');
    const now = textsIn(layout);
    // In fields that have gone, the browser finds nothing, and goes on to what was typed earlier in those of the whole book.
    const isOlder = texts.slice(0, OF_WHOLE).some((text, place) => text === said[place] && text !== now[place]);
    if (isOlder) document.execCommand('redo');
    return !isOlder && layout !== before;
  };
  const noteStep = (before: LayoutConfig, after: LayoutConfig) => {
    const write = (change: (now: LayoutConfig) => LayoutConfig) => {
      const { visionEngine, visionModel } = layout;
      const next = change(layout);
      // Words that come back look for what has come in the place of their pictures.
      take({ ...seenWith(next, next.items), visionEngine, visionModel });
    };
    const step = ownStep(before, after, write, mergedBook);
    steps = [...steps.filter(({ isDone }) => isDone), step];
    isTyping = false;
    return step;
  };
  const arrange = (next: LayoutConfig) => {
    arranged.set(noteStep(layout, next), textsIn(next));
    take(next);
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
    change(fields) {
      isTyping = true;
      take({ ...layout, ...fields });
    },
    changeWords(shown, words) {
      isTyping = true;
      const next = { ...layout };
      setLayoutPageCopy(next, shown, words);
      take(next);
    },
    move(item, by) {
      const from = layout.items.indexOf(item);
      const to = from + by;
      if (from < 0 || to < 0 || to >= layout.items.length) return;
      arrange(withItems(layout, layout.items.toSpliced(from, 1).toSpliced(to, 0, item)));
    },
    remove(item) {
      const left = layout.items.filter((other) => other !== item);
      const { sourceNodeId } = item;
      // Where its generator is connected, that would bring it again.
      const dropped = sourceNodeId ? [...(layout.dropped ?? []), sourceNodeId] : layout.dropped;
      arrange({ ...withItems(layout, left), dropped });
    },
    turn(by) {
      page = clamp(editing.page + by, 0, editing.plan.length - 1);
      showPage(live(), page);
      draw();
    },
    async write() {
      await beginOrCancel(live(), writeAll);
    },
  };

  async function writeAll(): Promise<void> {
    const { target } = editing;
    if (!target) {
      tell('没有可用的视觉模型，请先完成引擎设置。', 'failed');
      return;
    }
    putWords();
    const hadWords = layout.concept.trim() || layout.pageCopy.some(({ title, body }) => title || body);
    const { ending, failed, message, run = '' } = await generateLayoutBookCopy(live(), target, { layout });
    const [first, ...more] = textsOf(run);
    const step = first && noteStep(...first);
    for (const text of more) step?.add(...text);
    const hint = step && hadWords ? '。按 Ctrl+Z 换回原来的文案' : '';
    tell(message + hint, (ending === 'made' || ending === 'cancelled') && !failed ? 'done' : 'failed');
  }

  const stepCommand = (way: 'undo' | 'redo', command: Pick<Command, 'label' | 'keys'>, words: string): Command => {
    const next = () => (way === 'undo' ? steps.findLast(({ isDone }) => isDone) : steps.find(({ isDone }) => !isDone));
    const saidThen = (step = next()) => step && arranged.get(step);
    return {
      ...command,
      id: `${way}-step`,
      reach: 'fields',
      when: () =>
        !!next() &&
        !editing.isWriting &&
        ((way === 'undo' && !!saidThen()) || !(isTyping && isEditableActiveElement())),
      run() {
        const step = next();
        const said = saidThen(step);
        // Pictures wait while something newer was typed, wherever the cursor is.
        if (way === 'undo' && said && takeBackTyped(said)) return;
        step?.[way]();
        if (way === 'redo' && step && said) arranged.set(step, textsIn(layout));
        isTyping = false;
        tell(words, 'done');
      },
    };
  };

  /** The node has the user's words before others take their place: those stay where none come, and an undo finds them. */
  function putWords(): void {
    const shown = presentLayout(live());
    const edited = { ...shown, concept: layout.concept, pageCopy: wordsAmongAll(shown, layout) };
    if (isSame(edited, shown)) return;
    rewriteBook(live(), mergedBook(shown, edited, live().vdLayout));
    afterMutation();
  }

  const unfollowWork = followNodeWork((work) => work.nodeId === nodeId && draw());
  // Furnishing can be found, and pictures made, while the book is being edited.
  const unfollowCanvas = followMutations('overlays', () => {
    taken = undefined;
    draw();
  });

  return {
    editing,
    commands: [
      stepCommand('undo', { label: '撤销', keys: ['Ctrl+Z'] }, '已撤销。按 Ctrl+Y 重做'),
      stepCommand('redo', { label: '重做', keys: ['Ctrl+Y', 'Ctrl+Shift+Z'] }, '已重做'),
    ],
    content: () => layout,
    held: () => presentLayout(live()),
    // Earlier versions have kept it beside the pictures whose words were being written.
    read: (stored: unknown) => withKnownWords(storedLayoutConfig(asRecord(stored).layout ?? stored)),
    take,
    merge: mergedBook,
    save() {
      const message = '版式输出已更新';
      if (isSame(layout, presentLayout(live()))) say(message);
      else {
        // What its pictures are called by can be deleted later.
        rewriteBook(live(), withCurrentItems(layout));
        afterMutation(message);
      }
      showPage(live(), editing.page);
    },
    end() {
      isOpen = false;
      unfollowWork();
      unfollowCanvas();
    },
  };
}
