import { addImage, type ImageFields, type PictureToPlace } from '../canvas/kinds/image/add-image';
import { newImageId } from '../canvas/kinds/image/image-node';
import { followSaves } from '../canvas/stage/delivery';
import type { Size } from '../canvas/stage/media/pictures';
import type { CanvasNode } from '../canvas/stage/node-kinds';
import { nodeIndex } from '../canvas/stage/node-list';
import type { ProjectScope } from '../canvas/stage/project-scope';
import { failureText, isRecord, parseJSON } from '../contract/plain';
import type { DeliveryId } from '../contract/services';
import { request } from '../desktop/seam';
import { addVariant } from '../generation/variants/add-variant';
import type { NewVariant } from '../generation/variants/variant-record';
import { EngineError } from '../providers/engine-error';
import { keptReply, namedIn, pictureOf } from './kept-answers';
import { oweEdge, startOwedEdges } from './owed-edges';
import { Undelivered } from './undelivered';

/**
 * What is to become of a picture that a service makes. It lies on the disk from before the request until the picture is
 * saved in its project: what has been paid for outlives every crash. Its id is that of the picture's node, too.
 */
export interface Order {
  projectId: string;
  /** Where the picture belongs, and how large its card is expected to be. */
  image: ImageFields;
  card: Size;
  /** It comes as a card of results, and not as a plain picture. */
  variant?: NewVariant;
  /** Where the picture lies, for one that has come along with another. */
  address?: string;
  /** Where another one belongs that the service may send along. */
  twin?: ImageFields;
}

/** An order that has outlived whoever gave it. */
export interface Left {
  id: DeliveryId;
  order: Order;
}

/** Where a picture belongs is asked for at the last moment. */
export interface Ordered {
  describe(stored?: PictureToPlace): ImageFields;
  card: Size;
  variant?: NewVariant;
  twin?: ImageFields;
  /** Gives the picture a place on the canvas that is there already. Null when that cannot be any more. */
  place?(address: string): Promise<Placed | null>;
}

/** A picture that lies in its project. */
export interface Placed {
  /** Of its node. */
  id: string;
  /** In pixels. */
  w: number;
  h: number;
  /** Null while the project is not on the canvas. */
  node: CanvasNode | null;
}

/** Those that somebody on this page waits for. */
const awaited = new Set<DeliveryId>();

/** Pictures on the canvas that the next save takes along. */
const unsaved = new Map<DeliveryId, ProjectScope>();

/** Where pictures lie that could not be brought into their projects, as long as the application runs. */
const addresses = new Map<DeliveryId, string>();

export function startOrders(): void {
  startOwedEdges();
  followSaves((saved) => {
    for (const [id, scope] of unsaved) if (scope === saved) forgetOrder(id);
  });
}

/**
 * Has a picture made and brings it into the project that it was begun for. `make` hands the id on to the engine as the
 * delivery's. Fails as `make` does, unless its answer was there all the same, and with `Undelivered` when that was in vain.
 */
export async function orderPicture(
  scope: ProjectScope,
  ordered: Ordered,
  make: (id: DeliveryId) => Promise<string>,
): Promise<Placed> {
  const id = newImageId();
  return followOrder(scope, { id, order: orderOf(scope, ordered) }, ordered, make);
}

/** Brings a picture that has come along with an ordered one, as an order of its own. `place` is its place in the answer. */
export async function bringTwin(
  scope: ProjectScope,
  { id, place, address }: { id: DeliveryId; place: number; address: string },
  ordered: Ordered,
): Promise<Placed> {
  const left = { id: twinIdOf(id, place), order: { ...orderOf(scope, ordered), address } };
  return followOrder(scope, left, ordered, async () => address);
}

function orderOf({ project }: ProjectScope, { describe, card, variant, twin }: Ordered): Order {
  return { projectId: project.id, image: describe(), card, variant, twin };
}

function twinIdOf(id: DeliveryId, place: number): DeliveryId {
  return `${id}-${place}`;
}

async function followOrder(
  scope: ProjectScope,
  left: Left,
  { describe, place }: Ordered,
  make: (id: DeliveryId) => Promise<string>,
): Promise<Placed> {
  const { id } = left;
  awaited.add(id);
  try {
    await note(left);
    const address = await make(id).catch((failure) => comeAllTheSame(id, failure));
    return await bring(scope, left, address, describe, place);
  } finally {
    awaited.delete(id);
  }
}

/** Without it, the picture comes all the same, unless the application ends before that. */
async function note({ id, order }: Left): Promise<void> {
  await request('delivery:note', { id, note: JSON.stringify(order) }).catch((failure) =>
    console.warn('[generation] an order is not on the disk', failureText(failure)),
  );
}

/** The pictures that were ordered for a project and are not known to be saved there. */
export async function ordersFor({ project }: ProjectScope): Promise<Left[]> {
  const deliveries = await request('delivery:list');
  return deliveries.flatMap(({ id, note }) => {
    const order = orderIn(note);
    return order?.projectId === project.id ? { id, order } : [];
  });
}

/** Whether somebody on this page waits for a picture, and brings it. */
export function isAwaited(id: DeliveryId): boolean {
  return awaited.has(id);
}

/**
 * Brings a picture that was ordered earlier into its project, once its service has answered. Null when no answer has come
 * and none will, or when it has no picture.
 */
export async function collectPicture(
  scope: ProjectScope,
  { id, order }: Left,
  describe: () => ImageFields,
): Promise<Placed | null> {
  awaited.add(id);
  try {
    const address = order.address ?? (await addressOf(id));
    if (address) return await bring(scope, { id, order }, address, describe);
    forgetOrder(id);
    return null;
  } finally {
    awaited.delete(id);
  }
}

/**
 * The other pictures of an answer that nobody has taken, each as an order of its own. Whoever asks collects the first one
 * next, and nobody else does meanwhile.
 */
export async function leftTwins({ id, order: { twin, ...order } }: Left): Promise<Left[]> {
  awaited.add(id);
  if (!twin) return [];
  const reply = await keptReply(id).catch((failure) => {
    awaited.delete(id);
    throw failure;
  });
  const named = namedIn(reply).map((address, place) => ({
    id: twinIdOf(id, place),
    order: { ...order, image: twin, address },
  }));
  const left = named.slice(1).filter((each) => !isAwaited(each.id) && !nodeIndex.has(each.id));
  await Promise.all(left.map(note));
  return left;
}

/** The picture lies in its project, or there will be none. */
export function forgetOrder(id: DeliveryId): void {
  unsaved.delete(id);
  addresses.delete(id);
  request('delivery:stored', id).catch((failure) =>
    console.warn('[generation] an order is still on the disk', failureText(failure)),
  );
}

/** The order that a note tells of; null for any other note. */
function orderIn(note: string): Order | null {
  const order = parseJSON(note);
  return isRecord(order) && isRecord(order.image) && isRecord(order.card) ? (order as unknown as Order) : null;
}

/** A request can be cancelled, or fail on the way to its picture, when the service has answered already. */
async function comeAllTheSame(id: DeliveryId, failure: unknown): Promise<string> {
  const reply = await keptReply(id);
  // A picture that could not be fetched just now is not fetched again at once.
  if (reply && failure instanceof EngineError && failure.failure === 'broken') {
    throw new Undelivered(id, failure.cause ?? failure);
  }
  const address = await pictureOf(id, reply);
  if (address) return address;
  forgetOrder(id);
  throw failure;
}

/** What is kept counts first: other pictures may have taken the place of the one that the page knows of. */
async function addressOf(id: DeliveryId): Promise<string | null> {
  const known = addresses.get(id) ?? null;
  try {
    return (await pictureOf(id, await keptReply(id))) ?? known;
  } catch (failure) {
    if (!known) throw failure;
    return known;
  }
}

async function bring(
  scope: ProjectScope,
  { id, order: { variant } }: Left,
  address: string,
  describe: Ordered['describe'],
  place?: Ordered['place'],
): Promise<Placed> {
  try {
    const added =
      (await place?.(address)) ??
      (await (variant ? addVariant(scope, address, variant, describe, id) : addImage(scope, address, describe, id)));
    const { edge } = describe();
    if (added.node && edge) oweEdge(scope, { id: `edge-${id}`, to: added.id, ...edge });
    if (added.node) unsaved.set(id, scope);
    else forgetOrder(id);
    return added;
  } catch (failure) {
    addresses.set(id, address);
    throw new Undelivered(id, failure);
  }
}
