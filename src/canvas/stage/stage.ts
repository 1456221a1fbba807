import Konva from 'konva';
import { followersOf } from '../../contract/followers';
import { part } from '../../shell/page-elements';
import { DRAG_THRESHOLD, SELECT_BLUE } from './constants';
import type { Size } from './media/pictures';
import { withoutDrawing } from './scene/without-drawing';
import { cssVar } from './theme-colors';

/** The stage's layers, from the bottom to the top. Only `main` takes the pointer. */
interface Layers {
  grid: Konva.Layer;
  /** The moving dashes of running edges: above the grid, below the cards. */
  flow: Konva.Layer;
  /** Every node, and what is drawn among the nodes. */
  main: Konva.Layer;
  marquee: Konva.Layer;
  /** What stands in for nodes while they are dragged. */
  drag: Konva.Layer;
  port: Konva.Layer;
}

interface Scene {
  stage: Konva.Stage;
  layers: Layers;
  transformer: Konva.Transformer;
}

/** How many milliseconds after the last of them, all canvases can be drawn on again. */
const RESTORED = 100;

let scene: Scene | null = null;

/** Layers whose drawing was put off because the stage could not be seen. */
const pendingDraws = new Set<Konva.Layer>();

const sizeFollowers = followersOf('the stage size');

/** The canvas area. Floating editors and menus are put into it. */
export function wrap(): HTMLElement {
  return part('canvas-wrap', HTMLElement);
}

/** How many of the screen's pixels are drawn for each one of the stage. More than twice as many nobody sees. */
export function screenRatio(): number {
  return Math.min(2, Math.max(1, devicePixelRatio));
}

/** Calls `run` when the window has come to a screen that shows everything larger or smaller. */
export function followScreenRatio(run: () => void): void {
  const begin = () =>
    matchMedia(`(resolution: ${devicePixelRatio}dppx)`).addEventListener('change', tell, { once: true });
  const tell = () => {
    run();
    begin();
  };
  begin();
}

/** The stage's container inside the canvas area. */
export function mount(): HTMLDivElement {
  return part('canvas-mount', HTMLDivElement);
}

export function stage(): Konva.Stage {
  return builtScene().stage;
}

export function layers(): Layers {
  return builtScene().layers;
}

/** Puts a shape on a layer on which it has something to draw only at times: meanwhile, it does not count. */
export function addOccasional(layer: Konva.Layer, shape: Konva.Shape, isNeeded: () => boolean): void {
  layer.add(shape);
  layer.on('beforeDraw', () => withoutDrawing(() => shape.visible(isNeeded())));
}

/** The corner handles of the selection. */
export function transformer(): Konva.Transformer {
  return builtScene().transformer;
}

/** Builds the stage, once; every project is opened into this one. */
export function init(): void {
  // Every size on the canvas is counted in CSS pixels. Layers that are to be as sharp as the screen say so.
  Konva.pixelRatio = 1;
  Konva.dragDistance = DRAG_THRESHOLD;
  // The middle button pans; it must never drag a node.
  Konva.dragButtons = [0];

  const container = mount();
  const stage = new Konva.Stage({ container, ...stageSize() });
  const layers: Layers = {
    grid: new Konva.Layer({ listening: false }),
    flow: new Konva.Layer({ listening: false }),
    main: new Konva.Layer(),
    marquee: new Konva.Layer({ listening: false }),
    drag: new Konva.Layer({ listening: false }),
    port: new Konva.Layer({ listening: false }),
  };
  // The library warns of more than five layers, at every start.
  Konva.showWarnings = false;
  for (const layer of Object.values(layers)) {
    installLayerDrawGate(layer);
    stage.add(layer);
  }
  Konva.showWarnings = true;
  const transformer = newTransformer();
  layers.main.add(transformer);
  scene = { stage, layers, transformer };
  colorTransformer();
}

/** Gives the selection's handles the colours of the current theme. */
export function colorTransformer(): void {
  transformer().setAttrs({
    borderStroke: SELECT_BLUE,
    anchorStroke: cssVar('--panel', '#ffffff'),
    anchorFill: SELECT_BLUE,
  });
}

/**
 * Brings the stage to the size of its container and makes up for drawing that was put off. A
 * container that is hidden or nearly so changes nothing: the stage keeps its last good size.
 */
export function ensureStageSize(): void {
  if (!scene) return;
  const { width, height } = stageSize();
  if (width < 10 || height < 10) return;
  if (scene.stage.width() === width && scene.stage.height() === height) {
    for (const layer of [...pendingDraws]) layer.draw();
    return;
  }
  pendingDraws.clear();
  scene.stage.size({ width, height });
  sizeFollowers.tell();
}

/** That of its container, or just beyond it: a canvas that ended between two pixels of the screen would be blurred. */
function stageSize(): Size {
  const { clientWidth, clientHeight } = mount();
  return { width: toWholePixel(clientWidth), height: toWholePixel(clientHeight) };
}

function toWholePixel(length: number): number {
  const endsOnPixel = (beyond: number) => Number.isInteger((length + beyond) * screenRatio());
  return length + ([0, 1, 2, 3].find(endsOnPixel) ?? 0);
}

/** Calls `run` whenever the stage has taken a new size. */
export const followStageSize = sizeFollowers.follow;

/**
 * Calls `run` when what was drawn is gone: a graphics card that is reset, as after sleep, leaves every canvas of the page
 * empty. They come back one after the other.
 */
export function followLostDrawing(run: () => void): void {
  let timer: number | undefined;
  for (const layer of Object.values(layers())) {
    layer.getNativeCanvasElement().addEventListener('contextrestored', () => {
      clearTimeout(timer);
      timer = window.setTimeout(run, RESTORED);
    });
  }
}

/** Writes the stage's size into the status bar. */
export function updateDiag(): void {
  const field = document.getElementById('st-diag');
  if (field && scene) field.textContent = `画布 ${Math.round(scene.stage.width())}×${Math.round(scene.stage.height())}`;
}

function newTransformer(): Konva.Transformer {
  return new Konva.Transformer({
    anchorSize: 6,
    anchorCornerRadius: 3,
    anchorStrokeWidth: 1,
    rotateEnabled: false,
    borderEnabled: false,
    borderDash: [3, 4],
    enabledAnchors: ['top-left', 'top-right', 'bottom-left', 'bottom-right'],
    ignoreStroke: true,
    keepRatio: true,
    padding: 2,
  });
}

/**
 * Puts off the layer's drawing while the canvas is hidden (other screens lie over it, or it has no
 * size): drawing onto an empty surface fails inside the scene graph's own frame.
 */
function installLayerDrawGate(layer: Konva.Layer): void {
  const draw = layer.draw.bind(layer);
  layer.draw = () => {
    if (!canBeSeen(layer.getStage()?.container())) {
      pendingDraws.add(layer);
      return layer;
    }
    pendingDraws.delete(layer);
    draw();
    // The page lays all canvases over each other in every frame of a moving view, empty ones, too.
    const isEmpty = !layer.getChildren().some((child) => child.visible());
    Object.assign(layer.getNativeCanvasElement().style, { display: isEmpty ? 'none' : '', transform: '' });
    return layer;
  };
}

function canBeSeen(container: HTMLElement | undefined): boolean {
  return !!container?.isConnected && container.clientWidth >= 2 && container.clientHeight >= 2;
}

function builtScene(): Scene {
  if (!scene) throw new Error('The canvas stage is not built yet');
  return scene;
}
