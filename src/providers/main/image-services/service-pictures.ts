import { imageTypeOf } from '../../../contract/image-type';
import type { ServiceField } from '../../../contract/services';
import type { Admission } from '../exchange';
import { endsWhole } from '../received-pictures';
import { download } from '../service-picture';
import type { Job } from './jobs';

const DOWNLOAD_LIMIT = 120_000;

/** Whether a text is a picture of one of these types, such as "png". */
export function isPictureOfType(dataURL: string, types: string[]): boolean {
  const [, type = ''] = /^data:image\/(\w+);base64,/i.exec(dataURL.slice(0, 40)) ?? [];
  return types.includes(type.toLowerCase());
}

/** A picture as the file of a form. */
export function fileField(dataURL: string, stem: string): ServiceField {
  return { name: 'file', fileName: fileName(dataURL, stem), dataURL };
}

export function fileName(dataURL: string, stem: string): string {
  const [, type = ''] = /^data:image\/(\w+)/i.exec(dataURL) ?? [];
  return `${stem}.${type.toLowerCase().replace('jpeg', 'jpg')}`;
}

/** What the user is told when the address of a result answers an error, or something that is no picture. */
interface DownloadWords {
  refused: string;
  noPicture: string;
}

/** The picture at the address that a service has named for its result, or that it has sent in place of one. */
export async function fetchResult(
  url: string,
  { signal, isKept }: Pick<Job, 'signal' | 'isKept'>,
  { refused, noPicture }: DownloadWords,
  admit?: Admission,
): Promise<string> {
  if (url.startsWith('data:')) return url;
  try {
    const { status, body } = await download({ url, signal, limit: DOWNLOAD_LIMIT, ...(admit && { admit }) });
    if (status >= 300) throw new Error(`${refused}：HTTP ${status}`);
    if (!imageTypeOf(body)) throw new Error(noPicture);
    // The whole may lie there later.
    if (isKept && !endsWhole(body)) return url;
    return toDataURL(body);
  } catch (failure) {
    if (!isKept || signal.aborted) throw failure;
    return url;
  }
}

export function toDataURL(picture: Buffer): string {
  return `data:${imageTypeOf(picture)};base64,${picture.toString('base64')}`;
}

/** What a data URL holds. */
export function bytesOf(dataURL: string): Buffer {
  return Buffer.from(dataURL.slice(dataURL.indexOf(',') + 1), 'base64');
}
