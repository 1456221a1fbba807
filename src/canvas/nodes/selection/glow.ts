import './selection.css';
import type Konva from 'konva';
import type { StageView } from '../../../contract/canvas-state';
import { followMutations } from '../../engine/after-mutation';
import { glowStyle, MULTI_GLOW_THRESHOLD } from '../../engine/constants';
import type { CanvasNode } from '../../engine/node-kinds';
import { followClear } from '../../engine/scene';
import { selection } from '../../engine/selection';
import { followStageSize, layers, stage } from '../../engine/stage';
import { type Box, fastVisualNodeRect, rectIntersects } from '../../engine/view/boxes';
import { followView, type Point, shownView, view } from '../../engine/view/view';
import { type Card, cardOnStage } from './card-on-stage';
import { drawLight } from './light';

/*
 * The light behind the selected nodes. It is drawn on one canvas over the pictures, from the selection and from where
 * its nodes are now: nothing of it hangs on a node, and nothing has to be hidden or taken away with one.
 */

/** Among more cards than these nobody sees that their light grows with them until a zoom has ended. */
const MOST_DURING_ZOOM = 200;

let canvas: HTMLCanvasElement | undefined;
let frame = 0;
/** What the light was last drawn for. `grown` is how much larger than drawn it is shown while a zoom only scales it. */
let drawn = { x: 0, y: 0, scale: 1, grown: 1, cards: 0 };
/** Nodes that are dragged by copies, and how far these are from them, in world units. */
let dragged: { nodes: ReadonlySet<CanvasNode>; by: Point } | null = null;

export function startGlow(): void {
  canvas = document.createElement('canvas');
  canvas.className = 'selection-light';
  layLightOver(layers().main);
  followView('preview', followPreview);
  followView('frame', drawGlow);
  followStageSize(drawGlow);
  followMutations('overlays', updateSelectionGlowPositions);
  followClear(updateSelectionGlowPositions);
}

/** Draws the light where the selected nodes are now, in the next frame. */
export function updateSelectionGlowPositions(): void {
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(drawGlow);
}

/**
 * While copies of these nodes are dragged in their place, their light goes along with the copies, which need none of
 * their own. `dx` and `dy` are how far they are from where the nodes stand, in world units.
 */
export function moveSelectionGlows(nodes: Iterable<CanvasNode>, dx: number, dy: number): void {
  // Else the copies' own shadows would dim it.
  if (!dragged) layLightOver(layers().drag);
  dragged = { nodes: new Set(nodes), by: { x: dx, y: dy } };
  drawGlow();
}

/** The drag has ended: the light is again where the nodes are. */
export function restoreSelectionGlowsAfterDrag(): void {
  dragged = null;
  layLightOver(layers().main);
  updateSelectionGlowPositions();
}

/** Among the stage's own canvases, the light is panned with what is drawn on them. */
function layLightOver(layer: Konva.Layer): void {
  if (canvas) layer.getNativeCanvasElement().after(canvas);
}

/** A pan that is still going on moves the light as it is drawn, a zoom only scales it. */
function followPreview(): void {
  const { x, y, scale } = view();
  const isOutOfPlace = x !== drawn.x || y !== drawn.y || scale !== drawn.scale;
  const isOutOfScale = grown() !== drawn.grown && drawn.cards <= MOST_DURING_ZOOM;
  if (isOutOfPlace || isOutOfScale) updateSelectionGlowPositions();
}

function drawGlow(): void {
  cancelAnimationFrame(frame);
  const selected = selection();
  if (!canvas || (selected.length === 0 && canvas.width === 0)) return;
  // Without a selection it takes no memory.
  const { width, height } = selected.length > 0 ? stage().size() : { width: 0, height: 0 };
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  if (selected.length === 0) return;

  const now = { ...view(), grown: grown() };
  const cards = cardsInView(selected, now);
  drawn = { ...now, cards: cards.length };
  drawLight(canvas, cards, { isStrong: selected.length <= MULTI_GLOW_THRESHOLD, grown: now.grown });
}

/** The selected cards whose light can be seen. */
function cardsInView(selected: readonly CanvasNode[], { x, y, scale, grown }: StageView & { grown: number }): Card[] {
  const { width, height } = stage().size();
  return selected.flatMap((node) => {
    const by = dragged?.nodes.has(node) ? dragged.by : { x: 0, y: 0 };
    const reach = glowStyle(node.vdType).blur / scale / grown;
    const box = fastVisualNodeRect(node);
    const seen: Box = {
      x: -x / scale - by.x - reach,
      y: -y / scale - by.y - reach,
      width: width / scale + 2 * reach,
      height: height / scale + 2 * reach,
    };
    return (rectIntersects(box, seen) && cardOnStage(node, by)) || [];
  });
}

function grown(): number {
  return shownView().scale / view().scale;
}
