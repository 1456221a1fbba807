import { type Box, sharedBox } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';

/** Where something stands on the way from a photograph to a proposal, from the left to the right of the node in the middle. */
export type Stage = 'structure' | 'references' | 'results' | 'side' | 'enhanced' | 'layers' | 'design';

/** A node to be placed, with what its stage sorts it by. */
export interface Member extends Box {
  id: string;
  stage: Stage;
  order: readonly number[];
}

type Group = (Member & Point)[];

const GAP = 56;
const DOWN = 48;

/** A group gives way to others by multiples of this, and leaves at least so much between them. */
const STEP = 40;
const AIR = 24;

const GRIDS: readonly Stage[] = ['structure', 'results', 'enhanced'];

/** The order in which groups take their places. */
const IN_TURN: readonly Stage[] = ['structure', 'references', 'results', 'side', 'enhanced', 'layers', 'design'];

/**
 * Places all that hangs together around one node, which stays: what it works with on its left, what comes of it on its
 * right. A group gives way to nodes that have nothing to do with it. Answers the new upper left corners.
 */
export function stageLayout(hub: Box, members: readonly Member[], others: readonly Box[]): Map<string, Point> {
  const groups = new Map<Stage, Group>();
  for (const stage of IN_TURN) {
    const own = members.filter((member) => member.stage === stage).toSorted(byOrder);
    if (own.length > 0) groups.set(stage, GRIDS.includes(stage) ? grid(own) : stack(own));
  }
  const middle = hub.y + hub.height / 2;
  for (const group of groups.values()) shift(group, 0, middle - heightOf(group) / 2);

  let left = hub.x;
  for (const stage of ['references', 'structure'] as const) {
    const group = groups.get(stage);
    if (!group) continue;
    left -= GAP + widthOf(group);
    shift(group, left, 0);
  }
  let right = hub.x + hub.width + GAP;
  const [results, side] = [groups.get('results'), groups.get('side')];
  if (side) {
    shift(side, right, 0);
    if (results) shift(side, 0, topOf(results) - DOWN - (topOf(side) + heightOf(side)));
  }
  for (const stage of ['results', 'enhanced', 'layers', 'design'] as const) {
    const group = groups.get(stage);
    if (!group) continue;
    shift(group, right, 0);
    right += widthOf(group) + GAP;
  }

  const taken = [...others];
  const places = new Map<string, Point>();
  for (const group of groups.values()) {
    giveWay(group, taken);
    taken.push(...group);
    for (const { id, x, y } of group) places.set(id, { x: Math.round(x), y: Math.round(y) });
  }
  return places;
}

/** Moves a group down until nothing lies under it. */
function giveWay(group: Group, taken: readonly Box[]): void {
  for (let down = overlap(group, taken); down > 0; down = overlap(group, taken)) {
    shift(group, 0, Math.ceil((down + AIR) / STEP) * STEP);
  }
}

/** How far down a group has to go at least until nothing of it lies on what it lies on now. */
function overlap(group: Group, taken: readonly Box[]): number {
  const bounds = { x: leftOf(group), y: topOf(group), width: widthOf(group), height: heightOf(group) };
  const near = taken.filter((other) => sharedBox(bounds, other));
  let most = 0;
  for (const member of group) {
    for (const other of near) if (sharedBox(member, other)) most = Math.max(most, other.y + other.height - member.y);
  }
  return most;
}

function byOrder(one: Member, other: Member): number {
  const place = one.order.findIndex((value, at) => value !== other.order[at]);
  return place < 0 ? 0 : (one.order[place] ?? 0) - (other.order[place] ?? 0);
}

/** In cells of one size, each member in the middle of its own. */
function grid(members: readonly Member[]): Group {
  const columns = members.length === 1 ? 1 : members.length < 5 ? 2 : 3;
  const width = Math.max(...members.map((member) => member.width));
  const height = Math.max(...members.map((member) => member.height));
  return members.map((member, index) => ({
    ...member,
    x: (index % columns) * (width + GAP) + (width - member.width) / 2,
    y: Math.floor(index / columns) * (height + DOWN) + (height - member.height) / 2,
  }));
}

function stack(members: readonly Member[]): Group {
  const width = Math.max(...members.map((member) => member.width));
  let y = 0;
  return members.map((member) => {
    const placed = { ...member, x: (width - member.width) / 2, y };
    y += member.height + DOWN;
    return placed;
  });
}

function shift(group: Group, x: number, y: number): void {
  for (const member of group) {
    member.x += x;
    member.y += y;
  }
}

const topOf = (group: Group) => Math.min(...group.map(({ y }) => y));
const heightOf = (group: Group) => Math.max(...group.map(({ y, height }) => y + height)) - topOf(group);
const leftOf = (group: Group) => Math.min(...group.map(({ x }) => x));
const widthOf = (group: Group) => Math.max(...group.map(({ x, width }) => x + width)) - leftOf(group);
