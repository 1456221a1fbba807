import Konva from 'konva';
import { layers, screenRatio, stage } from '../stage';
import { viewportGestureActive } from '../view/activity';
import { type Box, isWithin, pixelBox, unionOf } from '../view/boxes';
import { drawNodes } from './layer-drawing';
import { childrenInView, syncToView } from './scene-runtime';

/** More parts are drawn as one that holds them all: each node would be looked for in every part. */
const MOST_PARTS = 16;

/** So many milliseconds after only parts were drawn, everything is, once the user rests. */
const REST = 1000;

interface Offset {
  x: number;
  y: number;
}

/** What of the world the nodes' layer shows: where its origin lies, in pixels, and in which size. */
interface Shown extends Offset {
  zoom: number;
  width: number;
  height: number;
}

/** Undefined while what the layer shows cannot be built upon. */
let shown: Shown | undefined;

/** The parts of the world that have changed since; null for all of it. */
let changed: Box[] | null = null;

/** How often the layer was drawn for more than a pan. */
let changes = 0;

/** The view still moves: for what is drawn now, the stage's own pixels will do. */
let isMoving = false;

const copy = document.createElement('canvas');
let drawSoon = () => {};
let timer: number | undefined;

/** Draws only these parts of the world anew, in the next frame. */
export function redrawParts(parts: readonly Box[]): void {
  for (const part of parts) {
    if (!changed?.some((other) => isWithin(part, other))) changed?.push(part);
    const all = changed && changed.length > MOST_PARTS && unionOf(changed);
    if (all) changed = [all];
  }
  drawSoon();
}

/** The same number as long as the view has only been panned: whoever draws on the nodes' layer draws what he did before. */
export function drawnChanges(): number {
  return changes;
}

/**
 * Draws another view of the same things: what is drawn already is moved there, as far as it can be. On the way to the
 * next one, it need not be as sharp as the screen.
 */
export function redrawView(isOnTheWay = false): void {
  isMoving = isOnTheWay;
  for (const layer of Object.values(layers())) if (layer !== layers().main) layer.batchDraw();
  drawSoon();
}

/**
 * Draws the nodes' layer in place of the scene graph, which would draw all of it each time. Whatever asks the layer itself
 * for a drawing, as the scene graph does for every change, still gets all.
 */
export function takeOverDrawing(): void {
  const { main } = layers();
  drawSoon = main.batchDraw.bind(main);
  const drawScene = main.drawScene.bind(main);
  main.batchDraw = () => {
    // The selection's handles ask for it by themselves, also while nothing is to be drawn.
    if (!Konva.autoDrawEnabled) return main;
    changed = null;
    drawSoon();
    return main;
  };
  main.drawScene = (canvas, top) => {
    if (top || (canvas && canvas !== main.getCanvas())) return drawScene(canvas, top);
    main.fire('beforeDraw', { node: main });
    draw();
    main.fire('draw', { node: main });
    return main;
  };
}

function draw(): void {
  syncToView();
  const now: Shown = { ...stage().position(), zoom: stage().scaleX(), ...stage().size() };
  const canvas = layers().main.getCanvas();
  const ratio = isMoving ? 1 : screenRatio();
  const isSharp = canvas.getPixelRatio() >= ratio;
  const by = shown && changed && isSharp ? panBetween(shown, now, canvas.getPixelRatio()) : undefined;
  if (!by && canvas.getPixelRatio() !== ratio) canvas.setPixelRatio(ratio);
  if (!by || changed?.length) changes += 1;
  // One after the other, what came into view takes a fraction of the time: within several parts, each line takes long.
  const groups = by ? [...cameIntoView(now, by).map((strip) => [strip]), (changed ?? []).map(pixelBox)] : [];
  const parts = groups.flat();
  // What fails half way cannot be built upon, and what changes from now on is for the next time.
  shown = undefined;
  changed = [];
  const pen = layers().main.getContext()._context;
  // Without it, a photograph shown much smaller than it is has jagged edges. A new size of the canvas forgets it.
  pen.imageSmoothingQuality = 'medium';
  if (by?.x || by?.y) movePicture(pen, by);
  clearTimeout(timer);
  if (parts.length > 0 && !parts.some((part) => isWithin({ x: 0, y: 0, ...stage().size() }, part))) {
    for (const group of groups) if (group.length > 0) drawParts(pen, group.map(onScreenPixels));
    timer = window.setTimeout(drawAllAtRest, REST);
  } else {
    drawParts(pen);
  }
  shown = now;
}

/** Makes up for whoever changes more than the parts that he names, or changes something without a word. */
function drawAllAtRest(): void {
  if (viewportGestureActive()) timer = window.setTimeout(drawAllAtRest, REST);
  else layers().main.batchDraw();
}

function drawParts(pen: CanvasRenderingContext2D, parts?: readonly Box[]): void {
  const { main } = layers();
  pen.save();
  if (parts) {
    pen.beginPath();
    for (const { x, y, width, height } of parts) pen.rect(x, y, width, height);
    pen.clip();
  }
  pen.clearRect(0, 0, pen.canvas.width, pen.canvas.height);
  drawNodes(childrenInView(!parts), main.getCanvas(), parts);
  pen.restore();
}

/** Grows a part until it ends with pixels of the screen: one of which only some is drawn would be seen as a line. */
function onScreenPixels({ x, y, width, height }: Box): Box {
  const ratio = layers().main.getCanvas().getPixelRatio();
  const [left, top] = [Math.floor(x * ratio) / ratio, Math.floor(y * ratio) / ratio];
  const [right, bottom] = [Math.ceil((x + width) * ratio) / ratio, Math.ceil((y + height) * ratio) / ratio];
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** How far the same things have moved; undefined when they must be drawn anew. Parts of a pixel cannot be moved. */
function panBetween(from: Shown, to: Shown, ratio: number): Offset | undefined {
  const [x, y] = [to.x - from.x, to.y - from.y];
  const isSame = from.zoom === to.zoom && from.width === to.width && from.height === to.height;
  const isWhole = [x, y, x * ratio, y * ratio].every((distance) => Math.abs(distance - Math.round(distance)) < 0.001);
  return isSame && isWhole ? { x: Math.round(x), y: Math.round(y) } : undefined;
}

/** By way of another canvas: drawn onto itself, one takes ten times as long. */
function movePicture(pen: CanvasRenderingContext2D, { x, y }: Offset): void {
  const { width, height } = pen.canvas;
  // This also clears it.
  Object.assign(copy, { width, height });
  copy.getContext('2d')?.drawImage(pen.canvas, 0, 0);
  const ratio = layers().main.getCanvas().getPixelRatio();
  pen.clearRect(0, 0, width, height);
  pen.drawImage(copy, x, y, width / ratio, height / ratio);
}

/** The parts of a stage that are empty after its picture has moved: a strip on one side, and one above or below. */
function cameIntoView({ width, height }: Shown, { x, y }: Offset): Box[] {
  const across = Math.min(Math.abs(x), width);
  const down = Math.min(Math.abs(y), height);
  const strips = [
    { x: x > 0 ? 0 : width - across, y: 0, width: across, height },
    { x: x > 0 ? across : 0, y: y > 0 ? 0 : height - down, width: width - across, height: down },
  ];
  return strips.filter((strip) => strip.width > 0 && strip.height > 0);
}
