import { fedBy } from '../../canvas/graph/connected';
import { followMutations } from '../../canvas/stage/after-mutation';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { isGeneratorNode } from '../generator/generator-node';
import { type MarkTool, refinementDisplayForNode, refinementsOnCanvas } from './refinement';

/** What the generator behind a mark says until it runs. */
const WAITING = /^第\s*\d+\s*轮精修/;

export function isWaitingForMark(status: unknown): boolean {
  return typeof status === 'string' && WAITING.test(status);
}

/** Marks are called by their place in their chain, whatever is made or deleted around them. */
export function startRefinementLabels(): void {
  followMutations('labels', refreshRefinementDisplayLabels);
}

/** Answers whether any mark or generator is called differently now. */
export function refreshRefinementDisplayLabels(): boolean {
  let hasChanged = false;
  const refinements = refinementsOnCanvas();
  for (const mark of refinements.keys()) {
    const display = refinementDisplayForNode(mark, refinements);
    if (!display) continue;
    const { label, round } = display;
    if ((mark as MarkTool).vdToolLabel !== label) {
      redrawAround([mark], () => Object.assign(mark, { vdToolLabel: label, vdLabel: label }));
      hasChanged = true;
    }
    const status = `第 ${round} 轮精修 · 等待标记`;
    for (const generator of fedBy(mark).filter(isGeneratorNode)) {
      if (!isWaitingForMark(generator.vdStatusText) || generator.vdStatusText === status) continue;
      generator.vdStatusText = status;
      hasChanged = true;
    }
  }
  return hasChanged;
}
