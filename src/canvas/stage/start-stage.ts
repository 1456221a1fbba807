/*
 * Starts the canvas: it builds the stage, starts the parts that work on it, registers commands and
 * their places in the interface, and then follows whatever makes the picture out of date. `init`
 * must run before anything that asks for `layers()` or `transformer()`, which throw until the
 * scene is built. Theme changes, lost canvases and a new screen ratio all end in `drawAnew`.
 */
import './stage.css';
import Konva from 'konva';
import { html } from 'lit-html';
import { logBoot } from '../../shell/boot-log';
import { registerRailButton } from '../../shell/chrome/rail';
import { registerCommand } from '../../shell/keys/commands';
import { keyCaps } from '../../shell/keys/key-text';
import { registerRuntimeStats } from '../../shell/runtime-stats';
import { registerShortcut } from '../../shell/settings/shortcuts';
import { followTheme } from '../../shell/theme';
import { followMutations } from './after-mutation';
import { toastScriptErrors } from './error-toasts';
import { redo, undo } from './history/history';
import { bindInput } from './input/input';
import { registerKeyHint } from './input/key-hints';
import { drawMissingPictures } from './media/missing-pictures';
import { drawPlaceholder } from './media/pictures';
import { startMedia } from './media/start-media';
import { commandEntry, registerCanvasMenu } from './menu/menu-offers';
import { startNodeReferences } from './node-references';
import { forgetShadows } from './scene/card-shadow';
import { startScene } from './scene/start-scene';
import { colorTransformer, ensureStageSize, followLostDrawing, followScreenRatio, init, layers, mount } from './stage';
import { stageStats } from './stage-stats';
import { startTextures } from './textures/start-textures';
import { fitView } from './view/fitting';
import { drawGrid, startGrid } from './view/grid';
import { startNavigation } from './view/navigation';
import { startPanelsWorld } from './view/panels-world';
import { rafSync, scheduleViewportSettle } from './view/view';
import { publishStage } from './window-objects';

/** Builds the canvas into the page, before any project is open, and lets the user move about on it. */
export function startStage(): void {
  // Comes first, so that failures in the steps below can be shown as well.
  toastScriptErrors();
  logBoot('init() 开始');
  init();
  // Asks for the main layer at once, so it cannot come before `init`.
  startScene();
  startNodeReferences();
  startGrid();
  startPanelsWorld();
  bindInput();
  startNavigation();
  startMedia();
  startTextures();
  registerCommand({ id: 'undo', label: '撤销', keys: ['Ctrl+Z'], run: undo });
  registerCommand({ id: 'redo', label: '重做', keys: ['Ctrl+Y', 'Ctrl+Shift+Z'], run: redo });
  // The template asks for the key caps right here, after both commands have been registered.
  registerShortcut({
    section: 'editing',
    command: 'undo',
    action: '撤销 / 重做',
    keys: html`${keyCaps('undo')} / ${keyCaps('redo')}<small>或</small>${keyCaps('redo', 1)}`,
  });
  registerKeyHint({ section: 'help', keys: keyCaps('help'), text: '快捷键' });
  registerCommand({ id: 'fit', label: '适应视图', icon: 'fit', keys: ['Shift+F'], run: fitView });
  registerRailButton({ command: 'fit', section: 'view' });
  registerCanvasMenu(() => [{ ...commandEntry('fit'), section: 'view' }]);
  registerRuntimeStats(stageStats);
  // An observer also reports once when it begins to observe, so the size is checked after the
  // start without any resize. It reports again when a hidden mount reappears, which lets
  // `ensureStageSize` draw the layers that were put off.
  new ResizeObserver(() => {
    ensureStageSize();
    // What a larger window shows is there without a zoom.
    scheduleViewportSettle();
  }).observe(mount());
  followMutations('overlays', rafSync);
  followTheme(drawAnew);
  followLostDrawing(drawAnew);
  // The observer may stay silent here: a container 801 wide keeps its size, while its stage goes
  // from 802 at a ratio of 1.5 to 804 at 1.25.
  followScreenRatio(() => {
    ensureStageSize();
    drawAnew();
    scheduleViewportSettle();
  });
  publishStage();
  logBoot(`init() 完成 · Konva ${Konva.version}`);
}

/** In the colours of the current theme. */
function drawAnew(): void {
  colorTransformer();
  drawPlaceholder();
  drawMissingPictures();
  forgetShadows();
  drawGrid();
  // Only asks for a draw, so the changes above can share one.
  layers().main.batchDraw();
  rafSync();
}
