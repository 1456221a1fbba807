import Konva from 'konva';
import { stage } from '../stage';
import { type Box, isWithin, pixelBox } from '../view/boxes';
import { drawPart } from './layer-drawing';
import { cullings, isCulled, syncToView } from './scene-runtime';
import { withoutDrawing } from './without-drawing';

/** What a layer shows: the world at this place and in this size, as it was after so many changes. */
interface Drawn {
  x: number;
  y: number;
  zoom: number;
  changes: number;
}

interface Offset {
  x: number;
  y: number;
}

/** Where the drawn parts are more, drawing everything is quicker. */
const MOST_PARTS = 16;

/** Parts of the world that are to be drawn anew, while all else has stayed as it is. */
let stale: Box[] = [];
let drawStaleSoon = () => {};

/** Draws only these parts of the world anew, in the next frame. */
export function redrawParts(parts: readonly Box[]): void {
  for (const part of parts) {
    if (stale.length > MOST_PARTS) break;
    if (!stale.some((other) => isWithin(part, other))) stale.push(part);
  }
  drawStaleSoon();
}

/**
 * Draws the nodes' layer in place of the scene graph. After a pan, what is drawn already is moved as one picture, and
 * only those parts of the stage are drawn that have come into view or have changed.
 */
export function takeOverDrawing(layer: Konva.Layer): void {
  const copy = document.createElement('canvas');
  let changes = 0;
  let drawn: Drawn | undefined;
  let offset: Offset | undefined;
  const childrenInView = listInView(layer);
  drawStaleSoon = layer.batchDraw.bind(layer);
  followChanges(layer, () => {
    changes += 1;
  });

  const drawScene = layer.drawScene.bind(layer);
  layer.drawScene = (canvas, top) => {
    if (top || (canvas && canvas !== layer.getCanvas())) return drawScene(canvas, top);
    syncToView();
    const next = { ...stage().position(), zoom: stage().scaleX(), changes };
    offset = drawn && stale.length <= MOST_PARTS ? panBetween(drawn, next) : undefined;
    const isMoved = offset && (offset.x !== 0 || offset.y !== 0);
    if (isMoved) copyCanvas(layer.getNativeCanvasElement(), copy);
    // What stays where it is need not be laid down again.
    withoutDrawing(() => layer.clearBeforeDraw(!offset || isMoved));
    // Without it, a photograph shown much smaller than it is has jagged edges. A new size of the canvas forgets it.
    layer.getContext().setAttr('imageSmoothingQuality', 'medium');
    drawn = undefined;
    drawScene();
    drawn = next;
    stale = [];
    return layer;
  };

  const drawChildren = layer._drawChildNodes.bind(layer);
  layer._drawChildNodes = (method, canvas, top) => {
    if (method !== 'drawScene' || top || canvas !== layer.getCanvas()) {
      drawChildren(method, canvas, top);
      return;
    }
    const children = childrenInView();
    const { width, height } = layer.size();
    const pen = layer.getContext()._context;
    if (!offset) {
      drawPart(layer, { x: 0, y: 0, width, height }, layer.getCanvas(), children);
      return;
    }
    if (offset.x || offset.y) pen.drawImage(copy, offset.x, offset.y);
    for (const part of [...partsInto(width, height, offset), ...stale.map(pixelBox)]) {
      pen.save();
      pen.beginPath();
      pen.rect(part.x, part.y, part.width, part.height);
      pen.clip();
      pen.clearRect(part.x, part.y, part.width, part.height);
      drawPart(layer, part, layer.getCanvas(), children);
      pen.restore();
    }
  };
}

/**
 * The children in their order without those that lie out of view. There can be thousands of these, and neither a pan nor
 * most changes make others of them.
 */
function listInView(layer: Konva.Layer): () => Konva.Layer['children'] {
  let all: Konva.Layer['children'] = [];
  let count = 0;
  let culling = 0;
  let isReordered = false;
  let inView = all;
  const setChildrenIndices = layer._setChildrenIndices.bind(layer);
  layer._setChildrenIndices = () => {
    isReordered = true;
    setChildrenIndices();
  };
  return () => {
    const { children } = layer;
    if (isReordered || children !== all || children.length !== count || cullings() !== culling) {
      inView = children.filter((child) => !isCulled(child));
      [all, count, culling, isReordered] = [children, children.length, cullings(), false];
    }
    return inView;
  };
}

/**
 * Whatever changes on a layer asks for it to be drawn again. So does a new view of the stage, and then the selection's
 * handles as well, although they move along with everything else.
 */
function followChanges(layer: Konva.Layer, changed: () => void): void {
  const shown = stage();
  let isViewChange = false;
  const setAttrs = shown.setAttrs.bind(shown);
  shown.setAttrs = (attributes) => {
    isViewChange = true;
    setAttrs(attributes);
    isViewChange = false;
    return shown;
  };
  const drawSoon = layer.batchDraw.bind(layer);
  layer.batchDraw = () => {
    // The selection's handles ask for it by themselves, also while nothing is to be drawn.
    if (!Konva.autoDrawEnabled) return layer;
    if (!isViewChange) changed();
    return drawSoon();
  };
}

/** How far the same things have moved; undefined when they must be drawn anew. Parts of a pixel cannot be moved. */
function panBetween(from: Drawn, to: Drawn): Offset | undefined {
  const [x, y] = [to.x - from.x, to.y - from.y];
  const isSame = from.zoom === to.zoom && from.changes === to.changes;
  const isWhole = [x, y].every((distance) => Math.abs(distance - Math.round(distance)) < 0.001);
  const isKnown = x !== 0 || y !== 0 || stale.length > 0;
  return isSame && isWhole && isKnown ? { x: Math.round(x), y: Math.round(y) } : undefined;
}

function copyCanvas(from: HTMLCanvasElement, to: HTMLCanvasElement): void {
  // A new size also clears it.
  to.width = from.width;
  to.height = from.height;
  to.getContext('2d')?.drawImage(from, 0, 0);
}

/** The parts of a stage that are empty after its content has moved: a strip on one side, and one above or below. */
function partsInto(width: number, height: number, { x, y }: Offset): Box[] {
  const across = Math.min(Math.abs(x), width);
  const down = Math.min(Math.abs(y), height);
  const strips = [
    { x: x > 0 ? 0 : width - across, y: 0, width: across, height },
    { x: x > 0 ? across : 0, y: y > 0 ? 0 : height - down, width: width - across, height: down },
  ];
  return strips.filter((strip) => strip.width > 0 && strip.height > 0);
}
