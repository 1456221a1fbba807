import { afterMutation } from '../../canvas/stage/after-mutation';
import { beginNodeWork, type OngoingWork } from '../../canvas/stage/node-work/node-work';
import { refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { clearErrorCardsForSource } from '../../orders/failed/error-cards';
import type { ErrorNode } from '../../orders/failed/error-node';
import { setAside } from '../../orders/retrying/set-aside';
import { loadConfigs } from '../../providers/engine-configs';
import { engineOf } from '../../providers/registry/engines';
import { lastingJobs } from '../../shell/lasting-work';
import type { GeneratorNode } from '../generator/generator-node';

const GENERATING = { busy: '生成节点正在运行' };

interface Start {
  engineId: string;
  /** What is missing beside the engine's key; empty when nothing is. */
  missing?: string;
  /** The pictures that are asked for once more; without any, all of them are. */
  failed: readonly ErrorNode[];
  /** How many pictures are still to come. */
  left(): number;
  carryOut(run: OngoingWork): Promise<WorkOutcome>;
}

/** Lets a generator work, unless it does already or its engine is not set up. The run counts as one from its first step. */
export async function startRun(
  node: GeneratorNode,
  { engineId, missing, failed, left, carryOut }: Start,
): Promise<WorkOutcome> {
  if (!engineOf(engineId)?.image) return refuse(`「${engineId}」不能生成图片，请在节点上换一个模型商`);
  if (!loadConfigs()[engineId]?.apiKey) return refuse('请先在设置中配置引擎 API Key');
  if (missing) return refuse(missing);
  const run = beginNodeWork(node, GENERATING);
  if ('ending' in run) return run;
  if (!failed.length) clearErrorCardsForSource(node.vdId);
  const putBack = setAside(failed);
  try {
    return await lastingJobs(run.scope, left, carryOut(run));
  } catch (failure) {
    run.end('生成失败');
    throw failure;
  } finally {
    putBack();
  }
}

/** The results of a run are there: they are saved, and the user hears of them, in another project too. */
export function tellOfResults({ scope }: OngoingWork, message?: string): void {
  if (scope.isOpen()) afterMutation(message);
  else if (message) say(`「${scope.project.name}」的${message}`);
}
