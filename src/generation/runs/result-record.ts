/*
 * Gives a finished picture its name and the record of how it was made. Both functions take the run
 * and one of its cameras as they were prepared, and read nothing from the canvas graph themselves.
 * The record gathers the settings, the connected inputs and what was sent for this camera, so that
 * a later refinement can go on from it. Reference colours pass through `withoutPrompts` on their
 * way into it.
 */
import { clonePlain } from '../../contract/plain';
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import type { ColourSummary } from '../../providers/colours/summary';
import { conceptViewFor } from '../recipes/concept-views';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN } from '../recipes/design-modes';
import { planProjectionFor } from '../recipes/plan-presets';
import type { GenerationContext } from '../results/generation-context';
import type { ReadyCamera, ReadyRun } from './prepare-run';

/** What a result is called. `variant` is its place among those of one camera, of which there are `batch`. */
export function resultLabel({ mode, params, recipe }: ReadyRun, camera: ReadyCamera, variant: number, batch: number) {
  // Counted among all connected inputs, also those that could not be read: if the second of three
  // is skipped, the results are numbered 1 and 3.
  const number = camera.input.sourceIndex + 1;
  const { styleName } = recipe;
  const name =
    mode === DESIGN_MODE_PLAN
      ? `${planProjectionFor(params.planProjection).name} · ${styleName} · 楼层 ${number}F`
      : mode === DESIGN_MODE_CONCEPT
        ? `概念 · ${conceptViewFor(params.conceptView).name} · ${styleName} · 机位 ${number}`
        : `${styleName} · 机位 ${number}`;
  // A single picture needs no variant number. With a batch of 3, variant 0 is called 变体 1.
  return batch > 1 ? `${name} · 变体 ${variant + 1}` : name;
}

/** What a result remembers of how it was made. */
export function resultContext(
  run: ReadyRun,
  camera: ReadyCamera,
  variantIndex: number,
  { generatorId, runId }: { generatorId: string; runId: string },
): GenerationContext {
  const { params, inputs, recipe } = run;
  const { input } = camera;
  const { exterior } = inputs.light ?? {};
  // What was not connected is kept as an empty string, or null for the light, so the fields are
  // there either way. Indexes count from zero and numbers from one. The camera counts as
  // conditioned on the style when the picture sent is no longer the one that was read. `createdAt`
  // is the moment of this call, so results of one run can differ in it while they share `runId`.
  return {
    version: 1,
    designMode: run.mode,
    generatorId,
    generationRunId: runId,
    generatorName: recipe.styleName,
    cameraIndex: input.sourceIndex,
    cameraNumber: input.sourceIndex + 1,
    variantIndex,
    variantNumber: variantIndex + 1,
    sourceNodeId: input.source.vdId,
    markNodeId: input.mark?.group.vdId ?? '',
    markSourceNodeId: input.mark?.camera.sourceId ?? '',
    markInstruction: input.mark?.camera.instruction ?? '',
    styleNodeId: inputs.style?.id ?? '',
    referenceKind: camera.referenceKind,
    referenceMode: run.referenceMode,
    referenceStrength: run.referenceStrength,
    referenceAppearance: withoutPrompts(run.appearance),
    styleConditionedCamera: camera.sent !== camera.picture,
    materialRoom: inputs.materialRoom,
    exteriorReferenceSrc: exterior?.src ?? '',
    exteriorReferenceName: exterior?.name ?? '',
    lightConfig: clonePlain(inputs.light ?? null),
    engineId: params.engineId,
    model: params.model ?? '',
    size: params.size,
    aspect: params.aspect,
    sourceSize: camera.size,
    prompt: camera.prompt,
    materialText: camera.materialText,
    recipe: clonePlain(recipe),
    paramsSnapshot: clonePlain(params),
    parentResultId: inputs.baseId,
    consistencyReferenceIds: inputs.siblingIds,
    refinementRound: inputs.refinementRound,
    createdAt: new Date().toISOString(),
  };
}

/** What a reference looked like, as results keep it. */
export function withoutPrompts(appearance: ReferenceAppearance | null): ColourSummary | null {
  if (!appearance) return null;
  // The rest pattern makes a new object without the two prompts and leaves the appearance itself
  // whole, as the run still holds it.
  const { prompt: _prompt, atmospherePrompt: _atmospherePrompt, ...colours } = appearance;
  return colours;
}
