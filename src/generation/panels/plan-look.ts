import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { choiceButtons } from '../../canvas/editing/controls/fields';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { changeParams } from '../controls/edits';
import { sharedParams } from '../controls/shared-params';
import type { GeneratorNode } from '../generator/generator-node';
import { PLAN_COLOR_PRESETS, planColorPresetFor, planStyleFor, planStylePresetsFor } from '../recipes/plan-presets';
import { analyzePlanStyleReference } from './style-colours';

const BY_REFERENCE = '移除参考图后可重新选择';

/** What a plan looks like: as its project, as a picture, or in a style and a palette of its own. */
export function planLook(node: GeneratorNode, style?: CanvasNode): TemplateResult {
  const { planFollowProject = true } = node.vdParams;
  const palette = planColorPresetFor(node.vdParams);
  const isOwn = !style && !planFollowProject;
  const choose = (params: { planStyleId?: string; planPaletteId?: string }) => {
    const isFlat = params.planStyleId === 'plan-flat';
    changeParams(node, { ...params, planFollowProject: false, ...(isFlat && { planWallHeight: 1200 }) });
  };
  const isOff = style ? BY_REFERENCE : sharedParams(node).otherMode;
  const shared = { look: `preset-buttons${isOwn ? '' : ' following'}`, isOff };
  return html`
    ${style ? referenceColours(node, style) : nothing}
    <div>
      <span class="control-name">风格预设 ${followSwitch(node, { isOff, isTaken: !!style })}</span>
      ${choiceButtons({
        ...shared,
        name: '风格预设',
        buttons: planStylePresetsFor(node.vdParams.planProjection).map(({ id, name, prompt }) => ({
          id,
          name,
          tip: prompt,
          face: html`<b>${name}</b><small>${tagOf(id)}</small>`,
        })),
        value: isOwn ? planStyleFor(node.vdParams).id : null,
        choose: (planStyleId) => choose({ planStyleId }),
      })}
    </div>
    <div>
      <span class="control-name">
        流行配色 <span>${style ? '参考图接管' : planFollowProject ? '跟随当前空间' : palette.name}</span>
      </span>
      ${choiceButtons({
        ...shared,
        name: '彩平图流行配色',
        buttons: PLAN_COLOR_PRESETS.map(({ id, name, swatches, prompt }) => ({
          id,
          name,
          tip: prompt,
          face: html`${swatchesOf(swatches)}<b>${name}</b>`,
        })),
        value: isOwn ? palette.id : null,
        choose: (planPaletteId) => choose({ planPaletteId }),
      })}
    </div>
  `;
}

function followSwitch(
  node: GeneratorNode,
  { isOff, isTaken }: { isOff: string | false; isTaken: boolean },
): TemplateResult {
  const follow = ({ currentTarget }: Event) => {
    if (currentTarget instanceof HTMLInputElement) changeParams(node, { planFollowProject: currentTarget.checked });
  };
  return html`
    <label class="follow" title=${isOff || '沿用当前项目的风格、材质、色板和光影'}>
      <input
        type="checkbox"
        .checked=${live(node.vdParams.planFollowProject ?? true)}
        ?disabled=${!!isOff}
        @change=${follow}
      />
      ${isTaken ? '参考图接管' : '跟随当前空间'}
    </label>
  `;
}

/** The colours that the plan takes over from a picture. */
function referenceColours(node: GeneratorNode, style: CanvasNode): TemplateResult {
  const { found, problem } = analyzePlanStyleReference(node, style);
  const isLooking = !found && !problem;
  return html`
    <div class="reference-colours ${problem ? 'failed' : ''}">
      <b>${isLooking ? '正在提取参考图配色…' : problem ? '参考图已接管' : '参考图配色接管'}</b>
      <i>${found?.tone ?? (isLooking ? '分析中' : '自动读取')}</i>
      ${found ? swatchesOf(found.dominant) : nothing}
      <p title=${found?.summary ?? nothing}>${found?.summary ?? problem ?? '正在分析主色、明暗和冷暖倾向…'}</p>
      <small>移除参考图后可重新选择下方预设</small>
    </div>
  `;
}

function swatchesOf(colours: readonly string[]): TemplateResult {
  return html`
    <span class="swatches" aria-hidden="true">
      ${colours.map((colour) => html`<i title=${colour} .style=${`background: ${colour}`}></i>`)}
    </span>
  `;
}

/** What a style is good for, in a word. */
function tagOf(id: string): string {
  if (id === 'plan-flat') return '纯二维';
  if (id === 'plan-clean' || id === 'axo-line') return '清晰结构';
  return /dark|commercial/.test(id) ? '对比表现' : '柔和材质';
}
