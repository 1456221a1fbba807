import type { DeliveryId, ReceivedPicture, ServiceReply } from '../../contract/services';
import { request } from '../../desktop/seam';
import { absolute } from '../../shell/workers/job-worker';
import { aside } from '../aside/provider-worker';
import { bodyOf, isRefusal, namesTask, saidIn } from '../calls';
import { EngineError, type EngineFailure } from '../engine-error';
import { messageOf, parseImagesResponse, strayPicture } from './find-picture';
import { wordsAlone } from './refusal';

const DOWNLOAD_LIMIT = 60_000;

/** So many letters are told of what a model has said in place of a picture. */
const LONGEST_WORDS = 180;

/** For what takes long, and is paid for. */
export interface PaidWaiting {
  /** Ends the waiting at once, with `cancelled()`. */
  signal?: AbortSignal;
  /** Under this id the main process keeps the answer until `delivery:stored` says that a project has it. */
  delivery?: DeliveryId;
}

/** The picture in a service's answer, also in one that was delivered earlier. Fails when there is none, or none that can be shown. */
export async function pictureIn(
  reply: ServiceReply,
  label: string,
  waiting: PaidWaiting = {},
): Promise<ReceivedPicture> {
  const { text, pictures } = reply;
  const [only] = pictures;
  if (!text && only) return measured(only);
  const body = bodyOf(text);
  // A picture that is there counts, whatever is wrong with the answer around it.
  const found = parseImagesResponse(body ?? { choices: [{ message: { content: text } }] });
  if (found) return pictureAt(found, pictures, waiting);
  if (body === null) throw missing('cut-short', '接口返回的不是 JSON');
  if (isRefusal(body)) throw wordsAlone(reply, `${label} `);
  const stray = strayPicture(body);
  if (stray) return pictureAt(stray, pictures, waiting);
  if (saidIn(body)) throw wordsAlone(reply, `${label} `);
  const { content, refusal } = messageOf(body);
  const words = typeof content === 'string' && content.length > 10 ? content : refusal;
  if (!words && namesTask(text)) throw wordsAlone(reply, `${label} `);
  if (!words) throw missing('no-picture', '模型未返回图片（可能内容被审核拦截）');
  throw missing('no-picture', `该通道只返回了文字，没有返回图片：${String(words).slice(0, LONGEST_WORDS)}`);
}

/**
 * A picture that an answer names: one that came with it, or that lies with the service. With a `delivery` id it takes the
 * answer's place there, unless it `isOneOfMany`.
 */
export async function pictureAt(
  address: string,
  pictures: ReceivedPicture[],
  { signal, delivery, isOneOfMany }: PaidWaiting & { isOneOfMany?: boolean } = {},
): Promise<ReceivedPicture> {
  const here = pictures.find((picture) => picture.address === address);
  if (here) return measured(here);
  if (/^[\w./-]+\.(png|jpe?g|webp)(\?|$)/i.test(address)) {
    throw missing('no-picture', `服务给出的图片地址不完整，无法下载：${address.slice(0, LONGEST_WORDS)}`);
  }
  if (!/^https?:\/\//i.test(address)) throw unreadable(address);
  const wanted = { url: address, limit: DOWNLOAD_LIMIT, delivery, isOneOfMany };
  const answer = await request('service:picture', wanted, { signal });
  if (!answer.ok) throw missing('broken', answer.msg);
  // The service may not have written all of it yet.
  return measured(answer.picture).catch(() => {
    throw missing('broken', '图片没有收完整');
  });
}

/** Only decoding shows whether there is enough of a picture whose size is not known. */
async function measured(picture: ReceivedPicture): Promise<ReceivedPicture> {
  const size = picture.size ?? (await aside('decodedSize', absolute(picture.address)).catch(() => null));
  if (!size) throw unreadable(picture.address);
  return { ...picture, size };
}

function unreadable(text: string): EngineError {
  return missing('cut-short', `生成结果数据不完整或格式无法识别：${text.slice(0, 42)}`);
}

/** The service has answered, and may charge for it. */
function missing(failure: EngineFailure, message: string): EngineError {
  return new EngineError(failure, message, true);
}
