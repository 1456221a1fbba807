import { isComparableNode } from '../../canvas/editing/selection/selection';
import { nodeById } from '../../canvas/stage/node-list';
import type { WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { isGeneratorNode } from '../../generation/generator/generator-node';
import type { UpscaleEngine } from '../../generation/upscaling/enlarged';
import type { Resolution } from '../../generation/upscaling/resolutions';
import { runHdUpscale } from '../../generation/upscaling/run-upscale';
import { preferredUpscaleEngine } from '../../providers/registry/upscale-engine';
import { runWorkflowNodeById, type StepOptions, type StepResult } from './workflow-steps';

interface GeneratorRun {
  /** At least one picture has come, or there were all already. */
  ok: boolean;
  cancelled: boolean;
  generatorId: string;
  created: number;
  resultIds: readonly string[];
  /** In words for the user, and what it is: pictures can wait to be stored, though none has come. */
  message: string;
  status: StepResult['status'];
  /** How many pictures have failed. */
  failed: number;
  /** Why nothing has come, where the user has not ended it. */
  error?: string;
}

/** Has one generator make its pictures. */
export async function runGeneratorById(id: string, options: StepOptions = {}): Promise<GeneratorRun> {
  const isThere = isGeneratorNode(nodeById(id));
  const run: StepResult = isThere
    ? await runWorkflowNodeById(id, options)
    : { status: 'failed', message: '生成节点不存在', created: 0, resultIds: [], failed: 0 };
  const { status, message, created, resultIds, failed } = run;
  const [ok, cancelled] = [created > 0 || status === 'success', status === 'cancelled'];
  const error = ok || cancelled ? {} : { error: message };
  return { ok, cancelled, generatorId: id, created, resultIds, message, status, failed, ...error };
}

interface UpscaleOptions {
  engineId?: UpscaleEngine;
  /** Asked before each picture. */
  shouldStop?(): boolean;
}

/** Has pictures enlarged, one after another. `made` counts those that have come. Throws when there is none to enlarge. */
export async function runUpscaleByIds(
  ids: readonly string[],
  resolution: Resolution = '2k',
  onStatus: (words: string) => void = () => {},
  { engineId = preferredUpscaleEngine(), shouldStop }: UpscaleOptions = {},
): Promise<WorkOutcome & { made: number }> {
  const nodes = [...new Set(ids)].flatMap((id) => nodeById(id) ?? []).filter(isComparableNode);
  if (!nodes.length) throw new Error('没有可用于高清放大的图片');
  const outcome = await runHdUpscale(nodes, resolution, onStatus, { engineId, shouldStop });
  return { ...outcome, made: outcome.ending === 'waiting' ? 0 : outcome.ids.length };
}

/** Has the words of a book written. */
export async function runLayoutCopyById(id: string, options: StepOptions = {}): Promise<StepResult> {
  if (nodeById(id)?.vdType !== 'layout') throw new Error('版式输出节点不存在');
  return runWorkflowNodeById(id, options);
}
