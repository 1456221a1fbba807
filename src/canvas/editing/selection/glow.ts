import './selection.css';
import type { CanvasNode } from '../../stage/canvas-node';
import { followClear } from '../../stage/clearing';
import { MULTI_GLOW_THRESHOLD } from '../../stage/constants';
import { isSeen } from '../../stage/scene/hiding';
import { selection } from '../../stage/selection';
import { followLostDrawing, followStageSize, layers, screenRatio } from '../../stage/stage';
import { type Box, fastVisualNodeRect, grownBox, pixelBox, sharedBox, stageBox, unionOf } from '../../stage/view/boxes';
import { followView, isSameView, shownView, view } from '../../stage/view/view';
import { cardOnStage, nodeGlowStyle } from './card-on-stage';
import { GLOW_REACH, paintGlow } from './glow-drawing';

/*
 * The glow behind the selected nodes. It is drawn on one canvas over the pictures, from the selection and from where
 * its nodes are now: nothing of it hangs on a node, and nothing has to be hidden or taken away with one.
 */

/** Among more cards than these nobody sees that their glow grows with them until a zoom has ended. */
const MOST_DURING_ZOOM = 200;

let canvas: HTMLCanvasElement | undefined;
let frame = 0;
/** What the glow was last drawn for. `grown` is how much larger than drawn it is shown while a zoom only scales it. */
let drawn = { x: 0, y: 0, scale: 1, grown: 1, cards: 0 };
/** Where each card that is seen to glow was in the world, and for which screen. */
let drawnPlaces: readonly Box[] = [];
let drawnRatio = 0;
/** Nodes in whose place copies are dragged. These carry the glow. */
let dragged: ReadonlySet<CanvasNode> = new Set();

/** Nodes that glow without being selected. */
let offered: readonly CanvasNode[] = [];

export function startGlow(): void {
  canvas = document.createElement('canvas');
  canvas.className = 'selection-glow';
  // Among the stage's own canvases, the glow is panned with what is drawn on them.
  layers().main.getNativeCanvasElement().after(canvas);
  followView('preview', followPreview);
  followView('frame', () => drawGlow(true));
  followStageSize(() => drawGlow());
  followLostDrawing(updateSelectionGlowPositions);
  followClear(updateSelectionGlowPositions);
}

/** Draws the glow where the selected nodes are now, in the next frame. */
export function updateSelectionGlowPositions(): void {
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(() => drawGlow());
}

/**
 * Draws the glow where the selected nodes are, a frame later than usual: where thousands have been selected, their outlines
 * take one for themselves.
 */
export function updateGlowAfterwards(): void {
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(updateSelectionGlowPositions);
}

/** Lets these nodes glow along with the selected ones, and no others. */
export function glowAsOffered(nodes: readonly CanvasNode[] = []): void {
  offered = nodes;
  updateSelectionGlowPositions();
}

/** While copies of these nodes are dragged in their place, there is no glow around the nodes themselves. */
export function hideSelectionGlowsForDrag(nodes: Iterable<CanvasNode>): void {
  dragged = new Set(nodes);
  updateSelectionGlowPositions();
}

/** The drag has ended: the glow is again where the nodes are. */
export function restoreSelectionGlowsAfterDrag(): void {
  hideSelectionGlowsForDrag([]);
}

/**
 * Draws the glow around some nodes onto a picture of them. The picture shows this part of the stage, and its pen goes by
 * the stage's pixels. What is in the hand shines strong.
 */
export function applySelectionGlowToDragClone(
  pen: CanvasRenderingContext2D,
  nodes: readonly CanvasNode[],
  part: Box,
): void {
  const glow = Object.assign(document.createElement('canvas'), { width: part.width, height: part.height });
  const cards = nodes.filter((node) => sharedBox(glowBox(node), part)).flatMap((node) => cardOnStage(node) ?? []);
  paintGlow(glow, cards, { part, isStrong: true, grown: 1 });
  pen.drawImage(glow, part.x, part.y);
}

/** Where a selected node's glow falls on the stage, in pixels. */
export function glowBox(node: CanvasNode, grown = 1): Box {
  return grownBox(pixelBox(fastVisualNodeRect(node)), Math.ceil((GLOW_REACH * nodeGlowStyle(node).blur) / grown));
}

/** A pan that is still going on moves the glow as it is drawn, a zoom only scales it. */
function followPreview(): void {
  const { x, y, scale } = view();
  const isOutOfPlace = x !== drawn.x || y !== drawn.y || scale !== drawn.scale;
  const isOutOfScale = grown() !== drawn.grown && drawn.cards <= MOST_DURING_ZOOM;
  if (isOutOfPlace || isOutOfScale) updateSelectionGlowPositions();
}

function drawGlow(isInEachFrame = false): void {
  const selected = selection();
  const shining = offered.length ? [...new Set([...selected, ...offered])] : selected;
  const now = { ...view(), grown: grown() };
  const seen = stageBox();
  const lit = shining.flatMap((node) => {
    const box = isSeen(node) && !dragged.has(node) && sharedBox(glowBox(node, now.grown), seen);
    return box ? [{ node, box }] : [];
  });
  // Not by whole pixels, as their boxes are: a screen can have finer ones.
  const places = lit.map(({ node }) => fastVisualNodeRect(node));
  const isSame = isSameView(now, drawn) && now.grown === drawn.grown && screenRatio() === drawnRatio;
  // Pictures that come, or a run that goes on, have each frame ask for it.
  if (isInEachFrame && isSame && areSame(places, drawnPlaces)) return;
  cancelAnimationFrame(frame);
  drawn = { ...now, cards: lit.length };
  drawnPlaces = places;
  drawnRatio = screenRatio();
  const part = unionOf(lit.map(({ box }) => box));
  if (!canvas || (!part && !canvas.width)) return;
  // No larger than the glow: that of one picture costs little, and without any it takes no memory.
  const { x, y, width, height } = part ?? { x: 0, y: 0, width: 0, height: 0 };
  const [across, down] = [width, height].map((pixels) => Math.ceil(pixels * screenRatio()));
  if (canvas.width !== across) canvas.width = across ?? 0;
  if (canvas.height !== down) canvas.height = down ?? 0;
  Object.assign(canvas.style, { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` });
  if (!part) return;
  const cards = lit.flatMap(({ node }) => cardOnStage(node) ?? []);
  paintGlow(canvas, cards, { part, isStrong: shining.length <= MULTI_GLOW_THRESHOLD, grown: now.grown });
}

function areSame(places: readonly Box[], others: readonly Box[]): boolean {
  return places.length === others.length && places.every((place, index) => isSameBox(place, others[index]));
}

function isSameBox(one: Box, other?: Box): boolean {
  return one.x === other?.x && one.y === other.y && one.width === other.width && one.height === other.height;
}

function grown(): number {
  return shownView().scale / view().scale;
}
