import type { ReferenceAppearance } from '../../providers/colours/appearance';
import type { ReferenceMode } from '../../providers/registry/model-tuning';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN, type DesignMode } from '../recipes/design-modes';
import {
  MATERIAL_BOUNDARY,
  PLAN_LOCK,
  PLAN_REFERENCE,
  REFERENCE_PRIORITY,
  STRUCTURE_LOCK,
  STYLE_DIVISION,
} from './rules';

type Appearance = ReferenceAppearance | null | undefined;

/** What a style reference passes on to a picture, and what not. */
export function styleRules(mode: DesignMode, taking: ReferenceMode, appearance: Appearance): (string | false)[] {
  // A free view builds the room anew: its own prompt says what becomes of the two pictures.
  if (mode === DESIGN_MODE_CONCEPT) return [coloursOf(taking, appearance)];
  const boundary = taking === 'material' && MATERIAL_BOUNDARY;
  if (mode === DESIGN_MODE_PLAN) {
    return [STYLE_DIVISION.plan[taking], PLAN_LOCK, boundary, PLAN_REFERENCE[taking], coloursOf(taking, appearance)];
  }
  const colours = taking === 'atmosphere' ? appearance?.atmospherePrompt : appearance?.prompt;
  return [
    STYLE_DIVISION.room[taking],
    STRUCTURE_LOCK,
    boundary,
    [REFERENCE_PRIORITY[taking], colours].filter(Boolean).join('\n'),
  ];
}

/** The colours of a reference for a picture that is no rendering of the room in the first one. */
export function coloursOf(taking: ReferenceMode, appearance: Appearance): string {
  if (!appearance) return '';
  const what = taking === 'atmosphere' ? '参考图光影量化（只接管光影与氛围）' : '参考图外观量化';
  return `${what}：${appearance.summary}。`;
}
