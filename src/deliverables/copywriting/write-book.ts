import { isOnCanvas } from '../../canvas/kinds/groups/group-node';
import { beginNodeWork, cancelNodeWork, type OngoingWork, workOn } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { randomBase36 } from '../../contract/ids';
import { failureText } from '../../contract/plain';
import { askFor } from '../../orders/answers-in-words';
import { chat } from '../../providers/requests/chat';
import type { VisionTarget } from '../../providers/vision';
import { lasting } from '../../shell/lasting-work';
import type { ChatMessage } from '../../tools/asking/vision-question';
import type { LayoutNode } from '../books/card/layout-node';
import type { LayoutConfig, LayoutItem } from '../books/config/layout-config';
import { bookPictureURL } from '../books/pages/picture-url';
import { type Book, presentLayout, takeBook } from '../books/plan/book';
import { hasPageCopy, layoutPageCopy } from '../books/plan/page-copy';
import { layoutMediaPages, type MediaPage } from '../books/plan/page-plan';
import { conceptQuestion, pageQuestion, type WritersPicture } from './questions';
import { COPY_JOB, COPY_STEP, type CopyPlace } from './written';

const WRITING = { busy: '正在提炼整册设计概念…' };

/** How many pictures a model looks at, and how many pixels their longer side has. */
const FOR_CONCEPT = { most: 8, edge: 1280 };
const FOR_PAGE = { most: 6, edge: 1200 };

/** In tokens. A text takes some 400; models that think first spend several times as many on that. */
const BUDGET = 4096;

const NO_WRITER = '请先在设置中配置可用的视觉模型';

/** How the writing of a book has ended. */
interface BookCopyOutcome extends WorkOutcome {
  /** How many pages of pictures the book has. */
  total: number;
  /** The name of what was written in one go. */
  run?: string;
}

interface Writing {
  work: OngoingWork;
  book: Book;
  target: VisionTarget;
  run: string;
  onlyMissing: boolean;
}

export function isWritingCopy(node: LayoutNode): boolean {
  return workOn(node)?.job === WRITING;
}

interface Wanted {
  /** The book as an editor has it. */
  layout?: LayoutConfig;
  /** What has been written stays, and is not asked for. */
  onlyMissing?: boolean | undefined;
}

/**
 * Has a model write what a book is about, and the words of each page, one after the other. Each text is on the node as soon as
 * it has come. Who cancels it still gets what has been asked for.
 */
export async function generateLayoutBookCopy(
  node: LayoutNode,
  target: VisionTarget | null,
  { layout = presentLayout(node), onlyMissing = false }: Wanted = {},
): Promise<BookCopyOutcome> {
  const pages = layoutMediaPages(layout);
  const total = pages.length;
  if (!target) return { ...refuse(NO_WRITER), total };
  if (total === 0) return { ...refuse('排版节点还没有可分析的图片'), total };
  const work = beginNodeWork(node, WRITING);
  if ('ending' in work) return { ...work, total };
  const writing = { work, book: takeBook(node, layout), target, run: randomBase36(8), onlyMissing };
  try {
    const failed = await lasting({ scope: work.scope, running: 1, job: COPY_JOB }, writeAll(writing));
    const count = { ...newCount(), made: [work.nodeId], failed };
    const message = failed
      ? `已生成封面概念，${failed}/${total} 页文案失败；失败页保留原内容。`
      : `已生成封面概念和 ${total} 页文案`;
    const ending = outcomeOf(count, work.signal.aborted ? '已停止，写好的文案已保留' : message, work.signal.aborted);
    return { ...ending, total, run: writing.run };
  } catch (failure) {
    const ending = outcomeOf({ ...newCount(), failed: 1 }, `生成失败：${failureText(failure)}`);
    return { ...ending, total, run: writing.run };
  } finally {
    work.end();
  }
}

/** Answers how many pages have failed. */
async function writeAll(writing: Writing): Promise<number> {
  const { work, book, onlyMissing } = writing;
  const { layout } = book;
  if (!onlyMissing || !layout.concept.trim()) await generateLayoutConcept(writing);
  const pages = layoutMediaPages(layout);
  let failed = 0;
  for (const [place, page] of pages.entries()) {
    if (work.signal.aborted) break;
    if (onlyMissing && hasPageCopy(layout, page)) continue;
    work.say(`正在撰写第 ${place + 1}/${pages.length} 页文案…`);
    try {
      await generateLayoutMediaPageCopy(writing, page, { page: place + 1, pages: pages.length });
    } catch (failure) {
      console.warn('[book] a page has got no copy', failure);
      failed += 1;
    }
  }
  return failed;
}

async function generateLayoutConcept(writing: Writing): Promise<void> {
  const { layout } = writing.book;
  const pictures = await readPictures(writing, layout.items, FOR_CONCEPT);
  if (pictures.length === 0) throw new Error('没有读取到可用于分析的效果图');
  await ask(writing, conceptQuestion(layout, pictures), {});
}

/** A page whose pictures cannot be read keeps its words, and nobody is asked. */
async function generateLayoutMediaPageCopy(
  writing: Writing,
  page: MediaPage,
  count: { page: number; pages: number },
): Promise<void> {
  const { layout } = writing.book;
  const pictures = await readPictures(writing, page.items, FOR_PAGE);
  if (pictures.length === 0) return;
  const [picture, ...others] = page.items.map(({ sourceNodeId, src }) => ({ sourceNodeId, src }));
  const { title } = layoutPageCopy(layout, page);
  await ask(writing, pageQuestion(layout, count, pictures), { picture, others, title });
}

async function ask(
  { work, target, run }: Writing,
  messages: ChatMessage[],
  to: Pick<CopyPlace, 'picture' | 'others' | 'title'>,
): Promise<void> {
  if (!(await isWanted(work))) return;
  const { engineId, model } = target;
  const cost = { engineId, model, what: COPY_JOB };
  const place: CopyPlace = { ...to, step: COPY_STEP, cost, bookId: work.nodeId, run };
  await askFor(work.scope, place, (delivery) => chat(engineId, { model, messages, maxTokens: BUDGET, delivery }));
}

/** Right before something is paid for. Nothing is bought for a book that has been deleted. */
async function isWanted({ scope, signal, nodeId }: OngoingWork): Promise<boolean> {
  if (scope.isOpen()) await scope.loaded;
  if (scope.isOpen() && !isOnCanvas(nodeId)) cancelNodeWork(nodeId);
  return !signal.aborted;
}

async function readPictures(
  { book }: Writing,
  items: readonly LayoutItem[],
  { most, edge }: { most: number; edge: number },
): Promise<WritersPicture[]> {
  const read: WritersPicture[] = [];
  for (const item of items.slice(0, most)) {
    const picture = book.pictures.get(item);
    const url = picture ? await bookPictureURL(picture, book.projectPath, edge) : '';
    if (url) read.push({ url, item });
  }
  return read;
}
