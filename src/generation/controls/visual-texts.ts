/*
 * Draws two lists and two text fields over the four visual parameters. It keeps nothing itself:
 * values come from `params`, each edit goes out through `change` as an object with that one key,
 * and `lock` gives the reason why a field cannot be set, or false. Without a `lock`, every field
 * is open.
 */
import { html, type TemplateResult } from 'lit-html';
import { labelledChoice, lockedBy } from '../../canvas/editing/controls/choice';
import { textField } from '../../canvas/editing/controls/fields';
import type { GeneratorParams } from '../recipes/generator-params';
import { VISUAL_COMPOSITIONS, VISUAL_WHITESPACES } from '../recipes/style-presets';
import type { Lock } from './shared-params';

/** How a base image for graphic design is laid out, and what it is to say. */
export function visualTexts(
  params: Partial<GeneratorParams>,
  change: (params: Partial<GeneratorParams>) => void,
  lock: Lock = () => false,
): TemplateResult {
  // An absent text becomes an empty field. The lists fall back to their first entry, also for an
  // empty string, but that is just shown: nothing goes to `change` until the user picks.
  const { visualComposition, visualWhitespace, visualPalette = '', visualPrompt = '' } = params;
  const composition = {
    name: '构图',
    ...lockedBy(lock('visualComposition')),
    options: VISUAL_COMPOSITIONS.map((value) => ({ value, label: value })),
    value: visualComposition || VISUAL_COMPOSITIONS[0],
    choose: (chosen: string) => change({ visualComposition: chosen }),
  };
  const whitespace = {
    name: '留白',
    ...lockedBy(lock('visualWhitespace')),
    options: VISUAL_WHITESPACES.map((value) => ({ value, label: value })),
    value: visualWhitespace || VISUAL_WHITESPACES[0],
    choose: (chosen: string) => change({ visualWhitespace: chosen }),
  };
  return html`
    <div class="choices two">
      ${labelledChoice(composition)}${labelledChoice(whitespace)}
    </div>
    ${textField({
      name: '主色',
      isOff: lock('visualPalette'),
      value: visualPalette,
      placeholder: '如：奶油白 / 深棕',
      isShort: true,
      write: (text) => change({ visualPalette: text }),
    })}
    ${textField({
      name: '视觉要求',
      isOff: lock('visualPrompt'),
      value: visualPrompt,
      placeholder: '主体、卖点、氛围与画面意图',
      write: (text) => change({ visualPrompt: text }),
    })}
  `;
}
