import './dragging.css';
import { SceneCanvas } from 'konva/lib/Canvas.js';
import type { StageView } from '../../../contract/canvas-state';
import type { CanvasNode } from '../../stage/canvas-node';
import { hideNode, IN_HAND, isHiddenFor, isSeen, showNode } from '../../stage/scene/hiding';
import { drawNodes } from '../../stage/scene/layer-drawing';
import { drawnBox } from '../../stage/scene/redrawing-nodes';
import { withoutDrawing } from '../../stage/scene/without-drawing';
import { layers, screenRatio, stage } from '../../stage/stage';
import { type Box, isWithin, pixelBox, sharedBox, unionOf } from '../../stage/view/boxes';
import { followView, isPreview, isSameView, type Point, view } from '../../stage/view/view';
import { copyPanels } from '../panels/panel-copies';
import { applySelectionGlowToDragClone, glowBox } from '../selection/glow';

/** What moves over the canvas in the place of nodes. */
export interface DragCopies {
  /** Shows the copies this far from where the nodes are, in world units. */
  moveTo(offset: Point): void;
  /** Shows them for the view as it is now. */
  show(): void;
  remove(): void;
}

/** The nodes as one picture: as much of them as can be seen, and some more around it. */
interface Sheet {
  view: StageView;
  /** Where all of the nodes are drawn. */
  all: Box;
  part: Box;
  picture: HTMLCanvasElement;
}

/** What is shown now. Copies can still wait for their place while others are dragged already. */
const shown = new Set<DragCopies>();

/** Keeps the copies where they are in the world when the view changes. */
export function startDragCopies(): void {
  followView('preview', () => {
    if (!isPreview()) for (const copies of shown) copies.show();
  });
}

export function removeDragCopies(): void {
  for (const copies of shown) copies.remove();
}

/**
 * Shows copies of the nodes exactly over them, and of their panels where these stay behind. However many they are, they
 * are one picture: a step of the drag moves it and draws nothing. It is painted anew only for another view, and when
 * the drag brings in what lay far outside.
 */
export function showDragCopies(nodes: readonly CanvasNode[], panelsStay: boolean): DragCopies {
  const drawn = nodes.filter(isSeen).toSorted((one, other) => one.index - other.index);
  let offset: Point = { x: 0, y: 0 };
  let sheet: Sheet | undefined;
  const panels = panelsStay ? copyPanels(nodes) : null;

  const copies: DragCopies = {
    moveTo(next) {
      offset = next;
      if (panels) panels.style.transform = `translate(${next.x}px, ${next.y}px)`;
      copies.show();
    },
    show() {
      const now = view();
      // Between two pixels, the picture would blur while it moves.
      const x = Math.round(offset.x * now.scale);
      const y = Math.round(offset.y * now.scale);
      const seen = { x: -x, y: -y, ...stage().size() };
      if (!sheet || !isSameView(sheet.view, now) || !showsAll(sheet, seen)) {
        sheet?.picture.remove();
        sheet = paint(drawn, seen, now);
      }
      if (sheet) sheet.picture.style.transform = `translate3d(${sheet.part.x + x}px, ${sheet.part.y + y}px, 0)`;
    },
    remove() {
      shown.delete(copies);
      sheet?.picture.remove();
      panels?.remove();
    },
  };
  shown.add(copies);
  return copies;
}

/** Undefined while none of the nodes can be seen. */
function paint(nodes: readonly CanvasNode[], seen: Box, now: StageView): Sheet | undefined {
  const all = unionOf(nodes.flatMap((node) => [pixelBox(drawnBox(node)), glowBox(node)]));
  const { width, height } = seen;
  const around = { x: seen.x - width / 2, y: seen.y - height / 2, width: 2 * width, height: 2 * height };
  if (!all || !sharedBox(all, seen)) return undefined;
  const part = sharedBox(all, around);
  if (!part) return undefined;
  const picture = drawnPicture(nodes, part);
  picture.className = 'drag-copies';
  layers().drag.getNativeCanvasElement().after(picture);
  return { view: now, all, part, picture };
}

/** A picture of this part of the stage with nothing but these nodes and their glow, also while they are hidden. */
function drawnPicture(nodes: readonly CanvasNode[], part: Box): HTMLCanvasElement {
  const canvas = new SceneCanvas({ width: part.width, height: part.height, pixelRatio: screenRatio() });
  const context = canvas.getContext();
  context.setAttr('imageSmoothingQuality', 'medium');
  context.translate(-part.x, -part.y);
  withoutDrawing(() => {
    const hidden = nodes.filter((node) => isHiddenFor(node, IN_HAND));
    for (const node of hidden) showNode(node, IN_HAND);
    drawNodes(nodes, canvas, [part]);
    for (const node of hidden) hideNode(node, IN_HAND);
  });
  applySelectionGlowToDragClone(context._context, nodes, part);
  return canvas._canvas;
}

function showsAll({ all, part }: Sheet, seen: Box): boolean {
  const needed = sharedBox(all, seen);
  return !needed || isWithin(needed, part);
}
