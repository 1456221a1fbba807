import { isRecord } from '../../contract/plain';
import { PLAN_STYLE_PRESETS } from './plan-presets';
import { STYLE_PRESETS, type StylePreset, VISUAL_STYLE_PRESETS } from './style-presets';

export const DESIGN_MODE_SPACE = 'space';
export const DESIGN_MODE_VISUAL = 'visual';
export const DESIGN_MODE_PLAN = 'plan';
export const DESIGN_MODE_CONCEPT = 'concept';

/**
 * What a generator makes: a render that keeps a room's structure, a base image for graphic design, a drawing of a floor
 * plan, or a free view of a concept.
 */
export type DesignMode =
  typeof DESIGN_MODE_SPACE | typeof DESIGN_MODE_VISUAL | typeof DESIGN_MODE_PLAN | typeof DESIGN_MODE_CONCEPT;

/** A stored mode; anything unknown is a space render. */
export function normalizeDesignMode(value: unknown): DesignMode {
  return value === DESIGN_MODE_VISUAL || value === DESIGN_MODE_PLAN || value === DESIGN_MODE_CONCEPT
    ? value
    : DESIGN_MODE_SPACE;
}

/** Whether a mode draws anew what a picture shows, and cannot begin without one. */
export function isDrawing(mode: unknown): mode is typeof DESIGN_MODE_PLAN | typeof DESIGN_MODE_CONCEPT {
  return mode === DESIGN_MODE_PLAN || mode === DESIGN_MODE_CONCEPT;
}

/** What of a node says how it was made. */
interface Made {
  vdParams?: unknown;
  vdGenerationContext?: unknown;
  vdLayout?: unknown;
}

/** The mode that a generator works in, or that a result or a layout book was made in. */
export function designModeOfNode(node: Made | null | undefined): DesignMode {
  const records = [node?.vdParams, node?.vdGenerationContext, node?.vdLayout];
  return normalizeDesignMode(records.map((record) => isRecord(record) && record.designMode).find(Boolean));
}

/** The styles that a `styleId` can name. A plan has its own in `planStyleId`. */
export function stylePresetsForMode(mode: unknown): readonly [StylePreset, ...StylePreset[]] {
  if (mode === DESIGN_MODE_VISUAL) return VISUAL_STYLE_PRESETS;
  return mode === DESIGN_MODE_PLAN ? PLAN_STYLE_PRESETS.color : STYLE_PRESETS;
}

/** The style with this id; the mode's first one when there is none. */
export function findStylePreset(id: unknown, mode: unknown): StylePreset {
  const presets = stylePresetsForMode(mode);
  return presets.find((preset) => preset.id === id) ?? presets[0];
}
