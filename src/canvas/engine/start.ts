/*
 * Sets up the canvas engine in one synchronous run: init() comes first, then the grid, input,
 * navigation, textures and keyboard, then the commands for undo, redo and fitting the view. What
 * follows later comes through callbacks, one for the size of the mount and one for the theme.
 */
import './engine.css';
import Konva from 'konva';
import { logBoot } from '../../shell/boot-log';
import { followTheme } from '../../shell/theme';
import { bindKeyboard, registerCommand } from './commands';
import { toastScriptErrors } from './error-toasts';
import { drawGrid, startGrid } from './grid';
import { redo, undo } from './history';
import { bindInput } from './input';
import { startNavigation } from './navigation';
import { drawPlaceholder } from './pictures';
import { repaintScene } from './scene';
import { colorTransformer, ensureStageSize, init, mount } from './stage';
import { startTextures } from './textures';
import { fitView } from './view';

/** Builds the canvas into the page, before any project is open, and lets the user move about on it. */
export function startEngine(): void {
  toastScriptErrors();
  logBoot('init() 开始');
  init();
  startGrid();
  bindInput();
  startNavigation();
  startTextures();
  bindKeyboard();
  registerCommand({ id: 'undo', label: '撤销', keys: ['Ctrl+Z'], run: undo });
  registerCommand({ id: 'redo', label: '重做', keys: ['Ctrl+Y', 'Ctrl+Shift+Z'], run: redo });
  registerCommand({ id: 'fit', label: '适应视图', keys: ['Shift+F'], run: fitView });
  // An observer also reports the size an element has when observing begins, so this does not wait
  // for a first resize.
  new ResizeObserver(ensureStageSize).observe(mount());
  // Pixels on a canvas do not follow a style sheet, so a new theme has to be painted. The scene
  // comes last, once the placeholder has its new colours.
  followTheme(() => {
    colorTransformer();
    drawPlaceholder();
    drawGrid();
    repaintScene();
  });
  logBoot(`init() 完成 · Konva ${Konva.version}`);
}
