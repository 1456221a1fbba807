import type { CanvasNode } from '../canvas-node';
import { canvasNodes } from '../node-list';
import { layers } from '../stage';
import { absRect, type Box, fastVisualNodeRect, grownBox, isWithin, middleOf, sharedBox } from './boxes';
import { freeArea } from './free-area';
import { besidePanel, clampGraphNodeWorld, cornerWithin, roomForNodes, seenWorld } from './on-screen';
import { type Point, zoom } from './view';

/*
 * Where new nodes come to lie: in view, and on nothing that is there already. These functions answer the upper left
 * corner of the new node, in the world, and change nothing.
 */

/** Between a node and the one that it comes from, in pixels. */
const GAP_TO_SOURCE = 22;

/** What a node keeps free around itself, in world units. */
const AROUND = 14;

/** How much farther from others something large lies, where it can. */
const APART = 36;

/** How many rings of places are looked at around the wished one, and how many to its right when these are taken. */
const RINGS = 12;
const TO_THE_RIGHT = 40;

/** What new nodes leave free on the left, where the tool rail floats, and on the other sides, in pixels. */
const RAIL = 92;
const MARGIN = 18;

/** A place on the grid around the wished one, in steps. */
type Step = readonly [right: number, down: number];

/** Ring after ring, each row by row. */
const IN_RINGS: readonly Step[] = Array.from({ length: RINGS + 1 }, (_, ring) => ringOfSteps(ring)).flat();

const NEAREST_FIRST: readonly Step[] = [
  ...IN_RINGS.toSorted(([x1, y1], [x2, y2]) => x1 ** 2 + y1 ** 2 - (x2 ** 2 + y2 ** 2)),
  ...Array.from({ length: TO_THE_RIGHT }, (_, place): Step => [place + 1, 0]),
];

/** How far to the right and down a new node gives way to one that it would hide, in world units. */
const ASIDE = 40;

const coming: (() => readonly Box[])[] = [];

/** Whoever shows where nodes will be, while they are still being made, tells it here: that place is taken. */
export function registerComingNodes(boxes: () => readonly Box[]): void {
  coming.push(boxes);
}

/** Beside the node that the new one comes from: on its right, below, above or on its left. `moving` is the new one itself. */
export function toolNodePlacement(source: CanvasNode, width = 240, height = 92, moving?: CanvasNode): Point {
  const gap = GAP_TO_SOURCE / zoom();
  const from = drawnRect(source);
  const [right, below] = [from.x + from.width + gap, from.y + from.height + gap];
  const sides = [
    { x: right, y: from.y },
    { x: from.x, y: below },
    { x: from.x, y: from.y - height - gap },
    { x: from.x - width - gap, y: from.y },
    { x: right, y: below },
  ];
  // Seen from near by the gap is narrow, and must still lie outside what the source keeps free.
  const taken = takenBoxes(Math.min(10, gap / 2), moving);
  const room = roomForNodes();
  const free = sides.map((at) => ({ ...at, width, height })).find((box) => isWithin(box, room) && isFree(box, taken));
  return free ? { x: free.x, y: free.y } : clampGraphNodeWorld({ x: right, y: from.y }, width, height);
}

/**
 * At the wished place, or near it where that is taken: also by `others` that are about to come, but not by `moving`, the node
 * that looks for a place. What feeds another node comes no farther to the right than it wishes.
 */
export function findFreeNodePlacement(
  desired: Point = { x: 0, y: 0 },
  nodeWidth = 320,
  nodeHeight = 200,
  { moving, others = [], feeds }: { moving?: CanvasNode | undefined; others?: readonly Box[]; feeds?: boolean } = {},
): Point {
  const [width, height] = [Math.max(80, Math.round(nodeWidth)), Math.max(60, Math.round(nodeHeight))];
  const gap = Math.max(24, 28 / Math.max(0.25, zoom()));
  const taken = [...takenBoxes(undefined, moving), ...others.map((box) => grownBox(box, AROUND))];
  const safe = safeArea();
  const boxAt = ([right, down]: Step): Box => ({
    x: desired.x + right * (width + gap),
    y: desired.y + down * (height + gap),
    width,
    height,
  });
  const isOnSide = ([right]: Step) => !feeds || right <= 0;
  const step =
    IN_RINGS.find((each) => isOnSide(each) && isWithin(boxAt(each), safe) && isFree(boxAt(each), taken)) ??
    NEAREST_FIRST.find((each) => isOnSide(each) && isFree(boxAt(each), taken));
  if (!step) return cornerWithin(safe, { ...desired, width, height });
  const { x, y } = boxAt(step);
  return { x, y };
}

/**
 * Where something large comes to lie that belongs beside `source`: at the wished place, or right beside what is in its way. It
 * is seen where its source is, if there is room, and else lies on its right; farther off only where nothing near is free.
 */
export function nearestFreePlace(wished: Box, source: CanvasNode): Point {
  const { width, height } = wished;
  const safe = absRect(grownBox(freeArea(), -MARGIN));
  const reach = grownBox(wished, Math.max(width, height));
  const taken = takenBoxes().filter((box) => sharedBox(box, reach));
  const inView = { x: Math.floor(safe.x + safe.width - width), y: Math.floor(safe.y + safe.height - height) };
  const far = ({ x, y }: Point) => Math.hypot(x - wished.x, y - wished.y);
  const places = besideAll(taken, wished, inView)
    .filter((box) => isWithin(box, reach))
    .sort((one, other) => far(one) - far(other));
  const isSeen = sharedBox(drawnRect(source), safe);
  const place =
    (isSeen && places.find((box) => isWithin(box, safe) && isFree(box, taken))) ||
    places.find((box) => box.x >= wished.x && isFree(box, taken));
  return place ? { x: place.x, y: place.y } : groupPlace(wished);
}

/** Where a box can lie in line with the wished place, with another one, or right beside what is taken. */
function besideAll(taken: readonly Box[], wished: Box, other: Point): Box[] {
  const { width, height } = wished;
  const columns = taken.flatMap(({ x, width: w }) => [Math.ceil(x + w + APART), Math.floor(x - width - APART)]);
  const rows = taken.flatMap(({ y, height: h }) => [Math.ceil(y + h + APART), Math.floor(y - height - APART)]);
  const [across, down] = [new Set([wished.x, other.x, ...columns]), new Set([wished.y, other.y, ...rows])];
  return [...across].flatMap((x) => [...down].map((y) => ({ x, y, width, height })));
}

/**
 * Where several nodes together come to lie that nobody has given a place: at the wished one or, where they would cover
 * something, right beside all that is in the way, on the side that is nearest. `others` are there already, or will be.
 */
export function groupPlace(
  { x, y, ...size }: Box,
  others: readonly Box[] = [...canvasNodes().map(fastVisualNodeRect), ...comingBoxes()],
): Point {
  const [width, height] = [Math.ceil(size.width), Math.ceil(size.height)];
  const taken = others.map((box) => grownBox(box, APART));
  const inRow = taken.filter((box) => box.y < y + height && box.y + box.height > y);
  const inColumn = taken.filter((box) => box.x < x + width && box.x + box.width > x);
  const across = inRow.map((box): Span => [box.x, box.x + box.width]);
  const down = inColumn.map((box): Span => [box.y, box.y + box.height]);
  const places = [
    { x: freeAfter(x, width, across), y },
    { x, y: freeAfter(y, height, down) },
    { x: freeBefore(x, width, across), y },
    { x, y: freeBefore(y, height, down) },
  ];
  const far = (place: Point) => Math.abs(place.x - x) + Math.abs(place.y - y);
  return places.reduce((nearest, place) => (far(place) < far(nearest) ? place : nearest));
}

type Span = readonly [from: number, to: number];

/** The first place from here on where so much is free. */
function freeAfter(start: number, length: number, taken: readonly Span[]): number {
  let place = start;
  for (const [from, to] of taken.toSorted(([one], [other]) => one - other)) {
    if (from < place + length && to > place) place = Math.ceil(to);
  }
  return place;
}

/** The last place up to here where so much is free. */
function freeBefore(start: number, length: number, taken: readonly Span[]): number {
  const mirrored = taken.map(([from, to]): Span => [-to, -from]);
  return -freeAfter(-start - length, length, mirrored) - length;
}

/** Where a node is to lie, unless something lies there or will: then near it. */
export function freePlaceAt({ x, y, width, height }: Box, moving?: CanvasNode): Point {
  return isTaken({ x, y, width, height }, moving)
    ? findFreeNodePlacement({ x, y }, width, height, { moving })
    : { x, y };
}

/** Whether a new node there would cover another one, or one that is still being made. */
export function isTaken(box: Box, moving?: CanvasNode): boolean {
  const others = canvasNodes().filter((node) => node !== moving);
  return !isFree(box, [...others.map(fastVisualNodeRect), ...comingBoxes()]);
}

/**
 * A point for the middle of something new, at the wished one or a little aside: exactly on another node, the one would
 * hide the other. `own` are new themselves.
 */
export function ownMiddle(wished: Point, own: readonly CanvasNode[] = []): Point {
  const others = canvasNodes()
    .filter((node) => !own.includes(node))
    .map(middleOf);
  const at = { ...wished };
  // Places are stored without fractions.
  while (others.some(({ x, y }) => Math.abs(x - at.x) <= 1 && Math.abs(y - at.y) <= 1)) {
    at.x += ASIDE;
    at.y += ASIDE;
  }
  return at;
}

/** A node with what it keeps free around itself; null while it is not on the canvas. */
export function nodeVisualBox(node: CanvasNode, around = AROUND): Box | null {
  return node.getStage() && grownBox(drawnRect(node), around);
}

function takenBoxes(around = AROUND, moving?: CanvasNode): Box[] {
  const present = canvasNodes().flatMap((node) => (node !== moving && nodeVisualBox(node, around)) || []);
  return [...present, ...comingBoxes().map((box) => grownBox(box, around))];
}

/** Where nodes will be that are still being made. */
export function comingBoxes(): readonly Box[] {
  return coming.flatMap((boxes) => boxes());
}

function isFree(box: Box, taken: readonly Box[]): boolean {
  return !taken.some((other) => sharedBox(box, other));
}

/** With its border. A shadow takes no place: as wide as it is, the next row would count as taken. */
function drawnRect(node: CanvasNode): Box {
  return node.getClientRect({ relativeTo: layers().main, skipShadow: true });
}

function safeArea(): Box {
  const scale = Math.max(0.25, zoom());
  const { x, y, width, height } = besidePanel(seenWorld());
  const [left, margin] = [Math.min(RAIL / scale, 0.18 * width), MARGIN / scale];
  return { x: x + left, y: y + margin, width: width - left - margin, height: height - 2 * margin };
}

function ringOfSteps(ring: number): Step[] {
  const line = Array.from({ length: 2 * ring + 1 }, (_, place) => place - ring);
  return line
    .flatMap((down) => line.map((right): Step => [right, down]))
    .filter(([right, down]) => Math.max(Math.abs(right), Math.abs(down)) === ring);
}
