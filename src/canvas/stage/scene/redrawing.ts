import Konva from 'konva';
import { nodeFromTarget } from '../node-kinds';
import { layers, screenRatio, stage } from '../stage';
import { viewportGestureActive } from '../view/activity';
import {
  absRect,
  type Box,
  fastVisualNodeRect,
  isWithin,
  pixelBox,
  rectIntersects,
  stageBox,
  unionOf,
} from '../view/boxes';
import { drawNodes } from './layer-drawing';
import { childrenInView, syncToView } from './scene-runtime';

/** More parts are drawn as one that holds them all: each node would be looked for in every part. */
const MOST_PARTS = 16;

/** With more things in view, the canvas is crowded: a frame may have no time for all of them. */
const CROWDED = 1000;

/** So many any frame has time for, also when they have not been seen for a while. */
const FEW = 100;

/** So many are drawn in the first of several frames, and in each while nobody waits for them. */
const FEWEST = 300;

/**
 * After a frame that took fewer milliseconds, the next one draws twice as many; after one that took more, half. Only that tells
 * how long they take: pictures that have not been seen for a while take five times as long as others, and after the drawing.
 */
const FRAME = { least: 20, most: 36 };

/** How many milliseconds after only parts were drawn everything is, once the user rests. */
const REST = 1000;

/** What of the world the nodes' layer shows: where its origin lies, in pixels, and in which size. */
interface Shown {
  x: number;
  y: number;
  zoom: number;
  width: number;
  height: number;
}

/** Undefined while what the layer shows cannot be built upon. */
let shown: Shown | undefined;

/** The parts of the world that have changed since; null for all of it. */
let changed: Box[] | null = null;

/** The parts of the world that came into view when hundreds were shrunk, and are still empty. */
let empty: Box[] = [];

/**
 * Everything is being drawn anew from the top: so much of the height is `done`, from 0 to 1. `isStale` says that some of that
 * has changed since, and `isIdle` that nobody waits for it. The last frame of it began `at` this time, and drew so many things.
 */
let pass = { done: 1, isStale: false, isIdle: false, at: 0, count: FEWEST };

/** The frame in which more of what is missing will be drawn. */
let restFrame = 0;

/** How often the layer was drawn for more than a pan. */
let changes = 0;

/** The view still moves: what is drawn now is seen for a moment, and need not be as fine as at rest. */
let isMoving = false;

/** What the layer shows was drawn for such a moment. */
let isRough = false;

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

/**
 * Draws parts of the world anew that show the same things in the same places, only sharper or with another outline: on a
 * crowded canvas, that takes several frames.
 */
export function refreshParts(parts: readonly Box[]): void {
  if (parts.length > MOST_PARTS && isCrowded()) passAgain(false);
  else redrawParts(parts);
}

/**
 * A number that stays as long as the view has only been panned: whoever draws on the nodes' layer draws what he did before.
 */
export function drawnChanges(): number {
  return changes;
}

/**
 * Draws another view of the same things: what is drawn already is moved there, as far as it can be. On the way to the
 * next one, it need not be as sharp as the screen. Then, and on a crowded canvas, the other layers follow later:
 * `moved` is the transform that brings what they show to its new place.
 */
export function redrawView(isOnTheWay = false, moved = ''): void {
  isMoving = isOnTheWay;
  const takesTime = !isOnTheWay && showsMany();
  let frames = 1;
  for (const layer of Object.values(layers())) {
    if (layer === layers().main) drawSoon();
    else if (isOnTheWay) drawLater(layer, moved, frames);
    // Thousands of lines, or of ports, take a frame for themselves.
    else if (takesTime) drawLater(layer, moved, frames++);
    else layer.batchDraw();
  }
}

function drawLater(layer: Konva.Layer, moved: string, frames: number): void {
  const { style } = layer.getNativeCanvasElement();
  // An empty one is not on the page.
  if (style.display !== 'none') style.transform = `${moved} ${style.transform}`;
  const wait = (left: number) => {
    if (left > 0) requestAnimationFrame(() => wait(left - 1));
    else layer.batchDraw();
  };
  wait(frames);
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
  const before = changed ? shown : undefined;
  const kept = before && whereKept(before, now);
  const isPan = kept?.width === now.width;
  if (!isPan || changed?.length) changes += 1;
  const strips = kept ? [...empty.map(pixelBox), ...around(kept, now)] : [];
  const parts = kept && changed ? changed.map(pixelBox) : [];
  const isJump = before && !kept && !isMoving && showsMany();
  // What fails half way cannot be built upon.
  shown = undefined;
  empty = [];
  const pen = moveDrawn(isJump ? placeOf(before, now) : kept, isPan);
  if (isJump) {
    clearTimeout(timer);
    changed = [];
    beginPass(false);
  } else if (kept && !isPan && childrenInView(false).length > FEWEST) {
    // To fill the strips with hundreds takes as long as to shrink the rest: the next frame would be late.
    empty = strips.map(absRect);
    drawRestSoon();
  } else {
    // What changes from now on is for the next time.
    changed = [];
    const isUnderWay = !!kept && !isMoving && pass.done < 1;
    if (!isUnderWay || strips.length > 0 || parts.length > 0) drawStripsAndParts(pen, strips, parts);
    // What is done lies elsewhere when the picture has been moved.
    pass.isStale ||= pass.done < 1 && strips.length > 0;
    if (isUnderWay) goOn(pen);
  }
  shown = now;
}

/** Without any, everything is drawn. */
function drawStripsAndParts(pen: CanvasRenderingContext2D, strips: readonly Box[], parts: readonly Box[]): void {
  clearTimeout(timer);
  const all = [...strips, ...parts];
  if (all.length === 0 || all.some((part) => isWithin(stageBox(), part))) {
    pass.done = 1;
    drawParts(pen);
    return;
  }
  // One after the other, what came into view takes a fraction of the time: within several parts, each line takes long.
  for (const strip of strips) drawParts(pen, [onScreenPixels(strip)]);
  if (parts.length > 0) drawParts(pen, parts.map(onScreenPixels));
  timer = window.setTimeout(drawAllAtRest, REST);
}

function isCrowded(): boolean {
  return childrenInView(false).length > CROWDED;
}

/** Whether a jump leads to more than can be drawn at once. What it has left behind still counts as being in view. */
function showsMany(): boolean {
  if (!isCrowded()) return false;
  const seen = absRect(stageBox());
  const isSeen = (child: Konva.Node) => {
    const node = nodeFromTarget(child);
    return !!node && rectIntersects(fastVisualNodeRect(node), seen);
  };
  return childrenInView(false).filter(isSeen).length > FEW;
}

/** Draws everything anew over what is shown, a part in each frame. */
function passAgain(isIdle: boolean): void {
  if (pass.done === 1) beginPass(isIdle);
  else Object.assign(pass, { isStale: true, isIdle: pass.isIdle && isIdle });
}

function beginPass(isIdle: boolean): void {
  pass = { done: 0, isStale: false, isIdle, at: 0, count: FEWEST };
  drawRestSoon();
}

/** Draws as much of what is left as the frame has time for. */
function goOn(pen: CanvasRenderingContext2D): void {
  const { width, height } = stage().size();
  const at = Number(document.timeline.currentTime);
  if (at - pass.at < FRAME.least && !pass.isIdle) pass.count *= 2;
  else if (at - pass.at > FRAME.most) pass.count = Math.max(FEWEST, pass.count / 2);
  const done = Math.min(1, pass.done + pass.count / childrenInView(false).length);
  drawParts(pen, [onScreenPixels({ x: 0, y: pass.done * height, width, height: (done - pass.done) * height })]);
  const isOnceMore = done === 1 && pass.isStale;
  Object.assign(pass, { at, done: isOnceMore ? 0 : done, isStale: pass.isStale && !isOnceMore });
  if (pass.done < 1) drawRestSoon();
}

function drawRestSoon(): void {
  cancelAnimationFrame(restFrame);
  restFrame = requestAnimationFrame(() => {
    if (empty.length > 0 || pass.done < 1) layers().main.draw();
  });
}

/** Puts what is drawn already where the new view keeps it, and answers the pen for all the rest. */
function moveDrawn(kept: Box | undefined, isPan: boolean): CanvasRenderingContext2D {
  const canvas = layers().main.getCanvas();
  const pen = canvas.getContext()._context;
  const before = kept && (kept.x || kept.y || !isPan) ? copyOf(pen.canvas) : undefined;
  if (!isPan) {
    isRough = isMoving;
    if (canvas.getPixelRatio() !== wantedRatio()) canvas.setPixelRatio(wantedRatio());
  }
  // Without it, a photograph shown much smaller than it is has jagged edges; but it takes three times as long. A new size
  // of the canvas forgets it.
  pen.imageSmoothingQuality = isRough ? 'low' : 'medium';
  if (kept && before) {
    // This also clears what lies around.
    pen.globalCompositeOperation = 'copy';
    pen.drawImage(before, kept.x, kept.y, kept.width, kept.height);
    pen.globalCompositeOperation = 'source-over';
  }
  return pen;
}

/** How many pixels are drawn for each one of the stage. */
function wantedRatio(): number {
  return isMoving ? 1 : screenRatio();
}

/** Makes up for whoever changes more than the parts that he names, or changes something without a word. */
function drawAllAtRest(): void {
  if (viewportGestureActive()) timer = window.setTimeout(drawAllAtRest, REST);
  else if (shown && changed && childrenInView(false).length > FEWEST) passAgain(true);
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
  drawNodes(childrenInView(!parts), main.getCanvas(), parts, isRough);
  pen.restore();
}

/** Grows a part until it ends with pixels of the screen: one of which only some is drawn would be seen as a line. */
function onScreenPixels({ x, y, width, height }: Box): Box {
  const ratio = layers().main.getCanvas().getPixelRatio();
  const [left, top] = [Math.floor(x * ratio) / ratio, Math.floor(y * ratio) / ratio];
  const [right, bottom] = [Math.ceil((x + width) * ratio) / ratio, Math.ceil((y + height) * ratio) / ratio];
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/**
 * Where on the stage that lies now which has been drawn for another view; undefined when it must be drawn anew. Parts of a
 * pixel cannot be moved. On the way to a wider view, it is shrunk: that takes no longer for thousands of pictures.
 */
function whereKept(from: Shown, to: Shown): Box | undefined {
  const ratio = layers().main.getCanvas().getPixelRatio();
  const isFine = isMoving || (!isRough && ratio >= wantedRatio());
  if (!isFine || from.width !== to.width || from.height !== to.height) return undefined;
  const place = placeOf(from, to);
  const { x, y, width } = place;
  if (width !== to.width) return isMoving && width < to.width ? place : undefined;
  const isWhole = [x, y, x * ratio, y * ratio].every((distance) => Math.abs(distance - Math.round(distance)) < 0.001);
  return isWhole ? { x: Math.round(x), y: Math.round(y), width: to.width, height: to.height } : undefined;
}

/** Where on the stage that lies now which one view shows of another. */
function placeOf(from: Shown, to: Shown): Box {
  const grown = to.zoom / from.zoom;
  return {
    x: to.x - from.x * grown,
    y: to.y - from.y * grown,
    width: from.width * grown,
    height: from.height * grown,
  };
}

/** Drawn onto itself, a canvas takes ten times as long as by way of another one. */
function copyOf(canvas: HTMLCanvasElement): HTMLCanvasElement {
  const { width, height } = canvas;
  // Given a size, even its own, it would take new memory each time.
  if (copy.width !== width || copy.height !== height) Object.assign(copy, { width, height });
  const pen = copy.getContext('2d');
  if (pen) pen.globalCompositeOperation = 'copy';
  pen?.drawImage(canvas, 0, 0);
  return copy;
}

/** The parts of a stage that what is kept leaves empty: a strip on each side, and between them one above and one below. */
function around(kept: Box, { width, height }: Shown): Box[] {
  const within = (place: number, from: number, to: number) => Math.max(from, Math.min(place, to));
  const left = within(Math.ceil(kept.x), 0, width);
  const right = within(Math.floor(kept.x + kept.width), left, width);
  const top = within(Math.ceil(kept.y), 0, height);
  const bottom = within(Math.floor(kept.y + kept.height), top, height);
  const strips = [
    { x: 0, y: 0, width: left, height },
    { x: right, y: 0, width: width - right, height },
    { x: left, y: 0, width: right - left, height: top },
    { x: left, y: bottom, width: right - left, height: height - bottom },
  ];
  return strips.filter((strip) => strip.width > 0 && strip.height > 0);
}
