/*
 * Sets up generation in one synchronous pass: node kinds, the source of the recipe's engine, then
 * error cards, orders, recovery and pending pictures, and after them the runs, panels and tools
 * for results. It keeps no state of its own, and an exception in one call leaves the rest
 * unstarted.
 */
import { registerNodeKind } from '../canvas/engine/node-kinds';
import { registerRecipeEngine } from '../canvas/nodes/model-usage';
import { startComparing } from './comparing/start';
import { offerGenerators } from './generator/menu-entries';
import { startOrders } from './orders/orders';
import { generatorKind } from './panels/generator-kind';
import { paramKind } from './panels/param-kind';
import { startHistoryList } from './past-runs/history-list';
import { startPendingVisuals } from './pending/pending-visuals';
import { startPictureControls } from './quick-bar/start';
import { startRecipePanel } from './recipe-panel/start';
import { startRecipeRuns } from './recipe-runs/start';
import { currentRecipe } from './recipes/current-recipe';
import { offerContinueMark } from './results/continue-mark-offers';
import { startRefinementLabels } from './results/refinement-labels';
import { startRecovery } from './retrying/recovery';
import { startErrorCards } from './retrying/start';
import { startRuns } from './runs/start';
import { startUpscaling } from './upscaling/start';
import { startVariants } from './variants/start';

/** Lets the user make pictures from pictures and words, on the canvas. */
export function startGeneration(): void {
  registerNodeKind(generatorKind);
  registerNodeKind(paramKind);
  // Asks for the current recipe anew at each call, so a recipe chosen after startup counts as
  // well; with none, the result is an empty text.
  registerRecipeEngine(() => currentRecipe()?.engineId ?? '');
  offerGenerators();
  startErrorCards();
  startOrders();
  // Comes after the error cards and orders have been started, and before the runs are.
  startRecovery();
  startPendingVisuals();
  startRuns();
  startHistoryList();
  startRecipeRuns();
  startRecipePanel();
  startRefinementLabels();
  startComparing();
  startVariants();
  offerContinueMark();
  startUpscaling();
  startPictureControls();
}
