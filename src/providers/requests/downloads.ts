import { failureText } from '../../contract/plain';
import type { DeliveryId } from '../../contract/services';
import { request } from '../../desktop/seam';
import { aside } from '../aside/aside';
import { EngineError } from '../engine-error';
import type { MadePicture, Pictureless } from './answers';

const LIMIT = 60_000;

/** Fetches a picture from where a service has put it. It has been made: this costs nothing, and is tried more than once. */
export async function download(
  url: string,
  signal?: AbortSignal,
  delivery?: DeliveryId,
): Promise<MadePicture | Pictureless> {
  const answer = await request('service:picture', { url, limit: LIMIT, delivery }, { signal });
  if (!answer.ok) throw new EngineError('broken', answer.msg, true);
  return aside('readFile', absolute(answer.address)).catch(unreadable);
}

export function unreadable(failure: unknown): Pictureless {
  return { problem: 'unreadable', detail: failureText(failure) };
}

/** A worker would look for the page's own addresses beside its script. */
export function absolute(address: string): string {
  return new URL(address, document.baseURI).href;
}
