import { isSame } from '../../canvas/editing/writing/merged';
import { cardWidth } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { newImageId } from '../../canvas/stage/image-ids';
import { mediaOutputDataURL, readMediaNodeSize, type ShownPicture } from '../../canvas/stage/media/outputs';
import { type Size, UPRIGHT } from '../../canvas/stage/media/pictures';
import { imageRuntimeForProject } from '../../canvas/stage/media/runtimes';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { type OngoingWork, refuseIfBusy } from '../../canvas/stage/node-work/node-work';
import { refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { saveStatusText } from '../../canvas/stage/save-indicator';
import { say } from '../../canvas/stage/say';
import { asRecord, asText, failureText } from '../../contract/plain';
import { hasKey, refuseWithoutKey } from '../../generation/controls/ask-for-key';
import { engineOfRecipe } from '../../generation/recipes/current-recipe';
import { expandInputs, groupsAtInputs } from '../../generation/runs/expand-inputs';
import { type ErrorNode, isErrorNode } from '../../orders/failed/error-node';
import { explainShortly } from '../../orders/failed/explanation';
import type { Placed } from '../../orders/order-record';
import { isAwaited, ordersFor } from '../../orders/orders';
import { missingPictures } from '../../orders/retrying/asked-again';
import type { PictureTask } from '../../orders/runs/make-picture';
import { runOrders } from '../../orders/runs/run-orders';
import { missingWords, stillToCome } from '../../orders/runs/tally';
import { Undelivered } from '../../orders/undelivered';
import { shrinkDataUrlForUpload } from '../../providers/pictures/upload';
import type { GenerateOptions } from '../../providers/requests/generate-options';
import { joined } from '../../shell/texts';
import { type EditEngine, editEngine } from '../../tools/masked-edit/edit-engines';
import { prepareMaskedEdit } from '../../tools/masked-edit/prepare-masked-edit';
import { areaWithin, wholeArea } from './box-mask';
import {
  type ItemState,
  NOT_PLACED,
  pictureKeyOf,
  type SoftPlantConfig,
  type SoftPlantItem,
  softPlantItemBrief,
} from './planting';
import { softPlantPrompt } from './prompt';
import {
  asSeen,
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
  /** The picture of the space for which all this is done, and its node. */
  space: ShownPicture | null;
  workedOn: string;
  engine: EditEngine;
  /** Of the space, and so of every picture of it that follows. */
  size: Size;
  room: string;
  mode: SoftPlantConfig['mode'];
  wanted: Pick<GenerateOptions, 'size' | 'aspect'>;
  /** Into what the next product comes: each picture has all those before it in it. */
  base: Base;
}

const PRODUCT_EDGE = 1024;
const NAME_LENGTH = 16;
const UNREADABLE = '商品图读不到，请重新选择这张商品图';
const COMING = '有商品的图片已经生成，还没有送到画布：送到后再继续，不会重复下单';

/** Places the products of a card in its space, one after the other: each picture has those before it in it. */
export async function runSoftPlant(card: SoftPlantNode, options: Options = {}): Promise<WorkOutcome> {
  const refusal = refuseIfBusy(card) ?? (groupsAtInputs(card).length > 0 ? await expandInputs(card) : null);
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
  const items = new Set(wanted.map(({ id }) => id));
  const missing = missingPictures((failed) => failed.vdSourceId === card.vdId && items.has(plantedBy(failed)));
  /** The ids that the pictures will have of products that have not had their turn. */
  const open = new Set<string>();
  let now = '正在准备植入软装…';
  const outcome = await runOrders({
    node: card,
    job: { busy: '正在植入软装' },
    step: '软装植入',
    count: wanted.length,
    again: missing,
    // Without the picture that waits, the next one would lack its product.
    endsWith: 'waiting',
    selects: 'last',
    async tasks({ scope }) {
      const [size, isComing] = await Promise.all([readMediaNodeSize(source), hasComing(scope, config.items)]);
      // Without the pictures that are still to come, the next one would lack their products.
      if (isComing) return COMING;
      const base = softPlantBase(card, wanted);
      if (!base || !size.w) return '空间图读取失败，请确认它是本项目的图片';
      const planting: Planting = {
        scope,
        card,
        space: config.space,
        workedOn: source.vdId,
        engine,
        size: { width: size.w, height: size.h },
        room: source.vdRoom || config.room,
        mode: config.mode,
        wanted: { size: options.size, aspect: options.aspect },
        base,
      };
      const targets = await readTargets(scope, card.vdId, base.type === 'plan' ? boxedFirst(wanted) : wanted);
      if (!targets.length) return UNREADABLE;
      for (const { id } of targets) open.add(id);
      return targets.map((target, index) => {
        const task = taskFor(planting, target, targets.slice(index + 1), (state) => {
          open.delete(target.id);
          settlePlacement(card.vdId, target.id, state);
        });
        const prepare = async (work: OngoingWork) => {
          const asked = await task.prepare(work);
          now = `正在植入 ${shortened(task.name)}（${index + 1}/${targets.length}）…`;
          // Whoever edits the card meanwhile learns what has been ordered.
          work.say(now);
          return asked;
        };
        return { ...task, prepare, again: missing.filter((failed) => plantedBy(failed) === target.item.id) };
      });
    },
    words: {
      going: () => now,
      ended(tally, isCancelled) {
        const { made, failed, total, reasons, dropped } = tally;
        const left = stillToCome(tally);
        if (!made.length && failed === total) return [...reasons][0] ?? '';
        return joined(
          isCancelled && '已停止',
          made.length > 0 && `软装植入完成 · ${made.length} 件`,
          failed > 0 && `失败 ${failed} 件`,
          ...missingWords({ ...tally, dropped: 0 }),
          dropped > 0 && `清单或空间图已更改，${dropped} 件没有生成`,
          left > 0 && `还有 ${left} 件没有生成`,
        );
      },
      failed: '植入失败',
      tell(words) {
        options.onStatus?.(words);
        saveStatusText('软装植入中…', words);
      },
    },
  });
  // Nothing has been ordered for these after all, unless a picture still comes by itself.
  for (const id of open) if (!isAwaited(id)) settlePlacement(card.vdId, id, NOT_PLACED);
  saveStatusText(outcome.ending === 'made' ? '软装植入完成' : '软装植入结束', outcome.message);
  return outcome;
}

/** The product that a picture was to show which has not come; empty for any other picture. */
export function plantedBy({ vdRecipe }: ErrorNode): string {
  return asText(asRecord(vdRecipe).plants);
}

/** Whether pictures that were ordered for products of the card are on their way, or wait behind a card. */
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

/** Has one product placed; `others` come after it. `settle` is told what has become of it. */
function taskFor(
  planting: Planting,
  target: Target,
  others: readonly Target[],
  settle: (state: ItemState) => void,
): PictureTask {
  const { card, workedOn, engine, size, room, mode, wanted } = planting;
  const { engineId, model } = engine;
  const { id } = target;
  let item = target.item;
  return {
    name: nameOf(item),
    size: { width: cardWidth(size.width, size.height), height: NODE_CARD_H },
    verb: '软装植入中',
    recipe: { plants: item.id, engineId, model },
    id,
    async prepare({ scope }) {
      const now = await asWantedNow(planting, target);
      if (!now) return null;
      if (!now.product) throw new Error(UNREADABLE);
      item = now.item;
      expect(card.vdId, [now, ...others]);
      const { base } = planting;
      const { box } = item;
      const area = { picture: base.picture, ...(box ? areaWithin(box, size) : wholeArea()) };
      const { asked, finish } = await prepareMaskedEdit(scope, area, engine, wanted);
      const parts = box ? {} : { maskDataURL: undefined, inpaintOverlayDataURL: undefined };
      // Where the one before still stands in its place, there would be two.
      const isThere = !!box && isSame(box, item.replaces) && base.shows.includes(item.id);
      const context = { hasMask: !!box, isMarked: !!box && !!asked.inpaintOverlayDataURL };
      const request = {
        ...asked,
        ...parts,
        productReferenceDataURL: now.product,
        planMode: !!box && base.type === 'plan',
        prompt: softPlantPrompt(item, { spaceType: base.type, mode: isThere ? 'replace' : mode }, context),
      };
      return { engineId, model, finish, request };
    },
    describe: () => ({
      room,
      source: card.vdId,
      workedOn,
      label: `软装植入 · ${item.name || item.category || '商品'}`,
      toolKind: 'softplant',
      edge: { from: card.vdId, port: 'source', role: 'flow' },
    }),
    arrived(placed) {
      const { type, shows } = planting.base;
      planting.base = { picture: pictureOf(placed), type: item.box ? type : 'concept', shows };
      settle({ status: 'done', resultId: id, error: '' });
    },
    failed(failure) {
      const waits = failure instanceof Undelivered;
      const error = waits ? '图片已经生成，还没有送到画布：在失败卡片上取回' : explainShortly(failure);
      settle({ status: 'failed', resultId: waits ? id : '', error });
    },
  };
}

function pictureOf(placed: Placed): ShownPicture {
  const source = 'name' in placed ? String(placed.name) : mediaNodeSource(placed.node);
  return { source, ...UPRIGHT };
}

/** Behind a long name, a card has no room to say how far it is. */
function shortened(name = ''): string {
  const letters = [...name];
  return letters.length > NAME_LENGTH ? `${letters.slice(0, NAME_LENGTH).join('')}…` : name;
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
    // What has left the canvas with its pictures is in none of those that come now.
    items: asSeen(config).map((item) => {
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
