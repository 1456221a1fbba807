import { addToCapture, type CreationCapture } from '../../canvas/editing/history/creation';
import { select } from '../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../canvas/editing/selection/untouched';
import type { ImageFields } from '../../canvas/kinds/image/add-image';
import { besideNode } from '../../canvas/kinds/image/beside-node';
import { cardWidth, newImageId } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaOutputDataURL, readMediaNodeSize, type ShownPicture } from '../../canvas/stage/media/outputs';
import type { Size } from '../../canvas/stage/media/pictures';
import { imageRuntimeForProject } from '../../canvas/stage/media/runtimes';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { nodeById } from '../../canvas/stage/node-list';
import { beginNodeWork, type OngoingWork, refuseIfBusy } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { saveStatusText } from '../../canvas/stage/save-indicator';
import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import { askPatiently } from '../../orders/asking';
import { explainShortly } from '../../orders/failed/explanation';
import type { Placed } from '../../orders/order';
import { orderPicture, ordersFor } from '../../orders/orders';
import { startPendingVisual } from '../../orders/pending/pending-visuals';
import { Undelivered } from '../../orders/undelivered';
import { beginRunStep, commitRunStep } from '../../orders/undone/run-step';
import { shrinkDataUrlForUpload } from '../../providers/pictures/upload';
import type { GenerateOptions } from '../../providers/requests/generate-options';
import { lastingJobs } from '../../shell/lasting-work';
import { joined } from '../../shell/texts';
import { type EditEngine, editEngine } from '../../tools/masked-edit/engines';
import { prepareMaskedEdit } from '../../tools/masked-edit/prepare';
import { areaWithin, wholeArea } from './box-mask';
import { type ItemState, NOT_PLACED, type SoftPlantConfig, type SoftPlantItem, softPlantItemBrief } from './planting';
import { softPlantPrompt } from './prompt';
import {
  type Base,
  changePlanting,
  isSoftPlantNode,
  plantingOf,
  type SoftPlantNode,
  softPlantBase,
  softPlantPendingItems,
  softPlantSourceNode,
  softPlantSourceRecord,
} from './soft-plant-node';

interface Options extends Pick<GenerateOptions, 'size' | 'aspect'> {
  /** What is placed; all that is still to be, unless told otherwise. */
  items?: readonly SoftPlantItem[];
  /** Told how it goes. */
  onStatus?(text: string): void;
}

/** A product that is about to be placed. */
interface Target {
  item: SoftPlantItem;
  /** Its picture, read before anything is ordered. */
  product: string;
  /** The id that the result's node will have. */
  id: string;
}

/** All that the placing of each product takes. */
interface Planting {
  scope: ProjectScope;
  card: SoftPlantNode;
  engine: EditEngine;
  /** Of the space, and so of every picture of it that follows. */
  size: Size;
  room: string;
  mode: SoftPlantConfig['mode'];
  wanted: Pick<GenerateOptions, 'size' | 'aspect'>;
}

const PRODUCT_EDGE = 1024;
const UNREADABLE = '商品图读不到，请重新选择这张商品图';

/** Places the products of a card in its space, one after the other: each picture has those before it in it. */
export async function runSoftPlant(card: SoftPlantNode, options: Options = {}): Promise<WorkOutcome> {
  const refusal = refuseIfBusy(card);
  if (refusal) return refusal;
  const config = plantingOf(card);
  const source = softPlantSourceNode(card);
  if (!source) return refuse('软装植入节点左侧还没有接空间图');
  const wanted = options.items ?? softPlantPendingItems(config);
  if (!wanted.length) return refuse('没有可生成的商品：先在编辑器里加商品图并填好品类');
  let engine: EditEngine;
  try {
    engine = editEngine({ engineId: config.engine, model: config.model });
  } catch (failure) {
    return refuse(failureText(failure));
  }
  const work = beginNodeWork(card, { busy: '正在植入软装' });
  if ('ending' in work) return work;
  const { scope } = work;
  try {
    const [size, items] = await Promise.all([readMediaNodeSize(source), withoutComing(scope, wanted)]);
    const base = softPlantBase(card, items);
    if (!base || !size.w) return refuse('空间图读取失败，请确认它是本项目的图片');
    if (!items.length) return refuse('这些商品的图片已经生成，正在送来，不会重复下单');
    const planting: Planting = {
      scope,
      card,
      engine,
      size: { width: size.w, height: size.h },
      room: source.vdRoom || config.room,
      mode: config.mode,
      wanted: { size: options.size, aspect: options.aspect },
    };
    return await plantAll(work, planting, base, await readTargets(scope, card.vdId, items), options.onStatus);
  } finally {
    work.end();
  }
}

/** Those for which nothing has been ordered that still comes. */
async function withoutComing(scope: ProjectScope, items: readonly SoftPlantItem[]): Promise<readonly SoftPlantItem[]> {
  const coming = new Set((await ordersFor(scope)).map(({ id }) => id));
  return items.filter(({ resultId }) => !coming.has(resultId));
}

/** Reads the pictures of the products. Those that cannot be read fail, and the user learns of it before anything is paid. */
async function readTargets(scope: ProjectScope, cardId: string, items: readonly SoftPlantItem[]): Promise<Target[]> {
  const targets: Target[] = [];
  for (const item of items) {
    const product = await readProduct(scope, item).catch(() => '');
    if (product) targets.push({ item, product, id: newImageId() });
    else settle(cardId, item, { status: 'failed', resultId: '', error: UNREADABLE });
  }
  const missing = items.filter((item) => !targets.some((target) => target.item === item));
  if (missing.length) say(`${missing.map(nameOf).join('、')}：${UNREADABLE}`, true);
  return targets;
}

async function readProduct({ project }: ProjectScope, item: SoftPlantItem): Promise<string> {
  const { productImage, productThumb, sourceNodeId } = item;
  const stored = productImage && (await imageRuntimeForProject(project.path)?.readDataURL(productImage));
  if (stored) return shrinkDataUrlForUpload(stored, PRODUCT_EDGE);
  return (await mediaOutputDataURL(softPlantSourceRecord(sourceNodeId), PRODUCT_EDGE)) || productThumb;
}

async function plantAll(
  work: OngoingWork,
  planting: Planting,
  first: Base,
  targets: readonly Target[],
  onStatus?: (text: string) => void,
): Promise<WorkOutcome> {
  const { scope, card } = planting;
  const count = newCount();
  const [capture, begun] = [beginRunStep(), selectionMoment()];
  let [base, left, firstFailure] = [first, targets.length, ''];
  expect(card.vdId, targets);
  const carryOut = async () => {
    for (const [index, target] of targets.entries()) {
      // Without the picture that waits, the next one would lack its product.
      if (work.signal.aborted || count.waiting.length) break;
      if (isTakenOff(work, target)) {
        left -= 1;
        continue;
      }
      const words = `正在植入 ${nameOf(target.item)}（${index + 1}/${targets.length}）…`;
      work.say(words);
      onStatus?.(words);
      saveStatusText('软装植入中…', nameOf(target.item));
      try {
        base = await plant(planting, base, target, capture);
        count.made.push(target.id);
        settle(card.vdId, target.item, { status: 'done', resultId: target.id, error: '' });
      } catch (failure) {
        const waits = failure instanceof Undelivered;
        if (waits) count.waiting.push(failure.order);
        else count.failed += 1;
        const error = waits ? '图片已经生成，还没有送到画布：在失败卡片上取回' : explainShortly(failure);
        firstFailure ||= error;
        settle(card.vdId, target.item, { status: 'failed', resultId: waits ? target.id : '', error });
      }
      left -= 1;
    }
  };
  await lastingJobs(scope, () => left, carryOut());
  forget(card.vdId, targets.slice(targets.length - left));
  commitRunStep(capture, '软装植入');
  const isStopped = left > 0 && !count.waiting.length;
  const { length: made } = count.made;
  const summary = joined(
    made > 0 && `软装植入完成 · ${made} 件`,
    count.failed > 0 && `失败 ${count.failed} 件`,
    left > 0 && `还有 ${left} 件没有生成`,
  );
  const message = made || isStopped ? summary : firstFailure || '软装植入失败';
  const outcome = outcomeOf(count, message, isStopped);
  saveStatusText(made ? '软装植入完成' : '软装植入结束', message);
  if (!scope.isOpen()) say(`「${scope.project.name}」${message}`, !made);
  else if (made) afterMutation(message);
  else {
    afterMutation();
    say(message, !isStopped);
  }
  const latest = nodeById(count.made.at(-1));
  if (latest && scope.isOpen() && isUntouchedSince(begun)) select(latest);
  return outcome;
}

/** Whether the user has taken a product off the list since the run has begun. */
function isTakenOff(work: OngoingWork, { item }: Target): boolean {
  const card = work.node();
  return isSoftPlantNode(card) && !card.vdSoftPlant.items.some(({ id }) => id === item.id);
}

/** Has one product placed. Answers the picture in which it stands. */
async function plant(
  { scope, card, engine, size, room, mode, wanted }: Planting,
  base: Base,
  { item, product, id }: Target,
  capture: CreationCapture,
): Promise<Base> {
  const { box } = item;
  const { engineId, model } = engine;
  const visualSize = { width: cardWidth(size.width, size.height), height: NODE_CARD_H };
  const describe = (): ImageFields => ({
    ...besideNode(scope, card, 'flow'),
    room,
    source: card.vdId,
    label: `软装植入 · ${item.name || item.category || '商品'}`,
    toolKind: 'softplant',
  });
  const { x = 0, y = 0 } = describe();
  const place = startPendingVisual(card, 0, 1, true, { scope, verb: '软装植入中', ...visualSize, placement: { x, y } });
  try {
    const area = { picture: base.picture, ...(box ? areaWithin(box, size) : wholeArea()) };
    const { asked, finish } = await prepareMaskedEdit(scope, area, engine, wanted);
    const parts = box ? {} : { maskDataURL: undefined, inpaintOverlayDataURL: undefined };
    const context = { hasMask: !!box, isMarked: !!box && !!asked.inpaintOverlayDataURL };
    const prompt = softPlantPrompt(item, { spaceType: base.type, mode }, context);
    const planMode = !!box && base.type === 'plan';
    const order = { id, describe, card: visualSize, cost: { engineId, model }, finish };
    const placed = await orderPicture(scope, order, async (delivery) => {
      const all = { ...asked, ...parts, productReferenceDataURL: product, planMode };
      const made = await askPatiently(engineId, { ...all, prompt, delivery });
      place.store();
      return made;
    });
    place.stop();
    if (placed.node) addToCapture(capture, placed.node);
    return { picture: pictureOf(placed), type: box ? base.type : 'concept' };
  } catch (failure) {
    // By a card, a picture that has been paid for can still be had.
    if (failure instanceof Undelivered) await place.fail(failure);
    else place.cancel();
    throw failure;
  }
}

function pictureOf(placed: Placed): ShownPicture {
  const source = 'name' in placed ? String(placed.name) : mediaNodeSource(placed.node);
  return { source, rotation: 0, flipX: false, flipY: false };
}

function nameOf(item: SoftPlantItem): string {
  return softPlantItemBrief(item) || '商品';
}

/** Takes note of what is ordered, by the ids that the pictures will have: whatever happens, it is known what they are. */
function expect(cardId: string, targets: readonly Target[]): void {
  changePlanting(cardId, (config) => ({
    ...config,
    items: config.items.map((item) => {
      const target = targets.find((each) => each.item.id === item.id);
      return target ? { ...item, ...NOT_PLACED, resultId: target.id } : item;
    }),
    placed: [...config.placed, ...targets.map(({ item, id }) => ({ id, item: item.id, isWhole: !item.box }))],
  }));
  afterMutation();
}

/** Nothing has been ordered for these after all. */
function forget(cardId: string, targets: readonly Target[]): void {
  for (const { item } of targets) settle(cardId, item, NOT_PLACED);
}

function settle(cardId: string, { id }: SoftPlantItem, state: ItemState): void {
  changePlanting(cardId, (config) => ({
    ...config,
    items: config.items.map((item) => (item.id === id ? { ...item, ...state } : item)),
  }));
}
