/*
 * Hands functions for generating, prompts and upscaling to publishOnCanvas, and declares them on
 * the global CanvasMembers type.
 */
import { publishOnCanvas } from '../shell/publishing';
import { createConceptNode, createPlanNode, createTextToImageNode } from './generator/create-generator';
import { conceptPromptText } from './prompts/concept-prompt';
import { getRecipeSnapshot } from './recipes/current-recipe';
import { DESIGN_MODE_CONCEPT, findStylePreset } from './recipes/design-modes';
import type { GeneratorParams } from './recipes/generator-params';
import { refreshRefinementDisplayLabels } from './results/refinement-labels';
import { openHdUpscale } from './upscaling/upscale-dialog';

/**
 * The global type is derived from this object, so a member that is added or renamed here changes
 * there too.
 */
const CANVAS_MEMBERS = {
  createTextToImageNode,
  createPlanNode,
  createConceptNode,
  getRecipeSnapshot,
  // Wrapped so that no argument of a caller reaches the dialog.
  openHdUpscale: () => openHdUpscale(),
  refreshRefinementLabels: refreshRefinementDisplayLabels,
  // The style is looked up under the concept mode, whatever mode the parameters come from.
  __debugConceptPrompt: (params: GeneratorParams) =>
    conceptPromptText(params, findStylePreset(params.styleId, DESIGN_MODE_CONCEPT)),
};

declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishGeneration(): void {
  publishOnCanvas(CANVAS_MEMBERS);
}
