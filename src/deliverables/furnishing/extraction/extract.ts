/*
 * Asks a vision model which furnishing the renderings at a soft node show, and merges the answer
 * into the node's list. extractSoftItemsForNode settles sources and target and claims the node;
 * extract then reads the pictures, describes the question in an Extraction and asks. The answer
 * goes through the functions that startExtraction registers under the same STEP: one parses it and
 * cuts thumbnails, putFound writes the list. These work from the Extraction alone, so they need
 * nothing of the run that asked. Only the picture data is held apart, in `sent`, under the
 * Extraction object itself.
 */
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import {
  mediaOutputDataURL,
  readMediaNodeSize,
  readShownPicture,
  type ShownPicture,
  shownPicture,
} from '../../../canvas/stage/media/outputs';
import { isStoredPicture, loadImageElement } from '../../../canvas/stage/media/pictures';
import { mediaNodeTransform } from '../../../canvas/stage/media/sources';
import { nodeById } from '../../../canvas/stage/node-list';
import { beginNodeWork, type OngoingWork, workOn } from '../../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refused, type WorkOutcome } from '../../../canvas/stage/node-work/work-outcome';
import type { ProjectScope } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { failureText } from '../../../contract/plain';
import { askForKey } from '../../../generation/controls/ask-for-key';
import { expandInputs, groupsAtInputs } from '../../../generation/runs/expand-inputs';
import { askFor, registerWords, type WordsPlace } from '../../../orders/answers-in-words';
import { shrinkDataUrlForUpload } from '../../../providers/pictures/upload';
import { chat, NoWordsLeft } from '../../../providers/requests/chat';
import { type VisionTarget, visionProvider } from '../../../providers/vision';
import { lasting } from '../../../shell/lasting-work';
import { fittedSize } from '../../../shell/workers/off-screen';
import { CROP_THUMB_EDGE, cropImageDataURL, SOURCE_EDGE } from '../crops';
import type { SoftItem } from '../items';
import { listOf, openList, rewriteList } from '../lists';
import { isSoftNode, type SoftNode } from '../soft-node';
import { softInputSources } from '../sources';
import { softVisionTarget, type VisionChoice } from '../vision-choices';
import { type LookedAt, parseSoftExtraction } from './answer';
import { mergeSoftItems } from './merging';
import { furnishingQuestion } from './question';

const EXTRACTING = { busy: '正在识别软装' };
const JOB = '软装识别';
const STEP = 'furnishing';

/** In tokens: of some 30 pieces, and of as many again. */
const BUDGET = 4096;

interface Rendering extends LookedAt {
  /** Null where that cannot be read a second time. */
  shown: ShownPicture | null;
}

/** Where the pieces belong that are found. */
interface Extraction extends WordsPlace {
  nodeId: string;
  engineId: string;
  model: string;
  pictures: Rendering[];
}

/** The renderings as they were sent: those of an earlier session are read once more. */
const sent = new WeakMap<Extraction, ReadonlyMap<string, string>>();

/** What is found in renderings reaches its list through crashes, too. */
export function startExtraction(): void {
  registerWords<Extraction, SoftItem[]>(STEP, {
    job: JOB,
    // Parsing comes first and throws when no piece is named, so pictures are cut up only for an
    // answer that has pieces.
    read: (words, place, scope) => withThumbs(parseSoftExtraction(words, place.pictures), place, scope),
    owner: ({ nodeId }) => nodeId,
    put: putFound,
  });
}

export function isExtracting(node: CanvasNode): boolean {
  // Compared by identity: only work begun with this very EXTRACTING object counts, not one with an
  // equal text.
  return workOn(node)?.job === EXTRACTING;
}

/** Has a model look for furnishing in the renderings that are connected, and adds it to the list as one undo step. */
export async function extractSoftItemsForNode(node: SoftNode, choice?: VisionChoice): Promise<WorkOutcome> {
  // Groups have to be expanded before the sources are read. Anything but null from expandInputs
  // ends the run with that outcome.
  const unexpanded = groupsAtInputs(node).length > 0 ? await expandInputs(node) : null;
  if (unexpanded) return unexpanded;
  const sources = softInputSources(node);
  const refuse = (message: string) => {
    listOf(node.vdId).tell(message, 'failed');
    return refused(message);
  };
  if (sources.length === 0) return refuse('软装提取节点左侧没有效果图');
  const { visionEngine: engineId, visionModel: model } = node.vdSoft;
  const target = softVisionTarget(choice, { engineId, model });
  if (!target) {
    // Not waited for: this run ends as refused, and the user starts another once there is a key.
    // The list's own status is left as it is.
    void askForKey(visionProvider());
    return refused('请先配置可用的视觉识别模型');
  }
  const work = beginNodeWork(node, EXTRACTING);
  // Returned before the `try`, so that `finally` does not end work that this call has not begun.
  if ('ending' in work) return work;
  try {
    return await lasting({ scope: work.scope, running: 1, job: JOB }, extract(work, sources, target));
  } catch (failure) {
    // Asked first, because cancelling makes the pending question fail, too, and that must not be
    // told as a failure.
    if (work.signal.aborted) return outcomeOf(newCount(), '已取消识图', true);
    const message = `识图提取失败：${failureText(failure)}`;
    if (work.scope.isOpen()) listOf(work.nodeId).tell(message, 'failed');
    else say(message, true);
    return outcomeOf({ ...newCount(), failed: 1 }, message);
  } finally {
    work.end();
  }
}

async function extract(
  { scope, signal, nodeId, say: tell, node }: OngoingWork,
  sources: readonly CanvasNode[],
  { engineId, model }: VisionTarget,
): Promise<WorkOutcome> {
  // Promise.all keeps the order of the sources and the filter closes gaps. With the second of
  // three unreadable, the third is sent as number 2 and stands at pictures[1], where the parser
  // looks for it.
  const read = (await Promise.all(sources.map(lookAt))).filter((each) => each !== null);
  if (read.length === 0) throw new Error('没有读取到可用的效果图');
  const unread = sources.length - read.length;
  if (unread > 0) say(`${unread} 张效果图读取失败，按其余图片识别`, true);
  signal.throwIfAborted();
  tell(`正在分析 ${read.length} 张效果图…`);
  const cost = { engineId, model, what: JOB };
  const place: Extraction = { step: STEP, cost, nodeId, engineId, model, pictures: read.map(({ picture }) => picture) };
  const urls = read.map(({ url }) => url);
  sent.set(place, new Map(read.map(({ url, picture }) => [picture.nodeId, url])));
  // Both tries share one `place`, so the pictures in `sent` are found whichever of them is
  // answered.
  const ask = (isShort: boolean) =>
    askFor<SoftItem[]>(scope, place, (delivery) =>
      chat(engineId, { model, maxTokens: BUDGET, messages: furnishingQuestion(urls, isShort), signal, delivery }),
    );
  const found = await ask(false).catch((failure) => {
    // Only an answer that ran out of words is worth a shorter question. parseSoftExtraction throws
    // the same class when the text breaks off before a first named piece. A failure of the second
    // try goes to the caller.
    if (!(failure instanceof NoWordsLeft) || signal.aborted) throw failure;
    tell('模型输出过长，正在精简并重试…');
    return ask(true);
  });
  // Looked up again after the wait, as the node may be gone from the canvas by now.
  const now = node();
  const end = (message: string) => outcomeOf({ ...newCount(), made: [nodeId] }, message);
  if (!isSoftNode(now)) return end('软装已识别，打开项目后写入清单');
  // A piece merged into a known one leaves its own id behind, so just the new ones are met again
  // in the list: of three found with one known, 2 are counted.
  const added = found.filter(({ id }) => now.vdSoft.items.some((item) => item.id === id)).length;
  return end(`已分析 ${read.length} 张图，新增 ${added} 项；已完成画面编号与裁图，请复核后匹配商品。`);
}

/** A rendering as the user sees it now, as it is sent. Null when it cannot be read. */
async function lookAt(node: CanvasNode): Promise<{ url: string; picture: Rendering } | null> {
  // Both are taken before the first await, so that picture and turn belong to the same moment.
  const [shown, turned] = [shownPicture(node), mediaNodeTransform(node)];
  const reading = mediaOutputDataURL(node, SOURCE_EDGE).catch(() => '');
  const { w, h } = await readMediaNodeSize(node);
  const picture = await reading;
  if (!picture) return null;
  // Must be the size as sent: a box given in pixels is divided by it.
  const size = w && h ? fittedSize({ width: w, height: h }, SOURCE_EDGE) : node.size();
  const url = await shrinkDataUrlForUpload(picture, SOURCE_EDGE, 'image/jpeg');
  const file = shown && isStoredPicture(shown.source) ? { file: shown.source } : {};
  return { url, picture: { nodeId: node.vdId, turned, shown, ...file, ...size } };
}

/** With what each looks like. The project may have left the canvas. */
async function withThumbs(found: readonly SoftItem[], place: Extraction, scope: ProjectScope): Promise<SoftItem[]> {
  const thumbs = new Map<SoftItem, string>();
  for (const { nodeId, shown } of place.pictures) {
    const seen = found.filter(({ sourceNodeId }) => sourceNodeId === nodeId);
    if (!shown || seen.length === 0) continue;
    try {
      // `sent` has no entry for a place that was restored from storage, since that is another
      // object; the picture is then read again.
      const url = sent.get(place)?.get(nodeId) ?? (await readShownPicture(scope, shown, SOURCE_EDGE));
      const picture = await loadImageElement(url);
      for (const item of seen) thumbs.set(item, cropImageDataURL(picture, item.box, CROP_THUMB_EDGE));
    } catch (failure) {
      // Costs only the thumbnails of this picture. The pieces are still listed, and an empty
      // thumbnail does not replace an earlier one in mergeSoftItems.
      console.warn('[furnishing] a rendering cannot be cut up', failureText(failure));
    }
  }
  return found.map((item) => ({ ...item, cropThumb: thumbs.get(item) ?? '' }));
}

function putFound({ nodeId, engineId, model }: Extraction, found: readonly SoftItem[], moment?: number): void {
  const node = nodeById(nodeId);
  if (!isSoftNode(node)) return;
  // Who has just deleted all pieces looks for them anew: what is found is none of those.
  const known = openList(nodeId)?.items().length === 0 ? [] : node.vdSoft.items;
  const { items, added } = mergeSoftItems(known, found);
  // The engine and model that answered are stored with the list and serve as the preference of the
  // next run.
  const list = { ...node.vdSoft, items, visionEngine: engineId, visionModel: model };
  rewriteList(node, list, { message: `软装提取完成 · 新增 ${added} 项`, moment });
}
