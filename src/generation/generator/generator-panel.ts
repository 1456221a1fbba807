import '../controls/controls.css';
import type { Size } from '../../canvas/engine/media/pictures';
import type { NodePanel } from '../../canvas/engine/node-kinds';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN } from '../modes/design-modes';
import type { GeneratorParams } from '../params/generator-params';
import { generatorStatus } from '../runs/active-runs';
import { runButton } from '../runs/run-button';
import type { GeneratorNode } from './generator-node';
import { renderGeneratorPanelDesign } from './space-panel';

export const GENERATOR_SIZE = { width: 430, height: 490 };
/** Of those that make plans and concepts. */
export const DRAWING_SIZE = { width: 390, height: 408 };

export const generatorPanel: NodePanel<GeneratorNode> = {
  class: ({ vdParams }) => (isDrawing(vdParams) ? 'plan-panel' : 'generator-panel'),

  size: ({ vdParams }) => generatorSize(vdParams),

  render: (node) => ({
    ...renderGeneratorPanelDesign(node),
    foot: runButton(node),
    status: statusOf(node),
    hint: '拖动顶部标题移动节点',
  }),
};

/** What it says of itself; who has never run it needs no hint how to open what is open. */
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
