import Konva from 'konva';
import type { StageView } from '../../../contract/canvas-state';
import type { CanvasNode } from '../../engine/node-kinds';
import { layers, stage } from '../../engine/stage';
import { type Box, unionOf } from '../../engine/view/boxes';
import { type Point, view } from '../../engine/view/view';
import { paintedBox, pictureOf, sharedBox } from './painting';

/** What moves on the drag layer in the place of nodes. */
export interface DragCopies {
  /** Shows the copies this far from where the nodes are, in world units. */
  moveTo(offset: Point): void;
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

/**
 * Shows copies of the nodes exactly over them. However many they are, they are one picture: a step of the drag draws
 * that, and no node. It is painted anew only for another view, and when the drag brings in what lay far outside.
 */
export function showDragCopies(nodes: readonly CanvasNode[]): DragCopies {
  const drawn = nodes.toSorted((one, other) => one.index - other.index);
  let offset: Point = { x: 0, y: 0 };
  let sheet: Sheet | undefined;

  const shape = new Konva.Shape({
    listening: false,
    sceneFunc(context) {
      const now = view();
      // Between two pixels, the picture would blur while it moves.
      const x = Math.round(offset.x * now.scale);
      const y = Math.round(offset.y * now.scale);
      const seen = { x: -x, y: -y, ...stage().size() };
      if (!sheet || !isSameView(sheet.view, now) || !showsAll(sheet, seen)) sheet = paint(drawn, seen, now);
      if (!sheet) return;
      context.setTransform(1, 0, 0, 1, x, y);
      context.drawImage(sheet.picture, sheet.part.x, sheet.part.y);
    },
  });
  layers().drag.add(shape);
  return {
    moveTo(next) {
      offset = next;
      layers().drag.batchDraw();
    },
    remove: () => {
      shape.destroy();
      // At once: a frame later, there would be two shadows for the time of one.
      layers().drag.draw();
    },
  };
}

/** Undefined while none of the nodes can be seen. */
function paint(nodes: readonly CanvasNode[], seen: Box, now: StageView): Sheet | undefined {
  const all = unionOf(nodes.map(paintedBox));
  const { width, height } = seen;
  const around = { x: seen.x - width / 2, y: seen.y - height / 2, width: 2 * width, height: 2 * height };
  if (!all || !sharedBox(all, seen)) return undefined;
  const part = sharedBox(all, around);
  return part && { view: now, all, part, picture: pictureOf(nodes, part) };
}

function showsAll({ all, part }: Sheet, seen: Box): boolean {
  const needed = sharedBox(all, seen);
  const shown = needed && sharedBox(needed, part);
  return shown?.width === needed?.width && shown?.height === needed?.height;
}

function isSameView(one: StageView, other: StageView): boolean {
  return one.x === other.x && one.y === other.y && one.scale === other.scale;
}
