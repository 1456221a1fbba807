import { isRecord, parseJSON } from '../contract/plain';
import type { DeliveryId, ServiceReply } from '../contract/services';
import { request } from '../desktop/seam';
import { EngineError } from '../providers/engine-error';
import { pictureIn } from '../providers/requests/answers';
import { Undelivered } from './undelivered';

/** The answer to an order. Null when there is none and none will come; what cannot be had now is still owed. */
export async function keptReply(id: DeliveryId): Promise<ServiceReply | null> {
  const kept = await request('delivery:read', id).catch((failure) => {
    throw new Undelivered(id, failure);
  });
  return kept.ok ? kept.reply : null;
}

/** The address of its picture. Null when there is none in the answer; fails when it cannot be fetched now. */
export async function pictureOf(id: DeliveryId, reply: ServiceReply | null): Promise<string | null> {
  if (!reply) return null;
  try {
    return (await pictureIn(reply, '服务', { delivery: id })).address;
  } catch (failure) {
    if (failure instanceof EngineError && failure.failure !== 'broken') return null;
    throw new Undelivered(id, failure);
  }
}

/** All addresses that it names, one after the other. */
export function namedIn(reply: ServiceReply | null): string[] {
  const body = reply && parseJSON(reply.text);
  const named = isRecord(body) && Array.isArray(body.data) ? body.data : [];
  return named.flatMap((item) => (isRecord(item) && typeof item.url === 'string' ? item.url : []));
}
