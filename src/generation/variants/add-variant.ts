import type { ImageFields } from '../../canvas/kinds/image/add-image';
import { storeImage } from '../../canvas/kinds/image/store-image';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { deliver } from '../../canvas/stage/into-project';
import type { NewPicture } from '../../canvas/stage/media/new-pictures';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { raise } from '../../canvas/stage/stacking';
import { answered } from '../../contract/outcome';
import { registerArrival } from '../../orders/arriving';
import type { Ordered } from '../../orders/order-record';
import type { Step } from '../../orders/order-steps';
import { rebuildVariant } from './variant-card';
import type { VariantNode } from './variant-node';
import { type NewVariant, variantRecord } from './variant-record';

/** What becomes of an ordered picture, as orders on the disk say it. */
interface ToVariant extends Step {
  step: 'variant';
  card: NewVariant;
}

/** Lets ordered pictures come as cards of results. */
export function startVariantArrivals(): void {
  registerArrival<ToVariant>('variant', ({ card }, { scope, picture, describe, id }) =>
    addVariant(scope, picture, card, describe, id),
  );
}

/** For an order whose picture is to be a card of results. */
export function asVariant(card: NewVariant): Pick<Ordered, 'arrival' | 'recipe'> {
  const arrival: ToVariant = { step: 'variant', card };
  return { arrival, recipe: card.recipe };
}

/**
 * Stores a picture in the project that it was made for and puts it there as a card of results, wherever the project is by
 * then. `describe` is asked at the last moment. No undo step: the caller makes one of all that it creates.
 */
async function addVariant(
  scope: ProjectScope,
  picture: NewPicture,
  card: NewVariant,
  describe: () => Pick<ImageFields, 'x' | 'y' | 'room'>,
  id: string,
): Promise<{ id: string; w: number; h: number; node: VariantNode | null }> {
  const stored = answered(await storeImage(scope.project, picture));
  const { name, w, h } = stored;
  const record = () => {
    const { x, y, room } = describe();
    return variantRecord(card, { id, name, w, h, x, y, room });
  };
  const place = () => {
    const node = rebuildVariant(record());
    raise([node]);
    afterMutation();
    return node;
  };
  return { id, w, h, node: await deliver(scope, place, () => ({ nodes: [record()], edges: [] })) };
}
