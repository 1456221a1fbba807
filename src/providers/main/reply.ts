import { imageTypeOf } from '../../contract/image-type';
import type { ReceivedPicture, ServiceReply } from '../../contract/services';
import type { Answer } from './exchange';
import { receive } from './received-pictures';

/** A shorter text is no picture. */
const SHORTEST = 100;
/** So many letters show whether a text is base64. */
const SAMPLE = 1000;
const DATA_URL = /^data:image\/[\w.+-]+;base64,([\w+/=\s-]+)/;

/** A service's answer as the window gets it: each picture is taken out, and its address stands for it. */
export function replyOf({ status, type, body }: Answer): ServiceReply {
  if (imageTypeOf(body)) return { status, type, text: '', pictures: [receive(body)] };
  const pictures: ReceivedPicture[] = [];
  const text = body.toString();
  const take = (picture: Buffer) => {
    const received = receive(picture);
    pictures.push(received);
    return received.address;
  };
  const lifted = withoutPictures(text, take);
  return { status, type, text: pictures.length > 0 ? lifted : text, pictures };
}

function withoutPictures(answer: string, take: (picture: Buffer) => string): string {
  try {
    return JSON.stringify(
      JSON.parse(answer, (_name, value) => (typeof value === 'string' ? lift(value, take) : value)),
    );
  } catch {
    return answer;
  }
}

/** Services send pictures as data URLs, which may stand among words, or as bare base64. */
function lift(text: string, take: (picture: Buffer) => string): string {
  if (text.length < SHORTEST) return text;
  const start = text.indexOf('data:image/');
  const [found = '', digits = ''] = start < 0 ? [] : (DATA_URL.exec(text.slice(start)) ?? []);
  if (!found && /[^\w+/=\s-]/.test(text.slice(0, SAMPLE))) return text;
  const picture = Buffer.from(found ? digits : text, 'base64');
  return imageTypeOf(picture) ? text.replace(found || text, take(picture)) : text;
}
