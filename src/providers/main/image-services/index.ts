/*
 * Connects the page's named requests for image services with the functions that answer them, each
 * behind a schema that checks what arrives. Wrappers add what those functions leave out: `keeping`
 * gets the request's name and a way to read the pictures from an answer, `telling` attaches what
 * is known of a failure, and `atAddress` swaps picture data for an address. Checks and the status
 * question are registered without any of these.
 */
import { z } from 'zod';
import type { ImageServiceRequests, TaskProgressEvent } from '../../../contract/image-services';
import { handle, nothing, type Work } from '../../../desktop/main/seam';
import { cleanAnswer } from '../answer-threads';
import { holdReceived } from '../received-pictures';
import { repairWithDashScope } from './dashscope';
import { type Reporting, telling } from './jobs';
import { keeping } from './left-jobs';
import { repairLocally } from './local-lama/repair';
import { localLamaStatus } from './local-lama/runtime';
import { checkReplicate, repairWithReplicate } from './replicate';
import { checkRunningHub } from './runninghub/check';
import { generateWithRunningHub } from './runninghub/generate';
import { repairWithRunningHub } from './runninghub/panorama';
import { upscaleWithRunningHub } from './runninghub/upscale';
import { bytesOf } from './service-pictures';
import { checkTopaz302, upscaleWithTopaz } from './topaz';

/**
 * Optional even for keys and pictures: a missing one passes the schema, and the service function
 * can then refuse it in its own words.
 */
const text = z.string().optional();
const access = { apiKey: text, baseURL: text };
/**
 * Names the delivery under which the job and its answer can be asked for later.
 */
const kept = { delivery: z.string().max(1000).optional() };
const panorama = { ...access, ...kept, imageDataURL: text, maskDataURL: text, prompt: text };
/**
 * Unlike in `panorama`, the picture is required: a request without one fails at the schema.
 */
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
  const pictures = { imageDataURL: text, furtherDataURLs: z.array(z.string()).optional() };
  const generation = z.object({ ...access, ...kept, ...pictures, prompt: text, size: text, aspect: text });
  // This request and `runninghub:upscale` answer addresses, not a `JobAnswer`, so they are wrapped
  // by hand and without `atAddress`.
  handle(
    'runninghub:generate',
    generation,
    telling(keeping('runninghub:generate', generateWithRunningHub, (url) => [url])),
  );
  handle(
    'runninghub:upscale',
    z.object(upscale),
    telling(keeping('runninghub:upscale', upscaleWithRunningHub, ({ urls }) => urls)),
  );
  handleOrder('runninghub:panorama-repair', z.object({ ...panorama, ...workflow }), repairWithRunningHub);

  handle('local-lama:status', nothing, localLamaStatus);
  const local = z.object({ imageDataURL: text, radius: z.number().optional() });
  // Takes no `delivery` and is not kept; only its picture goes through `atAddress`.
  handle('local-lama:panorama-repair', local, atAddress(repairLocally));

  handle('topaz302:check', z.object(access), checkTopaz302);
  const enlargement = z.object({ ...upscale, targetShortEdge: z.number().optional(), model: text });
  handleOrder('topaz302:upscale', enlargement, upscaleWithTopaz);

  const repaint = z.object({ ...panorama, foregroundDataURL: text, model: text });
  handleOrder('bailian:panorama-repair', repaint, repairWithDashScope);

  handle('replicate:check', z.object(access), checkReplicate);
  handleOrder('replicate:lama-repair', z.object(panorama), repairWithReplicate);
}

type OrderName =
  'runninghub:panorama-repair' | 'topaz302:upscale' | 'bailian:panorama-repair' | 'replicate:lama-repair';

/** For a job that is paid for and makes one picture. */
function handleOrder<Name extends OrderName>(
  name: Name,
  schema: Parameters<typeof handle<Name>>[1],
  run: (
    request: ImageServiceRequests[Name]['payload'],
    work: Reporting,
  ) => Promise<ImageServiceRequests[Name]['answer']>,
): void {
  // The order matters: `keeping` stands innermost and sees the picture as the service function
  // answered it, before `atAddress` replaces it. `telling` stands outside `keeping`, so failures
  // from there are marked too.
  handle(name, schema, atAddress(telling(keeping(name, run, pictureOf))));
}

type JobAnswer = { ok: true; dataURL: string } | { ok: false };

/** The window gets the picture of a job by its address: as a text, it would hold the page up. */
function atAddress<Request, Result extends JobAnswer>(
  run: (request: Request, work: Work<TaskProgressEvent>) => Promise<Result>,
): typeof run {
  return async (request, work) => {
    const result = await run(request, work);
    // Failures pass unchanged, and so does a web address, which a job can answer in place of a
    // picture that it could not fetch.
    if (!result.ok || !result.dataURL.startsWith('data:')) return result;
    return { ...result, dataURL: holdReceived(await cleanAnswer(bytesOf(result.dataURL))).address };
  };
}

/**
 * A failed answer gives an empty list, so there is no picture to keep.
 */
function pictureOf(answer: JobAnswer): string[] {
  return answer.ok ? [answer.dataURL] : [];
}
