import { grouped } from '../../../contract/grouped';
import type { Point } from '../../stage/view/view';
import { asRead } from '../selection/reading-order';
import { inRows } from './in-rows';
import { type GridPicture, type PictureBlock, pictureGrid, together } from './picture-grid';

/** Something to be arranged. */
export interface ArrangedItem extends GridPicture {
  isPicture: boolean;
  /** Nothing is made from it, but at most with it: a light, a style, a book. */
  isBeside?: boolean;
}

/** What an item feeds, by their ids. */
export type FeedingPair = readonly [from: string, to: string];

/** The ids of the items that feed an item, or that it feeds. */
type Relatives = ReadonlyMap<string, readonly string[]>;

interface Feeding {
  parents: Relatives;
  children: Relatives;
  /** When an item was connected first, among all others: the first photograph is the first camera. */
  turns: ReadonlyMap<string, number>;
}

const LAYER_GAP = 150;
const COLUMN_GAP = 56;
const ITEM_GAP = 54;
const BLOCK_GAP = { across: 120, down: 110 };

/** So many pictures that are connected with nothing stand together, by their rooms, rather than each for itself. */
const MANY = 9;

/**
 * Lays items out by what they feed: inputs on the left, results on the right, each separate workflow as a block of its
 * own, and the blocks in rows. Answers the new upper left corner of each, the whole beginning where it began before.
 * `viewShape` is the view's width for its height.
 */
export function dependencyLayout(
  items: readonly ArrangedItem[],
  pairs: readonly FeedingPair[],
  viewShape = 16 / 9,
): Map<string, Point> {
  const corner = cornerOf(items);
  const ids = new Set(items.map(({ id }) => id));
  const inside = pairs.filter(([from, to]) => ids.has(from) && ids.has(to));
  const children = grouped(inside);
  const parents = grouped(inside.map(([from, to]) => [to, from]));
  const feeding = { parents, children, turns: new Map([...children.keys()].map((id, turn) => [id, turn])) };
  const found = components(items, pairs);
  const loose = found.filter(isLoose).flat();
  const isTogether = loose.length >= MANY;
  const blocks = asTheyStand(found.filter((members) => !isTogether || !isLoose(members))).map((members) => {
    const own = members.flatMap(({ id }) => (children.get(id) ?? []).map((child): FeedingPair => [id, child]));
    return blockAround({ members, pairs: own, feeding, viewShape });
  });
  if (isTogether) blocks.push(pictureGrid(loose, viewShape));
  const places = new Map<string, Point>();
  for (const { block, x, y } of inRows(blocks, { gap: BLOCK_GAP, viewShape })) {
    for (const [id, place] of block.places) {
      places.set(id, { x: Math.round(corner.x + x + place.x), y: Math.round(corner.y + y + place.y) });
    }
  }
  return places;
}

/** From the top to the bottom, and from left to right. */
function asTheyStand(groups: readonly ArrangedItem[][]): ArrangedItem[][] {
  return groups
    .map((members) => ({ members, at: cornerOf(members) }))
    .sort((one, other) => (Math.abs(one.at.y - other.at.y) > 1 ? one.at.y - other.at.y : one.at.x - other.at.x))
    .map(({ members }) => members);
}

/**
 * What only holds several workflows together: before them, as one light for the rooms of a flat, and behind them, as the book
 * that shows them all. What hangs on nothing else belongs to it, as the sample of a material.
 */
function holdersIn({ members, pairs, feeding: { parents, children } }: Whole): ReadonlySet<string> {
  const relativesOf = (id: string) => [parents, children].flatMap((relatives) => relatives.get(id) ?? []);
  const isHolder = ({ id, isPicture, isBeside }: ArrangedItem) => isBeside && !(isPicture && parents.has(id));
  const held = new Map(members.filter(isHolder).map(({ id }) => [id, new Set<unknown>()]));
  if (held.size === 0) return new Set();
  const others = members.filter(({ id }) => !held.has(id));
  for (const workflow of components(others, pairs)) {
    if (workflow.length === 1) continue;
    for (const next of workflow.flatMap(({ id }) => relativesOf(id))) held.get(next)?.add(workflow);
  }
  const holds = (id: string) => (held.get(id)?.size ?? 0) > 1;
  return new Set([...held.keys()].filter((id) => holds(id) || relativesOf(id).every(holds)));
}

interface Whole {
  members: readonly ArrangedItem[];
  pairs: readonly FeedingPair[];
  feeding: Feeding;
  viewShape: number;
}

/**
 * The workflows stay blocks of their own, in about the shape of the view. What all of them are made with stands on their left,
 * and what gathers them on their right.
 */
function blockAround(whole: Whole): PictureBlock {
  const { members, pairs, feeding, viewShape } = whole;
  const held = holdersIn(whole);
  if (held.size === 0) return blockOf(members, feeding);
  const workflows = asTheyStand(
    components(
      members.filter(({ id }) => !held.has(id)),
      pairs,
    ),
  ).map((workflow) => blockOf(workflow, feeding));
  const between = together(inRows(workflows, { gap: BLOCK_GAP, viewShape }));
  const holders = members.filter(({ id }) => held.has(id));
  const isFirst = ({ id }: ArrangedItem) =>
    !feeding.parents.has(id) || feeding.children.get(id)?.some((child) => !held.has(child));
  const first = holders.filter(isFirst);
  const last = holders.filter((item) => !isFirst(item));
  const row = [
    ...(first.length ? [blockOf(first, feeding)] : []),
    between,
    ...(last.length ? [blockOf(last, feeding)] : []),
  ];
  const highest = Math.max(...row.map(({ height }) => height));
  let x = 0;
  return together(
    row.map((block) => {
      const place = { x, y: (highest - block.height) / 2, block };
      x += block.width + LAYER_GAP;
      return place;
    }),
  );
}

/** Whether it is a picture that is connected with nothing. */
function isLoose([only, ...others]: readonly ArrangedItem[]): boolean {
  return !!only?.isPicture && others.length === 0;
}

function cornerOf(items: readonly ArrangedItem[]): Point {
  return { x: Math.min(...items.map(({ x }) => x)), y: Math.min(...items.map(({ y }) => y)) };
}

/** The groups of items that hang together, each in the order in which the items are given. */
function components(items: readonly ArrangedItem[], pairs: readonly FeedingPair[]): ArrangedItem[][] {
  const byId = new Map(items.map((item) => [item.id, item]));
  const neighbours = new Map<string, string[]>(items.map(({ id }) => [id, []]));
  for (const [from, to] of pairs) {
    neighbours.get(from)?.push(to);
    neighbours.get(to)?.push(from);
  }
  const order = new Map(items.map((item, place) => [item, place]));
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
    return [members.sort((one, other) => (order.get(one) ?? 0) - (order.get(other) ?? 0))];
  });
}

function blockOf(members: readonly ArrangedItem[], feeding: Feeding): PictureBlock {
  const places = new Map<string, Point>();
  const sizes = new Map(members.map((item) => [item.id, item]));
  // What stands in another block has no place in this one.
  const inside = (relatives: Relatives): Relatives =>
    new Map(members.map(({ id }) => [id, (relatives.get(id) ?? []).filter((other) => sizes.has(other))]));
  const [parents, children] = [inside(feeding.parents), inside(feeding.children)];
  const middle = (id: string) => (places.get(id)?.y ?? 0) + (sizes.get(id)?.height ?? 0) / 2;

  const layers = layersOf(members, parents, children).map((layer) => ({
    pictures: layer.filter(({ isPicture }) => isPicture),
    others: layer.filter(({ isPicture }) => !isPicture),
  }));
  let left = 0;
  for (const { pictures, others } of layers) {
    const wish = (item: ArrangedItem) =>
      mean((parents.get(item.id) ?? []).filter((id) => places.has(id)).map(middle)) ??
      (item.isPicture ? (feeding.turns.get(item.id) ?? 0) : item.y + item.height / 2);
    for (const [group, columns] of [
      [pictures, Math.ceil(Math.sqrt(pictures.length))],
      [others, 1],
    ] as const) {
      if (group.length === 0) continue;
      const [width, height] = [
        Math.max(...group.map((item) => item.width)),
        Math.max(...group.map((item) => item.height)),
      ];
      for (const [index, { item }] of sortedBy(asRead(group), wish).entries()) {
        places.set(item.id, {
          x: Math.round(left + (index % columns) * (width + COLUMN_GAP) + (width - item.width) / 2),
          y: Math.round(Math.floor(index / columns) * (height + ITEM_GAP) + (height - item.height) / 2),
        });
      }
      left += columns * (width + COLUMN_GAP);
    }
    left += LAYER_GAP - COLUMN_GAP;
  }

  // Back to the left: what feeds others stands level with them, pictures all together.
  for (const { pictures, others } of layers.slice(0, -1).toReversed()) {
    const levelOf = (items: readonly ArrangedItem[]) =>
      mean(items.flatMap(({ id }) => children.get(id) ?? []).map(middle));
    const level = levelOf(pictures);
    if (level !== undefined) {
      const tops = pictures.map(({ id }) => places.get(id)?.y ?? 0);
      const bottoms = pictures.map(({ height }, index) => (tops[index] ?? 0) + height);
      const [top, bottom] = [Math.min(...tops), Math.max(...bottoms)];
      const down = Math.max(0, Math.round(level - (bottom - top) / 2)) - top;
      for (const { id } of pictures) places.set(id, { x: places.get(id)?.x ?? 0, y: (places.get(id)?.y ?? 0) + down });
    }
    const wish = (item: ArrangedItem) => {
      const own = levelOf([item]);
      return own === undefined ? (places.get(item.id)?.y ?? 0) : own - item.height / 2;
    };
    let floor = 0;
    for (const { item, wished } of sortedBy(others, wish)) {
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
