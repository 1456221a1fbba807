import type { Card } from '../../canvas/cards/card';
import { isComparableNode } from '../../canvas/editing/selection/selection';
import { picturesGiven } from '../../canvas/graph/given-pictures';
import { isOnCanvas } from '../../canvas/kinds/groups/group-node';
import { pictureName, UNNAMED_PICTURE } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { type ShownPicture, shownPicture } from '../../canvas/stage/media/outputs';
import { UPRIGHT } from '../../canvas/stage/media/pictures';
import { mediaNodeSource, mediaNodeTransform } from '../../canvas/stage/media/sources';
import { presentNode } from '../../canvas/stage/merged-nodes';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { isUpright } from '../../contract/turned';
import { camerasAt } from '../../generation/cameras';
import {
  describedBy,
  type ItemState,
  inSpace,
  laidOn,
  type Placement,
  type SoftPlantConfig,
  type SoftPlantItem,
  type SpaceType,
  softPlantItemDefaults,
} from './planting';

/** Places products in the picture of a space, one after the other. */
export type SoftPlantNode = Card<{ vdSoftPlant: SoftPlantConfig }>;

const MOST_PRODUCTS = 8;
const MOST_OTHERS = 24;

export function isSoftPlantNode(node: CanvasNode | null | undefined): node is SoftPlantNode {
  return node?.vdType === 'softplant';
}

/**
 * The picture of the space that is connected with a card. Of several, it is the one that the user has worked on: others come
 * before it while a generator works.
 */
export function softPlantSourceNode(card: CanvasNode): CanvasNode | undefined {
  const sources = softPlantSources(card, 'source');
  const { source } = editors.get(card.vdId)?.space() ?? ((isSoftPlantNode(card) && card.vdSoftPlant.space) || {});
  return sources.find((node) => mediaNodeSource(node) === source) ?? sources[0];
}

/** The pictures at an input of a card, in the order in which they were connected; of a generator, those that it has made last. */
export function softPlantSources(card: CanvasNode, port: 'source' | 'product'): CanvasNode[] {
  const most = port === 'source' ? Infinity : MOST_PRODUCTS;
  return camerasAt(card, port, Infinity).nodes.filter(isComparableNode).slice(0, most);
}

/** The node whose picture shows a product; none for anything else, and once it has gone. */
export function softPlantSourceRecord(id: string): CanvasNode | undefined {
  const node = presentNode(id);
  return node && isComparableNode(node) ? node : undefined;
}

export function softPlantItemHasImage({ productImage, productThumb, sourceNodeId }: SoftPlantItem): boolean {
  return !!productImage || !!productThumb || !!pictureOnCanvas(sourceNodeId);
}

export function softPlantReadyItems({ items }: SoftPlantConfig): SoftPlantItem[] {
  return items.filter(softPlantItemHasImage);
}

/** Those that the next run places. */
export function softPlantPendingItems(config: SoftPlantConfig): SoftPlantItem[] {
  return softPlantReadyItems(config).filter(({ status }) => status !== 'done');
}

/** How far a product is, for the user. */
export function softPlantItemStatus(item: SoftPlantItem): { key: string; label: string } {
  if (item.status === 'done') return { key: 'done', label: '已植入' };
  if (item.status === 'failed') return { key: 'failed', label: '失败' };
  return softPlantItemHasImage(item) ? { key: 'pending', label: '待生成' } : { key: 'empty', label: '缺商品图' };
}

/** The products of a card as they stand now, in the picture of the space that is connected. */
export function plantingOf(card: SoftPlantNode): SoftPlantConfig {
  const config = notedPlanting(card);
  return { ...config, items: asSeen(config) };
}

/** The same as runs have noted it, whichever of their pictures are on the canvas. An undo that kept what is seen would lose that. */
export function notedPlanting(card: SoftPlantNode): SoftPlantConfig {
  const space = shownPicture(softPlantSourceNode(card));
  const config = space ? inSpace(card.vdSoftPlant, space) : card.vdSoftPlant;
  if (config.spaceType === 'plan') return laidOn(config, isDrawnAnew(asSeen(config), config.placed));
  // Whatever it is called by then: places stay where they were drawn.
  return { ...config, isRendered: config.isRendered || undefined };
}

/** How far the products are by the pictures on the canvas. */
export function asSeen({ items, placed }: SoftPlantConfig): SoftPlantItem[] {
  return items.map((item) => ({ ...item, ...stateOnCanvas(item, placed) }));
}

/** Whether all of a space has been drawn anew in one of these pictures, or in one that has gone since: the later ones show it. */
function isDrawnAnew(items: readonly SoftPlantItem[], placed: readonly Placement[]): boolean {
  return standing(items, placed).some(({ isWhole }) => isWhole);
}

/** What can be seen on the canvas: where a product's own picture has gone, it is in a later one. */
function standing(items: readonly SoftPlantItem[], placed: readonly Placement[]): Placement[] {
  const done = new Set(items.flatMap(({ status, resultId }) => (status === 'done' ? resultId : [])));
  return placed.filter(({ id }) => done.has(id) || isOnCanvas(id));
}

/**
 * What the pictures on the canvas say of a product: one can have come while nobody could take note of it, or have left with an
 * undo. A later picture has all in it that was placed before.
 */
function stateOnCanvas({ status, resultId }: SoftPlantItem, placed: readonly Placement[]): Partial<SoftPlantItem> {
  if (!resultId) return {};
  if (isOnCanvas(resultId)) return { status: 'done', error: '' };
  const ordered = placed.findIndex(({ id }) => id === resultId);
  const isGone = status === 'done' && ordered >= 0 && !placed.slice(ordered).some(({ id }) => isOnCanvas(id));
  return isGone ? { status: 'pending' } : {};
}

/** What is being edited of a card. */
interface Edits {
  /** The picture that the user has before him. */
  space(): SoftPlantConfig['space'];
  /** Puts the rest onto the card: a run asks for that before it places the next product. */
  write(): void;
}

/** By the ids of their cards. */
const editors = new Map<string, Edits>();

/** Answers how to end it. */
export function followEdits(cardId: string, edits: Edits): () => void {
  editors.set(cardId, edits);
  return () => void editors.delete(cardId);
}

export function takeEdits(cardId: string): void {
  editors.get(cardId)?.write();
}

/** Changes what is noted of the products of a card, which is found by its id. */
export function changePlanting(id: string, change: (config: SoftPlantConfig) => SoftPlantConfig): void {
  const card = nodeById(id);
  if (!isSoftPlantNode(card)) return;
  redrawAround([card], () => {
    card.vdSoftPlant = change(notedPlanting(card));
  });
}

/**
 * Notes what has become of an order, in the picture of a space that it was for: another one can be connected by now. A product
 * that the user wants elsewhere since then no longer waits for it.
 */
export function settlePlacement(cardId: string, order: string, state: ItemState): void {
  const card = nodeById(cardId);
  if (!isSoftPlantNode(card)) return;
  const { vdSoftPlant: config } = card;
  const settled = <Space extends Pick<SoftPlantConfig, 'items'>>(space: Space): Space => ({
    ...space,
    items: space.items.map((item) => (item.resultId === order ? { ...item, ...state } : item)),
  });
  redrawAround([card], () => {
    card.vdSoftPlant = { ...settled(config), earlier: config.earlier.map(settled) };
  });
}

/** What the next product is placed in. */
export interface Base {
  picture: ShownPicture;
  /** What it shows. */
  type: SpaceType;
  /** The products that stand in it already. */
  shows: readonly string[];
}

/**
 * The latest picture of a space in which products were placed, or the space itself. The last of them, placed once more, would
 * stand there twice: it begins with the picture before, where that shows all others.
 */
export function softPlantBase(card: SoftPlantNode, targets: readonly SoftPlantItem[]): Base | null {
  const { space, spaceType, items, placed } = plantingOf(card);
  const last = placementsBefore(card, targets).at(-1)?.id;
  const source = pictureOnCanvas(last);
  // Turned on the canvas, it still lies as the boxes do.
  const picture = source ? { source, ...UPRIGHT } : space;
  const shown = placed.slice(0, placed.findIndex(({ id }) => id === last) + 1);
  const type = isDrawnAnew(items, shown) ? 'concept' : spaceType;
  return picture && { picture, type, shows: shown.map(({ item }) => item) };
}

function placementsBefore(card: SoftPlantNode, targets: readonly SoftPlantItem[]): Placement[] {
  const { items, placed } = plantingOf(card);
  const chain = standing(items, placed);
  const last = chain.findLastIndex(({ item }) => !targets.some(({ id }) => id === item));
  if (last < 0) return [];
  return chain.slice(0, chain.findIndex(({ id }, place) => place >= last && pictureOnCanvas(id)) + 1);
}

/** Whether a product still stands where it was once it has been placed anew: only such a picture shows all others. */
export function staysWhenPlacedAgain(card: SoftPlantNode, item: SoftPlantItem): boolean {
  return placementsBefore(card, [item]).some((placement) => placement.item === item.id);
}

/** The stored picture of a node, also of one that is merged into a card; empty when it is not on the canvas. */
export function pictureOnCanvas(id = ''): string {
  return mediaNodeSource(presentNode(id));
}

/** The node that shows the space with all that was placed in it, as the boxes lie on it. */
export function softPlantShownNode(card: SoftPlantNode): CanvasNode | undefined {
  const latest = nodeById(placementsBefore(card, []).at(-1)?.id);
  return latest && isUpright(mediaNodeTransform(latest)) ? latest : softPlantSourceNode(card);
}

/** Adds a row for each connected product that has none, and that the user has not taken off the list. Answers how many. */
export function syncSoftPlantProductSlots(card: CanvasNode, config: SoftPlantConfig): number {
  const known = new Set([...config.items.map(({ sourceNodeId }) => sourceNodeId), ...config.dropped]);
  const added = softPlantSources(card, 'product').filter(({ vdId }) => !known.has(vdId));
  const ids = config.items.map(({ id }) => id);
  for (const node of added) {
    const item = itemShownBy(node);
    // Offered anew, or by another computer, it is the same row.
    const id = `sp-${node.vdId}`;
    config.items.push(ids.includes(id) ? item : { ...item, id });
  }
  return added.length;
}

/** The products of a new card that these pictures feed: the first one shows the space. */
export function itemsShownBy(from: readonly CanvasNode[]): SoftPlantItem[] {
  return from.slice(1).flatMap(picturesGiven).slice(0, MOST_PRODUCTS).map(itemShownBy);
}

/** The product that a picture of the canvas shows. */
export function itemShownBy(node: CanvasNode): SoftPlantItem {
  const said = describedBy(labelOf(node));
  return softPlantItemDefaults({ ...said, said, sourceNodeId: node.vdId });
}

/** What the user, or its file, calls a picture; empty where neither does. */
export function labelOf(node: CanvasNode): string {
  const name = pictureName(node);
  return name.startsWith(UNNAMED_PICTURE) ? '' : name;
}

/**
 * The pictures of the canvas that can show a product, those that are connected first. Of many others, they are the last ones:
 * a project begins with the photographs of its rooms.
 */
export function softPlantProductCandidates(card: CanvasNode): { linked: CanvasNode[]; others: CanvasNode[] } {
  const linked = softPlantSources(card, 'product');
  const taken = new Set([...linked, softPlantSourceNode(card)]);
  const others = canvasNodes().filter((node) => isComparableNode(node) && !taken.has(node));
  return { linked, others: others.slice(-MOST_OTHERS) };
}
