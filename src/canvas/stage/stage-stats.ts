/*
 * Gathers the canvas figures for the runtime statistics, counted afresh at each call from the node
 * list, the running work, the history, the view and the stage.
 */
import type { RuntimeStats } from '../../shell/runtime-stats';
import { historyDepth } from './history/history';
import { nodes } from './node-list';
import { workOnCanvas } from './node-work/node-work';
import { stage } from './stage';
import { zoom } from './view/view';

/** The engine's own figures of the open canvas. */
export function stageStats(): Partial<RuntimeStats> {
  const byType: Record<string, number> = {};
  for (const { type } of nodes) byType[type] = (byType[type] ?? 0) + 1;
  const { width, height } = stage().size();
  // The zoom is reported in percent: 0.256 becomes 26.
  return {
    nodes: nodes.length,
    byType,
    running: workOnCanvas().length,
    bitmapCache: nodes.filter(({ sceneNode }) => sceneNode.isCached()).length,
    ...historyDepth(),
    zoom: Math.round(zoom() * 100),
    viewport: { w: Math.round(width), h: Math.round(height) },
  };
}
