import type { TemplateResult } from 'lit-html';
import { slider } from '../../canvas/editing/controls/fields';
import { USUAL_STRENGTH } from '../recipes/recipe';

export function strengthSlider(
  strength: number | undefined,
  move: (strength: number) => void,
  isOff?: string | false,
): TemplateResult {
  // The slider does not jump out of the hand that has moved it to its end.
  const isInHand = document.activeElement?.matches('input[type="range"]') ?? false;
  const value = strength || (strength === 0 && isInHand ? 0 : USUAL_STRENGTH);
  const shown = value ? `${value}` : `0 · 按 ${USUAL_STRENGTH} 计`;
  return slider({ name: '结构保持', value, range: { least: 0, most: 100 }, shown, isOff, move });
}
