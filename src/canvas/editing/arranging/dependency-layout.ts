import { grouped } from '../../../contract/grouped';
import type { Box } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { inRows } from './rows';

/** Something to be arranged. */
export interface ArrangedItem extends Box {
  id: string;
}

/** What an item feeds, by their ids. */
export type FeedingPair = readonly [from: string, to: string];

/** The ids of the items that feed an item, or that it feeds. */
type Relatives = ReadonlyMap<string, readonly string[]>;

/** Items that hang together, with their places within the block. */
interface Block {
  places: Map<string, Point>;
  width: number;
  height: number;
}

const LAYER_GAP = 150;
const COLUMN_GAP = 56;
const ITEM_GAP = 54;
const BLOCK_GAP = { across: 120, down: 110 };

/**
 * Lays items out by what they feed: inputs on the left, results on the right, each separate workflow as a block of its
 * own, and the blocks in rows. Answers the new upper left corner of each, the whole beginning where it began before.
 */
export function dependencyLayout(items: readonly ArrangedItem[], pairs: readonly FeedingPair[]): Map<string, Point> {
  const corner = cornerOf(items);
  const ids = new Set(items.map(({ id }) => id));
  const inside = pairs.filter(([from, to]) => ids.has(from) && ids.has(to));
  const children = grouped(inside);
  const parents = grouped(inside.map(([from, to]) => [to, from]));
  const blocks = components(items, pairs)
    .map((members) => ({ members, at: cornerOf(members) }))
    .sort((one, other) => (Math.abs(one.at.y - other.at.y) > 1 ? one.at.y - other.at.y : one.at.x - other.at.x))
    .map(({ members }) => blockOf(members, parents, children));
  const places = new Map<string, Point>();
  for (const { block, x, y } of inRows(blocks, { gap: BLOCK_GAP })) {
    for (const [id, place] of block.places) {
      places.set(id, { x: Math.round(corner.x + x + place.x), y: Math.round(corner.y + y + place.y) });
    }
  }
  return places;
}

function cornerOf(items: readonly ArrangedItem[]): Point {
  return { x: Math.min(...items.map(({ x }) => x)), y: Math.min(...items.map(({ y }) => y)) };
}

/** The groups of items that hang together, each in the order in which a walk from its first one meets them. */
function components(items: readonly ArrangedItem[], pairs: readonly FeedingPair[]): ArrangedItem[][] {
  const byId = new Map(items.map((item) => [item.id, item]));
  const neighbours = new Map<string, string[]>(items.map(({ id }) => [id, []]));
  for (const [from, to] of pairs) {
    neighbours.get(from)?.push(to);
    neighbours.get(to)?.push(from);
  }
  const met = new Set<ArrangedItem>();
  return items.flatMap((start) => {
    if (met.has(start)) return [];
    met.add(start);
    const members = [start];
    // It grows while it is walked.
    for (const { id } of members) {
      for (const neighbour of neighbours.get(id) ?? []) {
        const item = byId.get(neighbour);
        if (!item || met.has(item)) continue;
        met.add(item);
        members.push(item);
      }
    }
    return [members];
  });
}

function blockOf(members: readonly ArrangedItem[], parents: Relatives, children: Relatives): Block {
  const places = new Map<string, Point>();
  const sizes = new Map(members.map((item) => [item.id, item]));
  const middle = (id: string) => (places.get(id)?.y ?? 0) + (sizes.get(id)?.height ?? 0) / 2;

  const layers = layersOf(members, parents, children);
  let left = 0;
  for (const layer of layers) {
    const wish = (item: ArrangedItem) =>
      mean((parents.get(item.id) ?? []).filter((id) => places.has(id)).map(middle)) ?? item.y + item.height / 2;
    const columns = Math.ceil(Math.sqrt(layer.length));
    const [width, height] = [
      Math.max(...layer.map((item) => item.width)),
      Math.max(...layer.map((item) => item.height)),
    ];
    for (const [index, { item }] of sortedBy(layer, wish).entries()) {
      places.set(item.id, {
        x: Math.round(left + (index % columns) * (width + COLUMN_GAP) + (width - item.width) / 2),
        y: Math.round(Math.floor(index / columns) * (height + ITEM_GAP) + (height - item.height) / 2),
      });
    }
    left += columns * width + (columns - 1) * COLUMN_GAP + LAYER_GAP;
  }

  // Back to the left: what feeds others stands level with them.
  for (const layer of layers.slice(0, -1).toReversed()) {
    const wish = (item: ArrangedItem) => {
      const level = mean((children.get(item.id) ?? []).map(middle));
      return level === undefined ? (places.get(item.id)?.y ?? 0) : level - item.height / 2;
    };
    let floor = 0;
    for (const { item, wished } of sortedBy(layer, wish)) {
      const y = Math.max(floor, Math.round(wished));
      places.set(item.id, { x: places.get(item.id)?.x ?? 0, y });
      floor = y + item.height + ITEM_GAP;
    }
  }

  const top = Math.min(...[...places.values()].map(({ y }) => y));
  for (const place of places.values()) place.y -= top;
  const bottoms = members.map(({ id, height }) => (places.get(id)?.y ?? 0) + height);
  return { places, width: Math.max(1, left - LAYER_GAP), height: Math.max(1, ...bottoms) };
}

/** The items by the longest way that leads to them; those of a circle stand in front. */
function layersOf(members: readonly ArrangedItem[], parents: Relatives, children: Relatives): ArrangedItem[][] {
  const waiting = new Map(members.map(({ id }) => [id, parents.get(id)?.length ?? 0]));
  const depths = new Map<string, number>();
  const ready = members.filter(({ id }) => waiting.get(id) === 0).map(({ id }) => id);
  for (const id of ready) {
    const depth = depths.get(id) ?? 0;
    depths.set(id, depth);
    for (const to of children.get(id) ?? []) {
      depths.set(to, Math.max(depths.get(to) ?? 0, depth + 1));
      const left = (waiting.get(to) ?? 0) - 1;
      waiting.set(to, left);
      if (left === 0) ready.push(to);
    }
  }
  const layers: ArrangedItem[][] = [];
  for (const item of members) {
    const depth = depths.get(item.id) ?? 0;
    const layer = layers[depth];
    if (layer) layer.push(item);
    else layers[depth] = [item];
  }
  return layers.filter(Boolean);
}

/** The items by their wishes, each of which is worked out once. */
function sortedBy(items: readonly ArrangedItem[], wish: (item: ArrangedItem) => number) {
  return items.map((item) => ({ item, wished: wish(item) })).sort((one, other) => one.wished - other.wished);
}

function mean(values: readonly number[]): number | undefined {
  return values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : undefined;
}
