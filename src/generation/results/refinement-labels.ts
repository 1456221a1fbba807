import { fedBy } from '../../canvas/graph/connected';
import { followMutations } from '../../canvas/stage/after-mutation';
import { canvasNodes } from '../../canvas/stage/node-list';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { isGeneratorNode } from '../generator/generator-node';
import { isContinuationMarkNode, type MarkTool, refinementDisplayForNode } from './refinement';

/** What the generator behind a mark says until it runs. */
const WAITING = /^第\s*\d+\s*轮精修/;

/** Marks are called by their place in their chain, whatever is made or deleted around them. */
export function startRefinementLabels(): void {
  followMutations('labels', refreshRefinementDisplayLabels);
}

/** Answers whether any mark or generator is called differently now. */
export function refreshRefinementDisplayLabels(): boolean {
  let hasChanged = false;
  for (const mark of canvasNodes()) {
    const display = isContinuationMarkNode(mark) && refinementDisplayForNode(mark);
    if (!display) continue;
    const { label, round } = display;
    if ((mark as MarkTool).vdToolLabel !== label) {
      redrawAround([mark], () => Object.assign(mark, { vdToolLabel: label, vdLabel: label }));
      hasChanged = true;
    }
    const status = `第 ${round} 轮精修 · 等待标记`;
    for (const generator of fedBy(mark).filter(isGeneratorNode)) {
      if (!WAITING.test(generator.vdStatusText) || generator.vdStatusText === status) continue;
      generator.vdStatusText = status;
      hasChanged = true;
    }
  }
  return hasChanged;
}
