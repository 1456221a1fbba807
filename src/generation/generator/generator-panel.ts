import { html } from 'lit-html';
import type { Size } from '../../canvas/engine/media/pictures';
import type { NodePanel } from '../../canvas/engine/node-kinds';
import { currentRoom } from '../../canvas/engine/state-sections';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN } from '../modes/design-modes';
import type { GeneratorParams } from '../params/generator-params';
import { generatorStatus } from '../runs/active-runs';
import { runButton } from '../runs/run-button';
import { type GeneratorNode, generatorTitle } from './generator-node';
import { generatorSummary, textToImageSummary } from './summary';

export const GENERATOR_SIZE = { width: 430, height: 470 };
/** Of those that make plans and concepts. */
export const DRAWING_SIZE = { width: 390, height: 408 };

export const generatorPanel: NodePanel<GeneratorNode> = {
  class: ({ vdParams }) => (isDrawing(vdParams) ? 'plan-panel' : 'generator-panel'),

  size: ({ vdParams }) => generatorSize(vdParams),

  render: (node) => ({
    title: generatorTitle(node.vdParams, node.vdTextOnly),
    detail: node.vdRoom || currentRoom() || '空间方案',
    icon: 'generate',
    body: html`<p>${node.vdTextOnly ? textToImageSummary(node) : generatorSummary(node)}</p>`,
    foot: runButton(node),
    status: statusOf(node),
  }),
};

function statusOf(node: GeneratorNode): string {
  const status = generatorStatus(node);
  return status.includes('点击节点') ? '参数实时保存' : status;
}

/** How much room a generator takes on the canvas. */
export function generatorSize(params: GeneratorParams): Size {
  return isDrawing(params) ? DRAWING_SIZE : GENERATOR_SIZE;
}

/** Plans and concepts have panels of their own. */
function isDrawing({ designMode }: GeneratorParams): boolean {
  return designMode === DESIGN_MODE_PLAN || designMode === DESIGN_MODE_CONCEPT;
}
