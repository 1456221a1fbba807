import { addToCapture, type CreationCapture } from '../../canvas/editing/history/creation';
import { select } from '../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../canvas/editing/selection/untouched';
import type { ImageFields } from '../../canvas/kinds/image/add-image';
import { besideNode } from '../../canvas/kinds/image/beside-node';
import { cardWidth, newImageId } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaOutputDataURL, readMediaNodeSize, type ShownPicture } from '../../canvas/stage/media/outputs';
import { type Size, UPRIGHT } from '../../canvas/stage/media/pictures';
import { imageRuntimeForProject } from '../../canvas/stage/media/runtimes';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { beginNodeWork, type OngoingWork, refuseIfBusy } from '../../canvas/stage/node-work/node-work';
import { type Counted, newCount, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { saveStatusText } from '../../canvas/stage/save-indicator';
import { say } from '../../canvas/stage/say';
import type { Point } from '../../canvas/stage/view/view';
import { failureText } from '../../contract/plain';
import { hasKey, refuseWithoutKey } from '../../generation/controls/ask-for-key';
import { engineOfRecipe } from '../../generation/recipes/current-recipe';
import { expandInputs, mergedInputs } from '../../generation/runs/merged-inputs';
import { askPatiently } from '../../orders/asking';
import { isErrorNode } from '../../orders/failed/error-node';
import { explainShortly } from '../../orders/failed/explanation';
import type { Placed } from '../../orders/order';
import { isAwaited, orderPicture, ordersFor } from '../../orders/orders';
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
import { NOT_PLACED, pictureKeyOf, type SoftPlantConfig, type SoftPlantItem, softPlantItemBrief } from './planting';
import { softPlantPrompt } from './prompt';
import {
  type Base,
  changePlanting,
  isSoftPlantNode,
  plantingOf,
  type SoftPlantNode,
  settlePlacement,
  softPlantBase,
  softPlantPendingItems,
  softPlantSourceNode,
  softPlantSourceRecord,
  takeEdits,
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
  /** The picture of the space for which all this is done. */
  space: ShownPicture | null;
  engine: EditEngine;
  /** Of the space, and so of every picture of it that follows. */
  size: Size;
  room: string;
  mode: SoftPlantConfig['mode'];
  wanted: Pick<GenerateOptions, 'size' | 'aspect'>;
}

const PRODUCT_EDGE = 1024;
const UNREADABLE = '商品图读不到，请重新选择这张商品图';
const COMING = '有商品的图片已经生成，还没有送到画布：送到后再继续，不会重复下单';

/** Places the products of a card in its space, one after the other: each picture has those before it in it. */
export async function runSoftPlant(card: SoftPlantNode, options: Options = {}): Promise<WorkOutcome> {
  const refusal = refuseIfBusy(card) ?? (mergedInputs(card).length > 0 ? await expandInputs(card) : null);
  if (refusal) return refusal;
  const config = plantingOf(card);
  const source = softPlantSourceNode(card);
  if (!source) return refuse('软装植入节点左侧还没有接空间图');
  const wanted = options.items ?? softPlantPendingItems(config);
  if (!wanted.length) return refuse('没有可生成的商品：先在编辑器里加商品图并填好品类');
  const engineId = config.engine || engineOfRecipe();
  if (!hasKey(engineId)) return refuseWithoutKey(engineId);
  let engine: EditEngine;
  try {
    engine = editEngine({ engineId, model: config.model });
  } catch (failure) {
    return refuse(failureText(failure));
  }
  const work = beginNodeWork(card, { busy: '正在植入软装' });
  if ('ending' in work) return work;
  const { scope } = work;
  try {
    const [size, isComing] = await Promise.all([readMediaNodeSize(source), hasComing(scope, wanted)]);
    // Without the pictures that are still to come, the next one would lack their products.
    if (isComing) return refuse(COMING);
    const base = softPlantBase(card, wanted);
    if (!base || !size.w) return refuse('空间图读取失败，请确认它是本项目的图片');
    const items = base.type === 'plan' ? boxedFirst(wanted) : wanted;
    const planting: Planting = {
      scope,
      card,
      space: config.space,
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

/** Whether pictures that were ordered for these products are on their way, or wait behind a card. */
async function hasComing(scope: ProjectScope, items: readonly SoftPlantItem[]): Promise<boolean> {
  const orders = new Set((await ordersFor(scope)).map(({ id }) => id));
  const told = new Set(canvasNodes().flatMap((node) => (isErrorNode(node) ? node.vdOrderId : [])));
  return items.some(({ resultId: id }) => orders.has(id) && (isAwaited(id) || told.has(id)));
}

/** Without a box, a plan becomes a rendering, in which no place of the plan means anything. */
function boxedFirst(items: readonly SoftPlantItem[]): SoftPlantItem[] {
  return [...items.filter(({ box }) => box), ...items.filter(({ box }) => !box)];
}

/** Reads the pictures of the products. Those that cannot be read fail, and the user learns of it before anything is paid. */
async function readTargets(scope: ProjectScope, cardId: string, items: readonly SoftPlantItem[]): Promise<Target[]> {
  const targets: Target[] = [];
  const missing: SoftPlantItem[] = [];
  for (const item of items) {
    const product = await productPicture(scope, item);
    if (product) targets.push({ item, product, id: newImageId() });
    else missing.push(item);
  }
  if (missing.length) {
    const ids = new Set(missing.map(({ id }) => id));
    const failed = { status: 'failed', resultId: '', error: UNREADABLE } as const;
    changePlanting(cardId, (config) => ({
      ...config,
      items: config.items.map((item) => (ids.has(item.id) ? { ...item, ...failed } : item)),
    }));
    say(`${missing.map(nameOf).join('、')}：${UNREADABLE}`, true);
  }
  return targets;
}

/** Of a product, as an engine gets it. Empty when there is none. */
async function productPicture(scope: ProjectScope, item: SoftPlantItem): Promise<string> {
  const { productImage, productThumb, sourceNodeId } = item;
  try {
    // As the list shows it: a copy has the file, too, for other projects.
    const shown = productThumb ? '' : await mediaOutputDataURL(softPlantSourceRecord(sourceNodeId), PRODUCT_EDGE);
    if (shown) return shown;
    const stored = productImage && (await imageRuntimeForProject(scope.project.path)?.readDataURL(productImage));
    if (stored) return await shrinkDataUrlForUpload(stored, PRODUCT_EDGE);
    return (await mediaOutputDataURL(softPlantSourceRecord(sourceNodeId), PRODUCT_EDGE)) || productThumb;
  } catch {
    return '';
  }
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
  let [base, left, unwanted, firstFailure] = [first, targets.length, 0, ''];
  const place = async (target: Target, words: string) => {
    work.say(words);
    onStatus?.(words);
    saveStatusText('软装植入中…', nameOf(target.item));
    try {
      base = await plant(planting, base, target, capture);
      count.made.push(target.id);
      settlePlacement(card.vdId, target.id, { status: 'done', resultId: target.id, error: '' });
    } catch (failure) {
      const waits = failure instanceof Undelivered;
      if (waits) count.waiting.push(failure.order);
      else count.failed += 1;
      const error = waits ? '图片已经生成，还没有送到画布：在失败卡片上取回' : explainShortly(failure);
      firstFailure ||= error;
      settlePlacement(card.vdId, target.id, { status: 'failed', resultId: waits ? target.id : '', error });
    }
  };
  const carryOut = async () => {
    for (const [index, target] of targets.entries()) {
      // Without the picture that waits, the next one would lack its product.
      if (work.signal.aborted || count.waiting.length) break;
      const now = await asWantedNow(planting, target);
      if (now) {
        expect(card.vdId, [now, ...targets.slice(index + 1)]);
        await place(now, `正在植入 ${nameOf(now.item)}（${index + 1}/${targets.length}）…`);
      } else unwanted += 1;
      left -= 1;
    }
  };
  await lastingJobs(scope, () => left, carryOut());
  // Nothing has been ordered for these after all.
  for (const { id } of targets.slice(targets.length - left)) settlePlacement(card.vdId, id, NOT_PLACED);
  commitRunStep(capture, '软装植入');
  return tellHowItWent(scope, { count, left, unwanted, firstFailure, begun });
}

interface Ended {
  count: Counted;
  /** How many products have not had their turn, and how many are not to be placed any more. */
  left: number;
  unwanted: number;
  firstFailure: string;
  /** When it began. */
  begun: number;
}

/** Shows the latest picture, too, unless the user looks at something else by now. */
function tellHowItWent(scope: ProjectScope, { count, left, unwanted, firstFailure, begun }: Ended): WorkOutcome {
  const isStopped = left > 0 && !count.waiting.length;
  const { length: made } = count.made;
  const summary = joined(
    made > 0 && `软装植入完成 · ${made} 件`,
    count.failed > 0 && `失败 ${count.failed} 件`,
    left > 0 && `还有 ${left} 件没有生成`,
    unwanted > 0 && `清单或空间图已更改，${unwanted} 件没有生成`,
  );
  const message = made || isStopped ? summary : firstFailure || summary || UNREADABLE;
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

/**
 * A product as its card has it when its turn comes. Null when it is not to be placed any more: it has been taken off the list,
 * its card has gone, or another picture of a space is connected.
 */
async function asWantedNow({ scope, card, space }: Planting, target: Target): Promise<Target | null> {
  if (scope.isOpen()) await scope.loaded;
  // Of a project that has left the canvas, nobody changes anything.
  if (!scope.isOpen()) return target;
  takeEdits(card.vdId);
  const present = nodeById(card.vdId);
  const planting = isSoftPlantNode(present) && plantingOf(present);
  if (!planting || JSON.stringify(planting.space) !== JSON.stringify(space)) return null;
  const item = planting.items.find(({ id }) => id === target.item.id);
  if (!item) return null;
  const isSame = pictureKeyOf(item) === pictureKeyOf(target.item);
  return { ...target, item, product: isSame ? target.product : await productPicture(scope, item) };
}

/** Has one product placed. Answers the picture in which it stands. */
async function plant(
  { scope, card, engine, size, room, mode, wanted }: Planting,
  base: Base,
  { item, product, id }: Target,
  capture: CreationCapture,
): Promise<Base> {
  if (!product) throw new Error(UNREADABLE);
  const { box } = item;
  const { engineId, model } = engine;
  const visualSize = { width: cardWidth(size.width, size.height), height: NODE_CARD_H };
  let kept: Partial<Point> = {};
  const describe = (): ImageFields => ({
    // Where its place is, though the card has been deleted.
    ...kept,
    ...besideNode(scope, card, 'flow'),
    room,
    source: card.vdId,
    label: `软装植入 · ${item.name || item.category || '商品'}`,
    toolKind: 'softplant',
  });
  const { x = 0, y = 0 } = describe();
  kept = { x, y };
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
  return { source, ...UPRIGHT };
}

function nameOf(item: SoftPlantItem): string {
  return softPlantItemBrief(item) || '商品';
}

/** Takes note of what is ordered, by the ids that the pictures will have: whatever happens, it is known what they are. */
function expect(cardId: string, targets: readonly Target[]): void {
  const ids = new Map(targets.map(({ item, id }) => [item.id, id]));
  const ordered = new Set(ids.values());
  changePlanting(cardId, (config) => ({
    ...config,
    items: config.items.map((item) => {
      const resultId = ids.get(item.id);
      return resultId ? { ...item, ...NOT_PLACED, resultId } : item;
    }),
    placed: [
      ...config.placed.filter(({ id }) => !ordered.has(id)),
      ...targets.map(({ item, id }) => ({ id, item: item.id, isWhole: !item.box })),
    ],
  }));
  afterMutation();
}
