/*
 * Connects the generation features to the canvas in one synchronous pass: node kinds first, then
 * the links to engines and keys, then the starters of the single features, and at last the
 * publishing. Nothing is awaited or caught here, so an exception in one call keeps the later ones
 * from running.
 */
import { registerRecipeEngine } from '../canvas/cards/model-usage';
import { invalidatePersistentPanels } from '../canvas/editing/panels/panels';
import { registerNodeKind } from '../canvas/stage/node-kinds';
import { followNewKeys } from '../providers/engine-configs';
import { followEngines } from '../providers/engine-news';
import { startComparing } from './comparing/start-comparing';
import { takeUpFirstEngine } from './controls/models';
import { startRecipeRuns } from './drawer/runs/start-recipe-runs';
import { startRecipePanel } from './drawer/start-recipe-panel';
import { offerGenerators } from './generator/menu-entries';
import { followPromptTools } from './generator/prompt-tools';
import { generatorKind } from './panels/generator-kind';
import { paramKind } from './panels/param-kind';
import { startPictureControls } from './quick-bar/start-picture-controls';
import { currentRecipe } from './recipes/current-recipe';
import { offerContinueMark } from './results/continue-mark-offers';
import { startRefinementLabels } from './results/refinement-labels';
import { startRuns } from './runs/start-runs';
import { startUpscaling } from './upscaling/start-upscaling';
import { startVariants } from './variants/start-variants';
import { publishGeneration } from './window-objects';

/** Lets the user make pictures from pictures and words, on the canvas. */
export function startGeneration(): void {
  registerNodeKind(generatorKind);
  registerNodeKind(paramKind);
  // Passed as a function, so the engine is read from the current recipe at each call and not fixed
  // at startup. Without a recipe it gives an empty text.
  registerRecipeEngine(() => currentRecipe()?.engineId ?? '');
  // The function itself is handed over, to be called when keys change; it does not run on this
  // line.
  followNewKeys(takeUpFirstEngine);
  // What they offer is known from the settings.
  followEngines(() => invalidatePersistentPanels());
  offerGenerators();
  startRuns();
  startRecipeRuns();
  startRecipePanel();
  startRefinementLabels();
  followPromptTools();
  startComparing();
  startVariants();
  offerContinueMark();
  startUpscaling();
  startPictureControls();
  publishGeneration();
}
