import { isOnCanvas } from '../canvas/kinds/groups/group-node';
import type { ImageFields } from '../canvas/kinds/image/add-image';
import { newImageId } from '../canvas/stage/image-ids';
import { followSaves } from '../canvas/stage/into-project';
import type { ProjectScope } from '../canvas/stage/project-scope';
import type { Point } from '../canvas/stage/view/view';
import { followersOf } from '../contract/followers';
import { failureText, isRecord } from '../contract/plain';
import type { DeliveryId } from '../contract/services';
import { request } from '../desktop/seam';
import { EngineError } from '../providers/engine-error';
import { StillComing } from '../providers/requests/cancelling';
import { pictureIn } from '../providers/requests/picture-in-reply';
import { arrive } from './arriving';
import { finished } from './finishing';
import {
  type AnsweredPicture,
  type AnsweredPictures,
  describeAnswer,
  keptReply,
  readAnsweredPictures,
} from './kept-answers';
import { logOrder } from './log/generation-log';
import {
  type Left,
  nodeIdOf,
  type Order,
  type Ordered,
  type OrderedPictures,
  orderIn,
  type Placed,
} from './order-record';
import { isOrderedFor, orderedFor } from './ordered-for';
import { oweEdge, startOwedEdges } from './owed-edges';
import { StillMade, Undelivered } from './undelivered';

/** What has come of the pictures of one order. */
interface Brought {
  placed: Placed[];
  /** Why others have not come: `Undelivered` when they still can. Null when there are no others. */
  failure: unknown;
}

/** Somebody has to see to pictures from now on for which nobody waits any more. */
interface Unattended {
  scope: ProjectScope;
  left: Left;
  /** The user has cancelled what was ordered already: this is what comes of it. Otherwise it cannot be had now, or has no room. */
  coming?: Promise<unknown>;
}

/** How a picture comes while somebody waits for it: otherwise as its order says. */
type Live = Partial<Pick<Ordered, 'describe' | 'place'>> & Pick<OrderedPictures, 'at' | 'take'>;

/** An order that is paid for, and of which something is not saved yet. */
interface Begun {
  scope: ProjectScope;
  order: Order;
  /** The places of its pictures that are on the canvas, and that the next save takes along. */
  unsaved: Set<number>;
  /** Where its pictures lie as long as the application runs: not every answer can be kept. Null when nothing has come yet. */
  answered: AnsweredPictures | null;
  /** Nothing more is to come. */
  isWhole: boolean;
  /** Ends when the disk knows all this, as far as it can. */
  noted: Promise<void>;
}

/** Those that somebody on this page waits for. */
const awaited = new Map<DeliveryId, Order>();

/** Those that are to be given later on. */
const ahead = new Set<DeliveryId>();

const begun = new Map<DeliveryId, Begun>();

const unattended = followersOf<[Unattended]>('the pictures that nobody waits for');

/** `run` is told of pictures that are paid for and will not come by themselves. */
export const followUnattended = unattended.follow;

/** An order is over once a save has taken its pictures along. */
export function followOrders(): void {
  startOwedEdges();
  followSaves((saved) => {
    for (const [id, each] of begun) if (each.scope === saved && each.unsaved.size) markSaved(id, each);
  });
}

/**
 * Has a picture made and brings it into the project that it was begun for. `make` hands the id on to the engine as the
 * delivery's. Fails as `make` does, unless its answer was there all the same; with `Undelivered` when the picture has been
 * made and waits: nothing has to be made again then. With `StillComing`, the picture comes by itself.
 */
export async function orderPicture(
  scope: ProjectScope,
  { id, describe, place, ...plans }: Ordered,
  make: (id: DeliveryId) => Promise<string>,
): Promise<Placed> {
  const order = { ...orderedFor(scope), image: describe(), ...plans };
  const { placed, failure } = await followOrder(scope, { id: id ?? newImageId(), order }, make, { describe, place });
  const [only] = placed;
  if (!only) throw failure;
  return only;
}

/**
 * Has an answer with several pictures made, and brings them into their project as `orderPicture` does with one. `make`
 * answers what the reading of `ordered.pictures` describes. Fails only when none of them has come.
 */
export async function orderPictures(
  scope: ProjectScope,
  { at, take, ...plans }: OrderedPictures,
  make: (id: DeliveryId) => Promise<unknown>,
): Promise<Brought> {
  const left = { id: newImageId(), order: { ...orderedFor(scope), ...plans } };
  const brought = await followOrder(scope, left, make, { at, take });
  if (!brought.placed.length) throw brought.failure ?? new EngineError('no-picture', '服务没有返回图片', true);
  return brought;
}

async function followOrder(
  scope: ProjectScope,
  left: Left,
  make: (id: DeliveryId) => Promise<unknown>,
  live: Live,
): Promise<Brought> {
  try {
    return await waitForOrder(scope, left, make, live);
  } catch (failure) {
    // From here on, somebody else waits for it.
    if (failure instanceof StillComing) unattended.tell({ scope, left, coming: failure.answer });
    throw failure;
  }
}

async function waitForOrder(
  scope: ProjectScope,
  left: Left,
  make: (id: DeliveryId) => Promise<unknown>,
  live: Live,
): Promise<Brought> {
  const { order } = left;
  awaited.set(left.id, order);
  try {
    await note(left, { isUnsent: true });
    const answered = make(left.id).then(
      (answer) => describeAnswer(answer, order),
      (failure) => comeAllTheSame(left, failure),
    );
    return await bringAll(scope, left, await orLater(scope, left, answered), live);
  } finally {
    awaited.delete(left.id);
  }
}

/** What is paid for and cannot be had now is not forgotten: somebody asks for it again. */
async function orLater<Answered>(scope: ProjectScope, left: Left, coming: Promise<Answered>): Promise<Answered> {
  try {
    return await coming;
  } catch (failure) {
    if (failure instanceof Undelivered) {
      begin(scope, left, begun.get(left.id)?.answered ?? null);
      unattended.tell({ scope, left });
    }
    throw failure;
  }
}

/** Without it, the picture comes all the same, unless the application ends before that. */
async function note({ id, order }: Left, { isUnsent = false } = {}): Promise<void> {
  await request('delivery:note', { id, note: JSON.stringify(order), isUnsent }).catch((failure) =>
    console.warn('[generation] an order is not on the disk', failureText(failure)),
  );
}

/**
 * Takes note of a picture that is to be ordered later: after a crash, the user learns that it was not. The answered function
 * ends that.
 */
export function noteAhead(scope: ProjectScope, plans: Pick<Order, 'image' | 'card' | 'recipe' | 'again'>): () => void {
  const id = newImageId();
  ahead.add(id);
  const noted = note({ id, order: { ...orderedFor(scope), ...plans } }, { isUnsent: true });
  return () => {
    if (ahead.delete(id)) void noted.then(() => forgetOrder(id));
  };
}

/** An order waits for its turn, or that has come: after a crash, the user learns what may have been paid. */
export async function noteTurn(id: DeliveryId, isUnsent: boolean): Promise<void> {
  const noted = awaited.get(id);
  if (!noted) return;
  const order = { ...noted, isUnsent };
  awaited.set(id, order);
  await note({ id, order }, { isUnsent });
}

/** The orders for a project that this page waits for, or whose pictures it could not fetch or store yet: as many as can be told at once. */
export function ordersAtHand({ project }: ProjectScope): Left[] {
  const unstored = [...begun].flatMap(([id, { isWhole, order }]) => (isWhole ? [] : [[id, order] as const]));
  return [...new Map([...unstored, ...awaited])].flatMap(([id, order]) =>
    order.projectId === project.id && (order.folder ?? project.path) === project.path ? { id, order } : [],
  );
}

/** The orders for a project of which something is not known to be saved there. */
export async function ordersFor(scope: ProjectScope): Promise<Left[]> {
  const deliveries = await request('delivery:list');
  const noted = new Map(deliveries.map((delivery) => [delivery.id, delivery]));
  // On a full disk there is no note of what this page still has.
  const waiting = [...begun].flatMap(([id, { isWhole }]) => (isWhole ? [] : id));
  const found = [...new Set([...noted.keys(), ...waiting])].map(async (id) => {
    const delivery = noted.get(id);
    const order = begun.get(id)?.order ?? orderIn(delivery?.note ?? '');
    if (!order || !(await isOrderedFor(order, scope))) return [];
    // One that this page waits for may be on its way to the service.
    return { id, order: delivery?.isUnsent && !awaited.has(id) ? { ...order, isUnsent: true } : order };
  });
  return (await Promise.all(found)).flat();
}

/** Whether pictures that are paid for are in no project yet. */
export function hasWaiting(id: DeliveryId): boolean {
  return begun.get(id)?.isWhole === false;
}

/** Whether all that comes of an order has come: it only has to be saved, unless the user has deleted it. */
export function isOver(id: DeliveryId): boolean {
  return begun.get(id)?.isWhole === true && !isAwaited(id);
}

/** Whether somebody on this page waits for an order, and brings what it has made, or is about to give it. */
export function isAwaited(id: DeliveryId): boolean {
  return awaited.has(id) || ahead.has(id);
}

/**
 * Brings what was ordered earlier and is not in its project yet, once the service has answered; the first picture comes to
 * `at`. Null when no answer has come and none will, or when it has no picture: who has told the user ends the order
 * then (`endOrder`). `coming` ends when the answer is there.
 */
export async function collectPictures(
  scope: ProjectScope,
  left: Left,
  at: () => Point,
  coming?: Promise<unknown>,
): Promise<Brought | null> {
  awaited.set(left.id, left.order);
  try {
    const answered = await orLater(scope, left, coming ? answerTo(left, coming) : answeredNow(left));
    return answered && (await bringAll(scope, left, answered, { at }));
  } finally {
    awaited.delete(left.id);
  }
}

/** All lies in its project, or there will be nothing. */
export async function forgetOrder(id: DeliveryId): Promise<void> {
  const noted = begun.get(id)?.noted;
  begun.delete(id);
  await noted;
  await request('delivery:stored', id).catch((failure) =>
    console.warn('[generation] an order is still on the disk', failureText(failure)),
  );
}

/** Nothing comes of an order, and the user has just been told: until a save takes that along, it outlives a crash. */
export function endOrder(scope: ProjectScope, left: Left): void {
  if (scope.isOpen()) Object.assign(begin(scope, left, null), { isWhole: true, unsaved: new Set([0]) });
  else void forgetOrder(left.id);
}

async function answerTo(left: Left, coming: Promise<unknown>): Promise<AnsweredPictures | null> {
  let address: unknown;
  try {
    address = await coming;
  } catch (failure) {
    return comeAllTheSame(left, failure);
  }
  return left.order.pictures ? answeredNow(left) : describeAnswer(address, left.order);
}

/** A request can be cancelled, or fail on the way to its picture, when the service has answered already. */
async function comeAllTheSame(left: Left, failure: unknown): Promise<AnsweredPictures> {
  if (failure instanceof StillComing) throw failure;
  const deliveries = await request('delivery:list').catch(() => []);
  const { isUnderWay, isAtService } = deliveries.find(({ id }) => id === left.id) ?? {};
  const isCancelled = isRecord(failure) && failure.name === 'AbortError';
  if (isCancelled && (isUnderWay || isAtService)) throw new StillComing(keptAddress(left, failure));
  // Its service takes longer than anybody waits.
  if (isAtService) throw new StillMade(left.id, failure);
  const reply = await keptReply(left.id);
  // A picture that could not be fetched just now is not fetched again at once.
  if (reply && failure instanceof EngineError && failure.failure === 'broken') {
    throw new Undelivered(left.id, failure.cause ?? failure);
  }
  const answered = await readAnsweredPictures(left, reply);
  if (answered) return answered;
  void forgetOrder(left.id);
  throw failure;
}

/** What comes of an order that its service still works on. Fails as the order did when that is nothing. */
async function keptAddress({ id, order }: Left, failure: unknown): Promise<unknown> {
  const reply = await keptReply(id);
  if (!reply) throw failure;
  return order.pictures ? undefined : (await pictureIn(reply, '服务', { delivery: id })).address;
}

/** What is kept counts first: other pictures may have taken the place of those that the page knows of. */
async function answeredNow(left: Left): Promise<AnsweredPictures | null> {
  const { id, order } = left;
  if (order.address) return describeAnswer(order.address, order);
  const known = begun.get(id)?.answered ?? null;
  try {
    return (await readAnsweredPictures(left, await keptReply(id))) ?? known;
  } catch (failure) {
    if (!known) throw failure;
    return known;
  }
}

/** Brings those pictures that are not there yet, one after the other. One that fails keeps no other from coming. */
async function bringAll(
  scope: ProjectScope,
  left: Left,
  answered: AnsweredPictures,
  { at, take, describe, place }: Live,
): Promise<Brought> {
  const { id } = left;
  const state = begin(scope, left, answered);
  const { cost = left.order.cost } = answered;
  if (cost) logOrder(id, cost, answered.pictures.length + answered.missing);
  const { done = [] } = state.order;
  const coming = answered.pictures.filter(
    (each) => !done.includes(each.place) && !isOnCanvas(nodeIdOf(id, each.place)),
  );
  const moved = at ? movedTo(at, coming[0]?.describe()) : (fields: ImageFields) => fields;
  const placed: Placed[] = [];
  let refusal: unknown = null;
  // What is saved is not missed, even if its service no longer has it.
  const missing =
    answered.missing - done.filter((saved) => !answered.pictures.some(({ place }) => place === saved)).length;
  let waiting = missing > 0 ? new Undelivered(id, `还有 ${missing} 张图片暂时下载不了`) : null;
  for (const picture of coming) {
    const live = { describe: describe ?? ((stored) => moved(picture.describe(stored))), place } satisfies Live;
    let added: Placed;
    try {
      added = await bring(scope, left, picture, live);
    } catch (failure) {
      const isNone = failure instanceof EngineError && failure.failure === 'no-picture';
      if (isNone) markDone(state, [picture.place]);
      if (isNone) refusal ??= failure;
      else waiting ??= new Undelivered(id, failure);
      continue;
    }
    placed.push(added);
    if (added.node) state.unsaved.add(picture.place);
    else markDone(state, [picture.place]);
    take?.(added);
  }
  state.isWhole = !waiting;
  settle(id, state);
  if (waiting) unattended.tell({ scope, left });
  return { placed, failure: waiting ?? refusal };
}

function begin(scope: ProjectScope, left: Left, answered: AnsweredPictures | null): Begun {
  const { id } = left;
  // What has been saved of it since it was left is known here.
  const { order = left.order, unsaved = new Set<number>(), noted = Promise.resolve() } = begun.get(id) ?? {};
  const state = { scope, order, unsaved, answered, noted, isWhole: false };
  begun.set(id, state);
  return state;
}

/** Puts what is described around `first` around another place. */
function movedTo(at: () => Point, first: ImageFields = {}): (fields: ImageFields) => ImageFields {
  const { x: fromX = 0, y: fromY = 0 } = first;
  return (fields) => {
    const { x, y } = at();
    return {
      ...fields,
      x: Math.round(x + (fields.x ?? fromX) - fromX),
      y: Math.round(y + (fields.y ?? fromY) - fromY),
    };
  };
}

async function bring(
  scope: ProjectScope,
  left: Left,
  { place, address }: AnsweredPicture,
  live: Pick<Ordered, 'describe' | 'place'>,
): Promise<Placed> {
  const id = nodeIdOf(left.id, place);
  const { describe } = live;
  const picture = await finished(scope, left, address);
  const added = (await live.place?.(picture)) ?? (await arrive(left.order.arrival, { scope, picture, id, describe }));
  const { edge } = describe();
  if (added.node && edge) oweEdge(scope, { id: `edge-${id}`, to: added.id, ...edge });
  return added;
}

function markSaved(id: DeliveryId, state: Begun): void {
  markDone(state, state.unsaved);
  state.unsaved.clear();
  settle(id, state);
}

function markDone(state: Begun, places: Iterable<number>): void {
  state.order = { ...state.order, done: [...(state.order.done ?? []), ...places] };
}

/** An order is over when all its pictures are saved. Until then, none of those that are comes a second time. */
function settle(id: DeliveryId, state: Begun): void {
  const { isWhole, unsaved, order } = state;
  if (isWhole && !unsaved.size) void forgetOrder(id);
  else if (!isWhole && order.done) state.noted = state.noted.then(() => note({ id, order }));
}
