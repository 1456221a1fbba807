import type { ReceivedPicture } from '../../contract/services';
import { request } from '../../desktop/seam';
import { EngineError } from '../engine-error';
import { withReceived } from '../pictures/received';
import { inpaintRouteFor } from '../registry/capabilities';
import { modelAvailability } from '../registry/catalogue';
import { MODEL_ALIASES } from '../registry/model-names';
import { NOTES } from '../registry/model-registry';
import { sending, untilCancelled } from './cancelling';
import type { GenerateOptions } from './generate-options';
import { pictureAt } from './picture-in-reply';
import { prepareImageRequest } from './prepare';
import type { PreparedImageRequest } from './prepared-request';
import { answerOfJob } from './refusal';
import { pictureList, sentPictures } from './sent-pictures';
import { type SetUpEngine, setUpEngine } from './set-up';
import { reportShape } from './shape-report';
import { askForPicture } from './try-routes';

const NO_ADDRESS = '请先在 设置 → 引擎 里填写接口地址（Base URL）';

/**
 * Has an engine make one picture. Answers its address (see `ReceivedPicture`): the page shows and fetches it there, and
 * `img:write` stores it. Fails with an `EngineError`, and at once with an `AbortError` when it is cancelled: with
 * `StillComing` if its service has the order already.
 */
export function generate(engine: string, options: GenerateOptions): Promise<string> {
  return untilCancelled(options, () => make(engine, options));
}

async function make(id: string, options: GenerateOptions): Promise<string> {
  const engine = setUpEngine(id, options.model, NO_ADDRESS);
  refuseUnfit(engine, options);
  const prepared = await prepareImageRequest(engine, await withReceived(options));
  options.signal?.throwIfAborted();
  const made = await (id === 'runninghub' ? makeInJob(prepared, options) : askForPicture(engine, prepared, options));
  reportShape(made, prepared);
  return made.address;
}

/** Fails when the model cannot do what is asked. */
function refuseUnfit({ id, model }: SetUpEngine, { maskDataURL, inpaintOverlayDataURL }: GenerateOptions): void {
  const refuse = (message: string) => {
    throw new EngineError('settings', message);
  };
  if (!model) {
    refuse(
      id === 'custom'
        ? '还没有选模型：先去右侧生成面板的「模型」里挑一个（自定义引擎的模型在那边切换，设置页这栏只显示）'
        : '还没有选模型：请先在右侧生成面板的「模型」里挑一个',
    );
  }
  const { status, message } = modelAvailability(id, model);
  // The user can type any name there. Few services list all that they have, such as endpoints of the user's own.
  if (status === 'missing' && id !== 'custom') refuse(message);
  if ((maskDataURL || inpaintOverlayDataURL) && inpaintRouteFor(id, model) === 'unsupported') {
    refuse('当前模型不支持局部重绘。请改用 GPT Image 系列，或支持参考图编辑的 NanoBanana / 豆包 Seedream 模型。');
  }
  if (id === 'runninghub' && maskDataURL) {
    refuse(
      'RunningHub 当前生图通道不支持遮罩重绘。请改用支持 images/edits + mask 的 OpenAI 兼容模型（如 GPT Image）。',
    );
  }
  if (NOTES.some((note) => note.id === model && note.type === 'vision')) {
    const name = MODEL_ALIASES.get(model) ?? model;
    refuse(`「${name}」是识图模型，不支持生成图片。请换用「豆包 Seedream」或「GPT Image」系列。`);
  }
}

/** RunningHub's model takes so many. */
const MOST_PICTURES = 10;

/** RunningHub draws in a job that the main process follows, and names the address of the picture. */
async function makeInJob(prepared: PreparedImageRequest, options: GenerateOptions): Promise<ReceivedPicture> {
  const { effectiveSize: size, effectiveAspect: aspect } = prepared;
  const prompt = prepared.prompt + pictureList(prepared);
  const pictures = sentPictures(prepared).map(({ url }) => url);
  if (pictures.length > MOST_PICTURES) {
    throw new EngineError(
      'settings',
      `RunningHub 一次最多接收 ${MOST_PICTURES} 张参考图，现在有 ${pictures.length} 张，请减少后再生成`,
    );
  }
  const [imageDataURL, ...furtherDataURLs] = pictures;
  const job = { prompt, size, aspect, imageDataURL, furtherDataURLs, delivery: options.delivery };
  const waiting = sending(options);
  const url = await answerOfJob('runninghub', request('runninghub:generate', job, { signal: waiting.signal }));
  return pictureAt(url, [], waiting);
}
