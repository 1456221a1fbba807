import type { ImageFields, PictureToPlace } from '../canvas/kinds/image/add-image';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import type { Size } from '../canvas/stage/media/pictures';
import type { Point } from '../canvas/stage/view/view';
import type { NodeRecord } from '../contract/canvas-state';
import { isRecord, parseJSON } from '../contract/plain';
import type { DeliveryId } from '../contract/services';
import type { Cost } from './log/generation-log';
import type { Step } from './order-steps';
import type { OrderedFor } from './ordered-for';

/**
 * What is to become of what a service makes. It lies on the disk from before the request until all of it is saved in its
 * project: what has been paid for outlives every crash.
 */
export interface Order extends Plans, OrderedFor {
  /** Where the picture belongs. */
  image: ImageFields;
  /** It waits for its turn: no service has it, and nothing is paid for. */
  isUnsent?: boolean;
  /** Of several pictures, the places of those that are saved, or will never come. */
  done?: number[];
  /** Where the picture lies: only in orders of earlier versions. */
  address?: string;
}

/** What an order says beside the node itself, in plain data. */
interface Plans {
  /** How large the card is expected to be. */
  card: Size;
  /** How it is made: a failure keeps it. */
  recipe?: unknown;
  /** The cards of earlier failures that it makes good. They are there again when nothing is ordered after all. */
  again?: readonly NodeRecord[];
  /** How it stands in the log of what was bought; without it, whoever has ordered takes note of it there. */
  cost?: Cost;
  /** What is done with each picture before it is stored (`registerFinish`). Without it, the picture comes as it was made. */
  finish?: Step;
  /** What becomes of it on the canvas (`registerArrival`); a plain picture unless something is said here. */
  arrival?: Step;
  /** The answer has several pictures, and this tells what each is (`registerAnswer`). */
  pictures?: Step;
}

/** An order for one picture. */
export interface Ordered extends Omit<Plans, 'pictures'> {
  /** The id that the picture's node gets, where somebody has to know it before (`newImageId`). */
  id?: DeliveryId;
  /** Where the picture belongs is asked for at the last moment. */
  describe(stored?: PictureToPlace): ImageFields;
  /** Gives the picture a place on the canvas that is there already. Null when that cannot be any more. */
  place?(picture: FinishedPicture): Promise<Placed | null>;
}

/** An order whose answer has several pictures. */
export interface OrderedPictures extends Plans {
  pictures: Step;
  /** What is told of them as long as nothing is known of the answer. */
  image: ImageFields;
  /** Where the first of them is to lie, asked for at the last moment: the others keep their places beside it. */
  at?(): Point;
  /** Is told of each as it comes. */
  take?(added: Placed): void;
}

/** An order that has outlived whoever gave it. */
export interface Left {
  id: DeliveryId;
  order: Order;
}

/** An address on the page, or what a last step has made. */
export type FinishedPicture = string | File;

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

/** The id of the node that one of an order's pictures gets. */
export function nodeIdOf(id: DeliveryId, place: number): string {
  return place ? `${id}-${place}` : id;
}

/** The order that a note tells of; null for any other note. */
export function orderIn(note: string): Order | null {
  const found = parseJSON(note);
  if (!isRecord(found) || !isRecord(found.image) || !isRecord(found.card)) return null;
  const { variant, twin, again, ...order } = found;
  return {
    ...(order as unknown as Order),
    // In the words of earlier versions, as are a single card and what follows.
    ...(again ? { again: [again].flat() as NodeRecord[] } : {}),
    ...(isRecord(variant) && { arrival: stepOf('variant', { card: variant }), recipe: variant.recipe }),
    ...(isRecord(twin) && { pictures: stepOf('twins', { images: [found.image, twin] }) }),
  };
}

function stepOf(step: string, plan: object): Step {
  return { ...plan, step };
}
