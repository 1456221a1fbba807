import { graphInputNodeForPort } from '../../canvas/graph/connected';
import type { NodePanel, PanelContent } from '../../canvas/stage/node-looks';
import { generatorStatus } from '../generator/changes';
import { connectedParamNode, paramsFromNodes } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { generatorSize } from '../generator/panel-size';
import { conceptViewFor } from '../recipes/concept-views';
import { type DesignMode, isDrawing, normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { planProjectionFor } from '../recipes/plan-presets';
import { runButton } from '../runs/run-button';
import { renderConceptNodePanel } from './concept-panel';
import { renderPlanNodePanel } from './plan-panel';
import { renderGeneratorPanelDesign } from './space-panel';

/** What a generator shows by what it makes. */
interface Look {
  /** How much higher it is with what is connected. */
  more?(node: GeneratorNode): number;
  render(node: GeneratorNode): Omit<PanelContent, 'status' | 'foot'>;
  /** What the button says that starts it; without it, how many pictures come. */
  makes?(params: GeneratorParams): string;
  /** What it says of itself before it has ever run. */
  idle: string;
}

/** How much higher a panel is with a word on the parameter node that it goes by. */
const NOTE = 38;

const GENERATOR: Look = {
  render: renderGeneratorPanelDesign,
  idle: '参数实时保存',
};

const LOOKS: Record<DesignMode, Look> = {
  space: GENERATOR,
  visual: GENERATOR,
  plan: {
    more: (node) => (graphInputNodeForPort(node, 'style') ? 86 : 0) + (isInDepth(node.vdParams) ? 58 : 0),
    render: renderPlanNodePanel,
    makes: ({ planProjection }) => `生成 ${planProjectionFor(planProjection).name}`,
    idle: '先连接平面图，再生成表现图',
  },
  concept: {
    render: renderConceptNodePanel,
    makes: ({ conceptView }) => `生成${conceptViewFor(conceptView).name}概念图`,
    idle: '先连接来源图，再生成概念图',
  },
};

export const generatorPanel: NodePanel<GeneratorNode> = {
  class: ({ vdParams }) => (isDrawing(vdParams.designMode) ? 'plan-panel' : 'generator-panel'),

  size(node) {
    const { width, height } = generatorSize(node.vdParams);
    const note = connectedParamNode(node) ? NOTE : 0;
    return { width, height: height + (lookOf(node.vdParams).more?.(node) ?? 0) + note };
  },

  render(node) {
    const { render, makes, idle } = lookOf(node.vdParams);
    const status = generatorStatus(node);
    // What it asks for first can be there already.
    const untold = graphInputNodeForPort(node, 'structure') ? GENERATOR.idle : idle;
    const { designMode = node.vdParams.designMode } = paramsFromNodes(node);
    return {
      ...render(node),
      foot: runButton(node, designMode === node.vdParams.designMode ? makes?.(node.vdParams) : undefined),
      // Who sees the panel needs no word on how to open it, and the hint beside it says how to move it.
      status: status.includes('点击节点') ? untold : status.replace(/ · 拖动顶部标题.*$/, '') || untold,
    };
  },
};

function lookOf({ designMode }: GeneratorParams): Look {
  return LOOKS[normalizeDesignMode(designMode)];
}

/** With a word of caution on its panel. */
function isInDepth({ planProjection }: GeneratorParams): boolean {
  return planProjectionFor(planProjection).id === 'perspective';
}
