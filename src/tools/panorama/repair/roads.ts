/*
 * Decides how a sheet with both pole views goes to a service. `roadOf` turns an option into a
 * road: the engine whose key is needed, the frame the views lie in, the forms in which the
 * pictures must be prepared, and an `ask` that takes the pictures in just that order. Three
 * engines have roads with requests of their own, whose replies pass through `addressIn`; other
 * engines go through `engineRoad`, which fits the sheet to a shape that the model offers.
 */
import type { PanoramaRequest, TaskProgressEvent } from '../../../contract/image-services';
import { request } from '../../../desktop/seam';
import { EngineError } from '../../../providers/engine-error';
import { getSizes, inpaintRouteFor } from '../../../providers/registry/capabilities';
import { aliasOf } from '../../../providers/registry/model-names';
import { generate } from '../../../providers/requests/generate';
import { nearestShape } from '../../../providers/requests/nearest-shape';
import type { PaidWaiting } from '../../../providers/requests/picture-in-reply';
import { answerOfJob } from '../../../providers/requests/refusal';
import { REF_UPLOAD_MAX_SIDE } from '../../../providers/requests/small-pictures';
import { type Frame, frameAround } from '../../masked-edit/frame';
import { ERASE, type PanoramaRepairOption } from './options';
import { poleRepairPrompt } from './pole-prompt';
import type { SheetForm } from './repair-worker';
import { readPanoramaRunningHubConfig } from './workflow';

interface Asking extends PaidWaiting {
  progress(news: TaskProgressEvent): void;
}

/** A way to have poles repaired by a service. */
interface Road {
  /** Whose key it takes, and who stands in the log. */
  engine: string;
  /**
   * The message of the error that stops a repair before anything is projected or sent.
   */
  noKey: string;
  label: string;
  /** In what the views lie. */
  frame: Frame;
  /** What is sent. */
  forms: readonly SheetForm[];
  /** `pictures` are in these forms. Answers the address of the repaired sheet. */
  ask(pictures: readonly string[], asking: Asking): Promise<string>;
}

/** The way of an option, for views of this size. Fails where there is none. */
export function roadOf({ engineId, model }: PanoramaRepairOption, size: number): Road {
  // Two square views lie side by side: a size of 768 gives a sheet of 1536 × 768, and 1024 gives
  // 2048 × 1024.
  const sheet = { width: 2 * size, height: size };
  const frame = frameAround(sheet, 2, sheet.width);
  if (engineId === 'replicate-lama') {
    return {
      engine: 'replicate',
      noKey: '请先在设置中填写 Replicate API Token',
      label: 'Replicate LaMa',
      frame,
      forms: ['short', 'mask'],
      // The pictures come in the order of `forms`, so a change there needs the same change here.
      // `delivery` goes into the request's body, while the rest, such as the signal and
      // `progress`, goes along as its options.
      async ask([imageDataURL, maskDataURL], { delivery, ...waiting }) {
        const asking = request('replicate:lama-repair', { imageDataURL, maskDataURL, delivery }, waiting);
        return addressIn(await answerOfJob('replicate', asking), 'Replicate LaMa 修复失败');
      },
    };
  }
  if (engineId === 'bailian') {
    // Erasing takes a third picture that shows what stays. For the other models
    // `foregroundDataURL` is undefined, because their forms end after the mask.
    const erases = model === ERASE;
    return {
      engine: 'bailian',
      noKey: '请先在设置中填写阿里云百炼 API Key',
      label: erases ? '阿里云图像擦除补全' : '阿里云万相 2.1',
      frame,
      forms: erases ? ['short', 'mask', 'kept'] : ['short', 'mask'],
      async ask([imageDataURL, maskDataURL, foregroundDataURL], { delivery, ...waiting }) {
        const pictures = { imageDataURL, maskDataURL, foregroundDataURL };
        const order = { ...pictures, model, prompt: poleRepairPrompt('mask'), delivery };
        const asking = request('bailian:panorama-repair', order, waiting);
        return addressIn(await answerOfJob('bailian', asking), '阿里云全景智能修复失败');
      },
    };
  }
  if (engineId === 'runninghub-workflow') {
    // Read once for the whole road, so that the forms, the prompt and the node IDs agree even if
    // the user saves another workflow in the meantime.
    const workflow = readPanoramaRunningHubConfig();
    // Without a node for the mask there is nowhere to hand one over. The place to repair is then
    // marked in the picture itself, `maskDataURL` stays undefined, and the prompt speaks of the
    // mark instead of a mask.
    const hasMask = !!workflow.maskNodeId;
    return {
      engine: 'runninghub',
      noKey: '请先在设置中填写 RunningHub API Key',
      label: 'RunningHub 全景工作流',
      frame,
      forms: hasMask ? ['sheet', 'mask'] : ['marked'],
      async ask([imageDataURL, maskDataURL], { delivery, ...waiting }) {
        const prompt = poleRepairPrompt(hasMask ? 'mask' : 'marked');
        const order: PanoramaRequest = { imageDataURL, maskDataURL, prompt, delivery };
        const asking = request('runninghub:panorama-repair', { ...workflow, ...order }, waiting);
        return addressIn(await answerOfJob('runninghub', asking), 'RunningHub 工作流没有返回图片');
      },
    };
  }
  return engineRoad(engineId, model, sheet);
}

/** By an engine that makes any picture: in the shape nearest to that of the views that it offers. */
function engineRoad(engine: string, model: string, { width, height }: { width: number; height: number }): Road {
  const route = inpaintRouteFor(engine, model);
  if (route === 'unsupported') throw new Error('当前模型不支持极点局部修复，请改用支持局部重绘的模型');
  // 2K is asked for only where the model lists it; otherwise the wish stays empty and
  // `nearestShape` has the choice.
  const wanted = getSizes(engine, model).includes('2K') ? { size: '2K' } : {};
  const { size, aspect, ratio } = nearestShape(engine, model, { w: width, h: height }, wanted);
  // Where no ratio is known, the frame keeps the 2:1 of the sheet.
  const frame = frameAround({ width, height }, ratio || 2, REF_UPLOAD_MAX_SIDE);
  // A route that is neither a mask nor unsupported gets the marked sheet beside the plain one.
  const hasMask = route === 'mask';
  return {
    engine,
    noKey: '请先在设置中填写这个引擎的 API Key',
    label: aliasOf(model),
    frame,
    forms: hasMask ? ['sheet', 'cleared'] : ['sheet', 'marked'],
    // The second picture is the cleared mask or the marked sheet, as `forms` has it. The prompt
    // names the aspect only if it is a definite one, and says 2:1 for 'auto' or a missing ratio.
    // `progress` is not handed on, so the stage told before stays in view until the answer is
    // there.
    ask: ([imageDataURL, other], { delivery, signal }) =>
      generate(engine, {
        prompt: poleRepairPrompt(hasMask ? 'mask' : 'beside', ratio && aspect !== 'auto' ? aspect : '2:1'),
        imageDataURL,
        ...(hasMask ? { maskDataURL: other } : { inpaintOverlayDataURL: other }),
        model,
        size,
        aspect,
        sourceSize: { w: frame.width, h: frame.height },
        delivery,
        signal,
      }),
  };
}

/**
 * A reply can succeed and still carry no address; that has to fail here, or an empty address would
 * go on to the step that puts the poles back.
 */
function addressIn({ dataURL }: { dataURL: string }, failed: string): string {
  if (!dataURL) throw new EngineError('no-picture', failed, true);
  return dataURL;
}
