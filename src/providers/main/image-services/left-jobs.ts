import { failureText } from '../../../contract/plain';
import type { DeliveryId } from '../../../contract/services';
import type { Work } from '../../../desktop/main/seam';
import { engineConfig } from '../../../shell/main/engine-settings';
import { NoAnswer } from '../../../shell/main/network/no-answer';
import { keepAnswer, keepJob, keptJob, noteSent, type OrderedJob } from '../answer-store';
import type { Answer } from '../exchange';
import { keyFor } from '../keyed-exchange';
import { followDashScope } from './dashscope';
import type { Ordering } from './jobs';
import { followReplicate } from './replicate';
import { followGeneration } from './runninghub/generate';
import { followWorkflow } from './runninghub/panorama';
import { followUpscale } from './runninghub/upscale';
import { Refusal } from './service-record';
import { followTopaz } from './topaz';

/** Keeps the pictures that a job makes until the window has stored them, as a service would answer them. */
export function keeping<Request extends { delivery?: DeliveryId; baseURL?: string }, Result, Progress>(
  kind: OrderedJob['kind'],
  run: (request: Request, work: Work<Progress> & Ordering) => Promise<Result>,
  picturesIn: (result: Result) => string[],
): (request: Request, work: Work<Progress>) => Promise<Result> {
  return async (request, work) => {
    const { delivery: id } = request;
    if (!id) return run(request, work);
    await noteSent(id);
    // Where the task is known, whatever address the user has set by the time that it is asked for.
    const baseURL = request.baseURL || engineConfig(engineIn(kind)).baseURL;
    let reason: unknown;
    const result = run(request, {
      ...work,
      ordered: (taskId, sent) => keepJob(id, { kind, taskId, baseURL, sent }),
      failed(why) {
        reason = why;
      },
    });
    const answer = async () => {
      const pictures = picturesIn(await result);
      if (reason) throw reason;
      return answerWith(pictures);
    };
    // Replicate ends what is cancelled. The others go on, and charge for it.
    const goesOn = (failure: unknown) =>
      mayStillCome(failure) || (work.signal.aborted && kind !== 'replicate:lama-repair');
    // Why there is nothing, the result tells itself.
    await keepAnswer(id, answer, goesOn).catch(() => {});
    return result;
  };
}

/** How a job is followed on that an ended application has left; answers its pictures. */
const FOLLOWED: Record<OrderedJob['kind'], (job: OrderedJob, signal: AbortSignal) => Promise<string | string[]>> = {
  'runninghub:generate': (job, signal) => followGeneration(job, job.taskId, signal),
  'runninghub:upscale': (job, signal) => followUpscale(job, job.taskId, signal),
  'runninghub:panorama-repair': followWorkflow,
  'topaz302:upscale': followTopaz,
  'bailian:panorama-repair': followDashScope,
  'replicate:lama-repair': followReplicate,
};

/**
 * The answer to a job that was under way when the application ended; null when there was none, or none will come. Fails
 * when nobody can know that now: the job stays on the disk, and can be asked for again.
 */
export async function collectJob(id: DeliveryId, signal: AbortSignal): Promise<Answer | null> {
  const job = await keptJob(id);
  const follow = job && FOLLOWED[job.kind];
  if (!follow) return null;
  if (!keyFor({ engine: engineIn(job.kind) })) throw new Error('任务已经提交，填写这个引擎的 API Key 后可以取回图片');
  try {
    return await keepAnswer(id, async () => answerWith([await follow(job, signal)].flat()), mayStillCome);
  } catch (failure) {
    if (mayStillCome(failure)) throw failure;
    console.warn('[services] a job from before has no result', failureText(failure));
    return null;
  }
}

function engineIn(kind: OrderedJob['kind']): string {
  return kind.slice(0, kind.indexOf(':'));
}

/** Whether a job has only not been heard of, or its key was refused. */
function mayStillCome(failure: unknown): boolean {
  const reason = failure instanceof Error && failure.cause ? failure.cause : failure;
  return reason instanceof NoAnswer || (reason instanceof Refusal && [401, 403].includes(reason.status));
}

function answerWith(pictures: string[]): Answer {
  const body = Buffer.from(JSON.stringify({ data: pictures.map((url) => ({ url })) }));
  return { status: pictures.length > 0 ? 200 : 404, type: 'application/json', body };
}
