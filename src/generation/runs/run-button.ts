import { html, nothing, type TemplateResult } from 'lit-html';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import type { GeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_VISUAL, normalizeDesignMode } from '../modes/design-modes';
import { effectiveGeneratorParams } from '../params/effective-params';
import { cancelGeneratorById, isRunning } from './active-runs';
import { runGeneratorNode } from './run-generator';
import { structureInputs } from './run-inputs';
import { batchOf } from './starting';

/** Starts a generator, and says what it will make: so many pictures, or something else; while it works, ends that. */
export function runButton(node: GeneratorNode, label?: string): TemplateResult {
  if (isRunning(node)) {
    const cancel = oncePressed(() => cancelGeneratorById(node.vdId));
    return html`<button class="button" type="button" @click=${cancel}>取消生成</button>`;
  }
  const params = effectiveGeneratorParams(node);
  const mode = normalizeDesignMode(params.designMode);
  const isVisual = mode === DESIGN_MODE_VISUAL;
  const isAlone = isVisual || node.vdTextOnly;
  const count = batchOf(params) * (isAlone ? 1 : Math.max(1, structureInputs(node, mode).nodes.length));
  const run = oncePressed(() => guarded(() => runGeneratorNode(node)));
  return html`
    <button class="button primary" type="button" title=${label ? `共 ${count} 张` : nothing} @click=${run}>
      ${icon('generate', 15)}${label ?? `生成 ${count} 张${isVisual ? '视觉底图' : '渲染'}`}
    </button>
  `;
}

/** The second press of a double click meets the other button, and is not meant for it. */
function oncePressed(act: () => unknown): (event: MouseEvent) => void {
  return ({ detail }) => {
    if (detail < 2) act();
  };
}
