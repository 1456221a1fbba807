import { imageTypeOf } from '../../contract/image-type';
import type { ServiceReply } from '../../contract/services';
import { workOnAnswer } from './answer-threads';
import type { Answer } from './exchange';
import { holdReceived } from './received-pictures';

/** A service's answer as the window gets it: each picture is taken out, and its address stands for it. */
export async function replyOf({ body, ...answer }: Answer): Promise<ServiceReply> {
  if (imageTypeOf(body)) return { ...answer, text: '', pictures: [holdReceived(body)] };
  const { text, pictures } = await workOnAnswer('read', body);
  const held = pictures.map(({ address, bytes }) =>
    holdReceived(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength), address),
  );
  return { ...answer, text, pictures: held };
}
