import { refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { type PaidRun, runOrders } from '../../orders/runs/run-orders';
import { engineOf } from '../../providers/registry/engines';
import { hasKey } from '../controls/ask-for-key';
import type { GeneratorNode } from '../generator/generator-node';

interface GeneratorRun extends Omit<PaidRun, 'node' | 'job'> {
  engineId: string;
  /** What is missing beside the engine's key; empty when nothing is. */
  missing?: string;
}

/** Lets a generator work, unless it does already or its engine is not set up. */
export async function orderForGenerator(
  node: GeneratorNode,
  { engineId, missing, ...run }: GeneratorRun,
): Promise<WorkOutcome> {
  if (!engineOf(engineId)?.image) return refuse(`「${engineId}」不能生成图片，请在节点上换一个模型商`);
  if (!hasKey(engineId)) return refuse('请先在设置中配置引擎 API Key');
  if (missing) return refuse(missing);
  return runOrders({ ...run, node, job: { busy: '生成节点正在运行' } });
}
