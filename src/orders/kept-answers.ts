import type { ImageFields, PictureToPlace } from '../canvas/kinds/image/add-image';
import { isRecord, parseJSON } from '../contract/plain';
import type { DeliveryId, ServiceReply } from '../contract/services';
import { request } from '../desktop/seam';
import { EngineError } from '../providers/engine-error';
import { pictureAt, pictureIn } from '../providers/requests/picture-in-reply';
import type { Cost } from './log/generation-log';
import type { Left, Order } from './order-record';
import { type Step, waysFor } from './order-steps';
import { Undelivered } from './undelivered';

/** One of the pictures in an answer. */
export interface AnsweredPicture {
  /** Its place in the answer, from 0 on: the same whenever that is read. */
  place: number;
  address: string;
  describe(stored?: PictureToPlace): ImageFields;
}

export interface AnsweredPictures {
  pictures: AnsweredPicture[];
  /** How many more are paid for, and cannot be fetched now. */
  missing: number;
  /** Who has made them, where another engine than the order names can have done it. */
  cost?: Cost;
}

/** How the answer to an order is understood. */
interface Reading<Answer, Plan> {
  /** What a kept answer says: the same as the one that `make` had. Pictures that it names are kept under the same id. */
  read(reply: ServiceReply, delivery: DeliveryId): Promise<Answer>;
  /** What each of its pictures is. */
  describe(answer: Answer, plan: Plan): AnsweredPictures;
}

const readings = waysFor<Reading<unknown, Step>>();

/** Whoever orders several pictures at once registers how their answer is understood, at once and after a crash. */
export function registerAnswer<Answer, Plan extends Step>(step: Plan['step'], reading: Reading<Answer, Plan>): void {
  readings.register(step, reading as Reading<unknown, Step>);
}

/** What `make` has answered, picture by picture. */
export function describeAnswer(answer: unknown, { pictures: plan, image }: Order): AnsweredPictures {
  if (plan) return readings.of(plan).describe(answer, plan);
  return { pictures: [{ place: 0, address: String(answer), describe: () => image }], missing: 0 };
}

/** The answer to an order. Null when there is none and none will come; what cannot be had now is still owed. */
export async function keptReply(id: DeliveryId): Promise<ServiceReply | null> {
  const kept = await request('delivery:read', id).catch((failure) => {
    throw new Undelivered(id, failure);
  });
  return kept.ok ? kept.reply : null;
}

/** The pictures in the answer. Null when there are none; fails when they cannot be fetched now. */
export async function readAnsweredPictures(
  { id, order }: Left,
  reply: ServiceReply | null,
): Promise<AnsweredPictures | null> {
  if (!reply) return null;
  try {
    const { pictures: plan } = order;
    const answer = plan
      ? await readings.of(plan).read(reply, id)
      : (await pictureIn(reply, '服务', { delivery: id })).address;
    const found = describeAnswer(answer, order);
    return found.pictures.length || found.missing ? found : null;
  } catch (failure) {
    if (isEmpty(failure)) return null;
    throw new Undelivered(id, failure);
  }
}

/** The pictures that an answer names, or the one that it is, where nothing but their order tells what they are. */
export interface NamedPictures {
  pictures: Pick<AnsweredPicture, 'place' | 'address'>[];
  missing: number;
}

export async function namedPictures(reply: ServiceReply, delivery: DeliveryId): Promise<NamedPictures> {
  const body = parseJSON(reply.text);
  const items = isRecord(body) && Array.isArray(body.data) ? body.data : [];
  const named = items.flatMap((item) => (isRecord(item) && typeof item.url === 'string' ? item.url : []));
  if (named.length < 2) {
    const { address } = await pictureIn(reply, '服务', { delivery });
    return { pictures: [{ place: 0, address }], missing: 0 };
  }
  const waiting = { delivery, isOneOfMany: true };
  const fetched = await Promise.allSettled(named.map((address) => pictureAt(address, reply.pictures, waiting)));
  const pictures = fetched.flatMap((each, place) =>
    each.status === 'fulfilled' ? { place, address: each.value.address } : [],
  );
  const isLate = (each: PromiseSettledResult<unknown>) => each.status === 'rejected' && !isEmpty(each.reason);
  return { pictures, missing: fetched.filter(isLate).length };
}

/** There is no picture, and never will be. */
function isEmpty(failure: unknown): boolean {
  return failure instanceof EngineError && failure.failure !== 'broken';
}

/** How earlier versions have ordered a picture that another one may come along with. */
interface Twins extends Step {
  step: 'twins';
  images: ImageFields[];
}
registerAnswer<NamedPictures, Twins>('twins', {
  read: namedPictures,
  describe: ({ pictures, missing }, { images }) => ({
    pictures: pictures.map((each) => ({ ...each, describe: () => images[each.place] ?? images.at(-1) ?? {} })),
    missing,
  }),
});
