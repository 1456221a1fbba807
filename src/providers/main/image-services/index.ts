import { z } from 'zod';
import type { ImageServiceRequests } from '../../../contract/image-services';
import { handle, nothing, type Work } from '../../../desktop/main/seam';
import { holdReceived } from '../received-pictures';
import { bailianPanoramaJobs, repairWithDashScope } from './dashscope';
import { cancelJob, type JobKind } from './jobs';
import { keeping } from './left-jobs';
import { localLamaJobs, repairLocally } from './local-lama/repair';
import { localLamaStatus } from './local-lama/runtime';
import { bytesOf } from './pictures';
import { checkReplicate, repairWithReplicate, replicateLamaJobs } from './replicate';
import { checkRunningHub } from './runninghub/check';
import { generateWithRunningHub } from './runninghub/generate';
import { repairWithRunningHub, runninghubPanoramaJobs } from './runninghub/panorama';
import { upscaleWithRunningHub } from './runninghub/upscale';
import { checkTopaz302, topaz302Jobs, upscaleWithTopaz } from './topaz';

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
    return { ...result, dataURL: holdReceived(bytesOf(text)).address };
  };
}

function enlarged(answer: ImageServiceRequests['topaz302:upscale']['answer']): string[] {
  return answer.ok ? [answer.dataURL] : [];
}
