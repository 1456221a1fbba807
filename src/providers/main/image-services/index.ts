import { z } from 'zod';
import type { ImageServiceRequests } from '../../../contract/image-services';
import { failureText } from '../../../contract/plain';
import type { DeliveryId } from '../../../contract/services';
import { handle, nothing, type Work } from '../../../desktop/main/seam';
import { engineConfig } from '../../../shell/main/engine-settings';
import { deliver, keepJob, keptJob, type OrderedJob } from '../deliveries';
import type { Answer } from '../exchange';
import { keyFor } from '../keyed-exchange';
import { NoAnswer } from '../no-answer';
import { receive } from '../received-pictures';
import { bailianPanoramaJobs, repairWithDashScope } from './dashscope';
import { cancelJob, type JobKind, type Ordering } from './jobs';
import { localLamaJobs, repairLocally } from './local-lama/repair';
import { localLamaStatus } from './local-lama/runtime';
import { checkReplicate, repairWithReplicate, replicateLamaJobs } from './replicate';
import { checkRunningHub } from './runninghub/check';
import { followGeneration, generateWithRunningHub } from './runninghub/generate';
import { repairWithRunningHub, runninghubPanoramaJobs } from './runninghub/panorama';
import { followUpscale, upscaleWithRunningHub } from './runninghub/upscale';
import { Refusal } from './service-record';
import { checkTopaz302, followTopaz, topaz302Jobs, upscaleWithTopaz } from './topaz';

const text = z.string().optional();
const access = { apiKey: text, baseURL: text };
const kept = { delivery: z.string().max(1000).optional() };
const job = { requestId: text };
const panorama = { ...access, ...job, imageDataURL: text, maskDataURL: text, prompt: text };
const upscale = { ...access, ...kept, imageDataURL: z.string(), resolution: text };
const workflow = {
  appId: text,
  imageNodeId: text,
  imageFieldName: text,
  maskNodeId: text,
  maskFieldName: text,
  promptNodeId: text,
  promptFieldName: text,
  instanceType: text,
  usePersonalQueue: z.boolean().optional(),
};

/** The image services that have a protocol of their own. */
export function registerImageServiceRequests(): void {
  handle('runninghub:check', z.object(access), checkRunningHub);
  const generation = z.object({ ...access, ...kept, prompt: text, imageDataURL: text, size: text, aspect: text });
  handle(
    'runninghub:generate',
    generation,
    keeping('runninghub:generate', generateWithRunningHub, (url) => [url]),
  );
  handle(
    'runninghub:upscale',
    z.object(upscale),
    keeping('runninghub:upscale', upscaleWithRunningHub, ({ urls }) => urls),
  );
  handle('runninghub:panorama-repair', z.object({ ...panorama, ...workflow }), atAddress(repairWithRunningHub));
  handleCancel('runninghub:panorama-cancel', runninghubPanoramaJobs);

  handle('local-lama:status', nothing, localLamaStatus);
  const local = z.object({ ...job, imageDataURL: text, radius: z.number().optional() });
  handle('local-lama:panorama-repair', local, atAddress(repairLocally));
  handleCancel('local-lama:panorama-cancel', localLamaJobs);

  handle('topaz302:check', z.object(access), checkTopaz302);
  const enlargement = z.object({ ...upscale, ...job, targetShortEdge: z.number().optional(), model: text });
  handle('topaz302:upscale', enlargement, atAddress(keeping('topaz302:upscale', upscaleWithTopaz, enlarged)));
  handleCancel('topaz302:cancel', topaz302Jobs);

  const repaint = z.object({ ...panorama, foregroundDataURL: text, model: text });
  handle('bailian:panorama-repair', repaint, atAddress(repairWithDashScope));
  handleCancel('bailian:panorama-cancel', bailianPanoramaJobs);

  handle('replicate:check', z.object(access), checkReplicate);
  handle('replicate:lama-repair', z.object(panorama), atAddress(repairWithReplicate));
  handleCancel('replicate:lama-cancel', replicateLamaJobs);
}

type CancelName = Extract<keyof ImageServiceRequests, `${string}cancel`>;

function handleCancel(name: CancelName, kind: JobKind): void {
  handle(name, z.object(job), (request) => cancelJob(kind, request));
}

/** The window gets the picture of a job by its address: as a text, it would hold the page up. */
function atAddress<Request, Result extends object>(
  run: (request: Request, work: Work<never>) => Promise<Result>,
): typeof run {
  return async (request, work) => {
    const result = await run(request, work);
    if (!('dataURL' in result)) return result;
    const text = String(result.dataURL);
    if (!text.startsWith('data:')) return result;
    return { ...result, dataURL: receive(Buffer.from(text.slice(text.indexOf(',') + 1), 'base64')).address };
  };
}

/** Keeps the pictures that a job makes until the window has stored them, as a service would answer them. */
function keeping<Request extends { delivery?: DeliveryId; baseURL?: string }, Result>(
  kind: keyof typeof FOLLOWED,
  run: (request: Request, work: Work<never> & Ordering) => Promise<Result>,
  picturesIn: (result: Result) => string[],
): (request: Request, work: Work<never>) => Promise<Result> {
  return async (request, work) => {
    const { delivery: id } = request;
    if (!id) return run(request, work);
    // Where the task is known, whatever address the user has set by the time that it is asked for.
    const baseURL = request.baseURL || engineConfig(engineIn(kind)).baseURL;
    const result = run(request, { ...work, ordered: (taskId) => keepJob(id, { kind, taskId, baseURL }) });
    await deliver(id, async () => answerWith(picturesIn(await result)));
    return result;
  };
}

/** How a job is followed on that an ended application has left; answers its pictures. */
const FOLLOWED = {
  'runninghub:generate': async (job: OrderedJob, { signal }: Work<never>) => [
    await followGeneration(job, job.taskId, signal),
  ],
  'runninghub:upscale': (job: OrderedJob, { signal }: Work<never>) => followUpscale(job, job.taskId, signal),
  'topaz302:upscale': async (job: OrderedJob, { signal }: Work<never>) => [await followTopaz(job, signal)],
};

/**
 * The answer to a job that was under way when the application ended; null when there was none, or none will come. Fails
 * when nobody can know that now: the job stays on the disk, and can be asked for again.
 */
export async function collectJob(id: DeliveryId, work: Work<never>): Promise<Answer | null> {
  const job = await keptJob(id);
  const follow = job && FOLLOWED[job.kind];
  if (!follow) return null;
  if (!keyFor({ engine: engineIn(job.kind) })) throw new Error('任务已经提交，填写这个引擎的 API Key 后可以取回图片');
  try {
    return await deliver(id, async () => answerWith(await follow(job, work)), mayStillCome);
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

function enlarged(answer: ImageServiceRequests['topaz302:upscale']['answer']): string[] {
  return answer.ok ? [answer.dataURL] : [];
}
